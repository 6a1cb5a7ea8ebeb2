/*
 * Two tools with which the model looks things up: facts gathered from chats and files, and the
 * web. Both take the question from the model's untyped arguments and, when it is blank, answer
 * with a failure before any service is called. Otherwise they turn the service's reply into a
 * short line for the user and a JSON text for the model.
 */
import { type AssistantTool, failed, LIST_CAP, read, type ToolArgs, textOf } from "./tool.ts";

/** Models mix up the names of the two search parameters. */
const questionIn = (args: ToolArgs) => textOf(args.query || args.tu_khoa);

export const searchKnowledge: AssistantTool = {
  name: "search_knowledge",
  label: "Tìm kiến thức đã tổng hợp",
  description:
    'Tìm fact đã tổng hợp từ chat và tệp (sau kỳ job Graphiti). Dùng cho "mai 7A ôn gì", "hôm qua mình nói", "tệp này dính tuần trước". Không phải tìm tên tệp (drive_search) và không đọc nguyên văn (read_document). Trước kỳ tổng hợp trả chua_tong_hop — không bịa quan hệ.',
  properties: {
    query: { type: "string", description: "Câu hỏi tiếng Việt." },
    k: { type: "number", description: "Số fact tối đa, mặc định 8." },
  },
  required: ["query"],
  async run(args, { timKienThuc }) {
    const query = questionIn(args);
    if (!query) return failed("thiếu câu hỏi", "search_knowledge bắt buộc có query.");
    // A `k` of another type, such as the text "3", is dropped and not converted.
    const found = await timKienThuc({
      query,
      ...(typeof args.k === "number" ? { k: args.k } : {}),
    });
    // The summary counts what was found, the list is capped: 55 facts give "55 fact" and 40
    // entries.
    return read(found.chua_tong_hop ? "chưa tổng hợp" : `${found.facts.length} fact`, {
      chua_tong_hop: found.chua_tong_hop,
      facts: found.facts.slice(0, LIST_CAP),
      ly_do: found.ly_do ?? null,
    });
  },
};

const webResults = 6;

export const webSearchTool: AssistantTool = {
  name: "web_search",
  label: "Đang tra cứu trên web",
  description:
    'Tra cứu web cho tin tức, nhân sự đương thời, quy định đang hiệu lực, số liệu thay đổi. Bắt buộc với câu "hiện tại", "năm nay", ai đang giữ chức. Không dùng cho dữ liệu CỦA TÔI.',
  properties: {
    query: { type: "string", description: "Câu tìm. Viết đủ nghĩa, có thể tiếng Việt." },
  },
  required: ["query"],
  async run(args, { timWeb }) {
    const query = questionIn(args);
    if (!query) return failed("thiếu câu tìm", "Thiếu query.");
    const { results, answer, error } = await timWeb(query);
    // An error beside usable results does not make the search a failure.
    if (error && !results.length) return failed(error);
    return read(`${results.length} nguồn`, {
      query,
      tom_tat: answer ?? null,
      ket_qua: results
        .slice(0, webResults)
        .map(({ title, url, snippet }) => ({ title, url, snippet })),
      nhac: "Trả lời từ các nguồn này. Nêu tên + url. Không đoán thêm sự kiện sau ngày của nguồn.",
    });
  },
};
