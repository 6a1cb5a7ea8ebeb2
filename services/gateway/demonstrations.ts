/*
 * Picks scripted answers for the chat by the words found in a question. The question is folded and
 * compared with a fixed table, and the steps of the demonstrations that match are joined in the
 * order of the table, not of the question. If none matches, the answer is an introduction built
 * from that same table. A step is an event with its data, or a bare string about the connection.
 * Nothing is sent from here: the chat route writes the events and acts on the strings.
 */
import type { ChatEventData } from "../../bridge/records/chat.ts";
import { foldText } from "../../main/assistant/topics/text.ts";

/** The gateway's own form of the topic commands. */
type Commands = { lenh_json: string };
/** One event of an answer, the sudden end of the stream, or no stream at all. */
export type Step =
  | {
      /**
       * Indexing the mapped type by its own keys gives a union of pairs, so each event name stays
       * tied to its own data: a "delta" with the data of a table does not compile.
       */
      [K in keyof ChatEventData]: readonly [
        K,
        K extends "chu_de_lenh" ? Commands : ChatEventData[K],
      ];
    }[keyof ChatEventData]
  | "break off"
  | "hang up";

/**
 * An entry added to the table is found by stepsFor and listed in the introduction without further
 * changes.
 */
interface Demonstration {
  /** Any of them in a question asks for it, accents and capitals apart. */
  readonly words: readonly string[];
  readonly shows: string;
  /**
   * A function, so that the steps are built only when a question asks for them.
   */
  readonly steps: () => Step[];
}

const demonstrations: readonly Demonstration[] = [
  {
    words: ["công cụ", "tool"],
    shows: "các bước dùng công cụ",
    // The ids tie each result to its call; the second call shows that args may be left out.
    steps: () => [
      ["status", { text: "Đang tra cứu…" }],
      [
        "tool_call",
        { id: "t1", tool: "web_search", display: "Tra cứu trên web", args: { query: "mẫu" } },
      ],
      ["tool_result", { id: "t1", summary: "2 nguồn" }],
      ["tool_call", { id: "t2", tool: "drive_search", display: "Tìm trên Drive" }],
      ["tool_result", { id: "t2", summary: "không có tệp nào" }],
      ...said("Mình đã chạy thử hai công cụ mẫu."),
    ],
  },
  {
    words: ["nguồn", "citation"],
    shows: "trích dẫn nguồn",
    // The markers [1] and [2] in the text agree with the n of the two events after it, one for a
    // document and one for a web page.
    steps: () => [
      ...said("Câu này có hai nguồn mẫu [1] và [2]."),
      [
        "citation",
        {
          n: 1,
          entity: "mau-1",
          title: "Kế hoạch năm học.docx",
          scope: "org",
          page: 3,
          snippet: "Tuần 1 bắt đầu từ ngày 7 tháng 9.",
        },
      ],
      [
        "citation",
        {
          n: 2,
          entity: "mau-2",
          title: "Trang mẫu",
          scope: "web",
          url: "https://www.korvo.example/",
        },
      ],
    ],
  },
  {
    words: ["bảng", "table"],
    shows: "một bảng",
    steps: () => [
      ...said("Đây là một bảng mẫu."),
      [
        "table",
        {
          title: "Điểm trung bình",
          columns: ["Lớp", "Toán", "Tiếng Việt"],
          rows: [
            ["5A", "8,2", "7,9"],
            ["5B", "7,6", "8,1"],
            ["5C", "8,8", "8,4"],
          ],
        },
      ],
    ],
  },
  {
    words: ["biểu đồ", "chart"],
    shows: "một biểu đồ",
    // Each dataset holds five values, one for each label and in the same order.
    steps: () => [
      ...said("Đây là một biểu đồ mẫu."),
      [
        "chart",
        {
          type: "bar",
          title: "Sĩ số có mặt",
          labels: ["Thứ Hai", "Thứ Ba", "Thứ Tư", "Thứ Năm", "Thứ Sáu"],
          datasets: [
            { label: "5A", data: [31, 32, 30, 32, 29] },
            { label: "5B", data: [28, 30, 30, 27, 30] },
          ],
        },
      ],
    ],
  },
  {
    words: ["chủ đề", "topic"],
    shows: "một chủ đề mới, rồi đặt tên cho nó",
    // The commands go out before the text, the opening one first, since the second renames what
    // the first opened.
    steps: () => [
      ["chu_de_lenh", command({ lenh: "mo_chu_de", ten: "Chủ đề mẫu" })],
      ["chu_de_lenh", command({ lenh: "doi_ten_chu_de", ten: "Chủ đề mẫu đã đổi tên" })],
      ...said("Mình vừa mở một chủ đề và đổi tên nó."),
    ],
  },
  {
    words: ["chuyện khác", "another subject"],
    shows: "máy chủ tự báo câu hỏi mở chủ đề mới",
    // Unlike the commands above, this event brings the topic's id with it.
    steps: () => [
      ["chu_de_moi", { chu_de_id: "cd_gateway" }],
      ...said("Câu hỏi này mở một chủ đề mới."),
    ],
  },
  {
    words: ["chuyển giao", "handoff"],
    shows: "chuyển giao cho một ứng dụng",
    steps: () => [
      ["handoff", { id: "h1", target: "telvo", kind: "docs", title: "Giáo án mẫu" }],
      ...said("Mình vừa chuyển giao một việc mẫu."),
    ],
  },
  {
    words: ["dài", "long"],
    shows: "một câu trả lời dài",
    steps: () => said(Array.from({ length: 40 }, (_, i) => section(i + 1)).join("\n\n")),
  },
  {
    words: ["lỗi", "error"],
    shows: "một lỗi",
    // The chat route stops at an error event, so the steps of later entries in the table are not
    // sent even if the question asked for them.
    steps: () => [
      ...said("Câu trả lời này dừng vì"),
      ["error", { code: "mau_loi", message_vi: "Đây là lỗi mẫu của máy chủ trên máy này." }],
    ],
  },
  {
    words: ["đứt", "break"],
    shows: "một câu trả lời bị đứt giữa chừng",
    // The text stops in mid-sentence and the stream then closes without done.
    steps: () => [...said("Câu trả lời này bị đứt ở"), "break off"],
  },
  {
    words: ["trực tiếp", "direct"],
    shows:
      'gateway vắng mặt, và ứng dụng tự gọi công cụ được nêu tên, như `tao_tep_office {"loai":"sheet"}`',
    // The chat route looks for this step before it sends anything, so it outweighs the other
    // demonstrations that the same question asks for.
    steps: () => ["hang up"],
  },
];

/**
 * Built once, when the module loads, so it has to stand below the table. Only the first word of
 * each entry is shown, which makes that the word users learn.
 */
const introduction = `Mình là Pirro trên máy này: một máy chủ nhỏ để chạy thử, **không phải mô hình ngôn ngữ**, nên không trả lời được câu hỏi. Nhắn một trong các từ sau để xem từng kiểu trả lời:

${demonstrations.map(({ words, shows }) => `- **${words[0]}**: ${shows}`).join("\n")}`;

/** Everything that a question asks to see, or what can be seen. */
export function stepsFor(question: string, attached: readonly string[]): Step[] {
  // The spaces at both ends let a word match at the start or end of the question too. Whole words
  // count: "table" is found in "a table" but not in "tables".
  const text = ` ${foldText(question)} `;
  const asked = demonstrations.filter(({ words }) =>
    words.some(word => text.includes(` ${foldText(word)} `)),
  );
  // Attachments are named first, whatever else the question asks for.
  return [
    ...(attached.length ? said(`Câu hỏi có kèm: ${attached.join(", ")}.`) : []),
    ...(asked.length ? asked.flatMap(({ steps }) => steps()) : said(introduction)),
  ];
}

/** A text in the small pieces in which a model says it. */
function said(text: string): Step[] {
  // Each piece keeps the white space before its word, so the pieces joined give the text back: "a
  // b" becomes "a" and " b". White space at the end is lost, and the blank line added below parts
  // this text from the next.
  const pieces = text.match(/\s*\S+/g) ?? [];
  return [...pieces, "\n\n"].map(piece => ["delta", { text: piece }]);
}

/**
 * The command is JSON inside JSON: this string is encoded once more when the event is written.
 */
function command(value: Record<string, unknown>): Commands {
  return { lenh_json: JSON.stringify(value) };
}

/**
 * The number runs through the heading and the table, so that sections can be told apart: section 1
 * lists weeks 1 and 2.
 */
function section(n: number): string {
  return `## Phần ${n}

Đây là phần thứ ${n} của một câu trả lời dài, để xem chữ chảy ra, trang cuộn theo và người đọc vẫn giữ được chỗ đang đọc.

1. Một ý có **chữ đậm**, *chữ nghiêng* và \`mã\`.
2. Một ý nữa, có [đường dẫn](https://www.korvo.example/).

| Tuần | Việc |
| --- | --- |
| ${n} | Soạn bài ${n} |
| ${n + 1} | Chấm bài ${n} |`;
}
