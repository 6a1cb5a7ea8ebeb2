/**
 * What stands in for a model when a document's agent asks. A question that names offered tools, each with its
 * arguments as JSON, has them called one after the other: `read_note {} edit_note {"edits": […]}`.
 */
import type { CompletionMessage } from "../../main/assistant/direct/completions.ts";
import { textOfContent } from "../../main/assistant/direct/user-content.ts";
import type { ToolDefinition } from "../../main/assistant/tools/index.ts";
import { foldText } from "../../main/assistant/topics/text.ts";
import { tryParseJson } from "../../main/common/loose-values.ts";
import { sampleLesson } from "./sample-lesson.ts";

export interface ToolUse {
  readonly name: string;
  readonly input: unknown;
}

/**
 * The most that is quoted of each tool result or attachment.
 */
const SHOWN_CHARS = 600;
const NO_MODEL = "Mình là máy chủ chạy thử trên máy này, **không phải mô hình ngôn ngữ**.";

/** The next tool to call, or the answer. */
export function nextMove(
  messages: readonly CompletionMessage[],
  offered: readonly ToolDefinition[],
): ToolUse | string {
  // Only the messages from the last question on count, so results of earlier questions do not
  // advance this one.
  const turn = messages.slice(messages.findLastIndex(message => message.role === "user"));
  // The lookahead leaves the tag at the head of each attachment. Tool names inside attachments
  // call nothing, since only the question is searched.
  const [question = "", ...attachments] = textOfContent(turn[0]?.content ?? "").split(
    /\n\n(?=<attachment )/,
  );
  const results = turn.flatMap(message => (message.role === "tool" ? message.content : []));
  const names = offered.map(tool => tool.function.name);

  const named = namedUses(question, names);
  // The number of results tells how far the turn has come, so no state is kept between requests.
  // With two calls named, 0 results give the first, 1 gives the second, and 2 give the closing
  // answer.
  if (named.length) return named[results.length] ?? quoting("Công cụ trả về:", results);
  const demonstration = names.includes("read_note") && noteMove(question, results);
  if (demonstration) return demonstration;
  if (names.includes("generate_deck") && /bai mau|sample lesson/.test(foldText(question)))
    return results.length
      ? quoting("Mình đã vẽ một bài mẫu. Công cụ trả về:", results)
      : { name: "generate_deck", input: sampleLesson };
  if (attachments.length) return quoting("Mình đã nhận các tệp đính kèm:", attachments);
  return [
    `${NO_MODEL} Muốn thử một công cụ của tài liệu, hãy nhắn tên của nó rồi đến tham số dạng JSON:`,
    names.map(name => `- \`${name}\``).join("\n"),
    ...(names.includes("read_note")
      ? ["Hoặc nhắn **mục lục** để mình lập mục lục cho ghi chú."]
      : []),
    ...(names.includes("generate_deck")
      ? ["Hoặc nhắn **bài mẫu** để mình vẽ ba trang chiếu."]
      : []),
  ].join("\n\n");
}

/** The calls that a question spells out. */
export function namedUses(question: string, names: readonly string[]): ToolUse[] {
  // For "read_note {} edit_note" this gives two uses, both with an empty object as input, as a
  // name without JSON gets one too.
  const uses: ToolUse[] = [];
  const word = /([\w-]+)\s*/g;
  for (let found = word.exec(question); found; found = word.exec(question)) {
    const [, name = ""] = found;
    // Ordinary words and tools that are not offered are passed over.
    if (!names.includes(name)) continue;
    const json = leadingJson(question.slice(word.lastIndex));
    uses.push({ name, input: tryParseJson(json) ?? {} });
    // Moves the search past the arguments, so that a tool's name inside them is not taken for
    // another call.
    word.lastIndex += json.length;
  }
  return uses;
}

/** The JSON object with which a text begins, or "". */
function leadingJson(text: string): string {
  if (!text.startsWith("{")) return "";
  // Tries the text up to each closing brace and takes the first that parses. In {"a":{"b":1}} the
  // first brace leaves an unfinished object and the second completes it. An object that never
  // closes gives "".
  const beginnings = text.matchAll(/\}/g).map(({ index }) => text.slice(0, index + 1));
  return beginnings.find(json => tryParseJson(json) !== undefined) ?? "";
}

/** Asked for a table of contents, it reads the note and writes its headings at the top. */
function noteMove(question: string, [note, written]: readonly string[]): ToolUse | string | false {
  // False means that the question is about something else, and nextMove goes on to its other
  // cases.
  if (!/muc luc|contents/.test(foldText(question))) return false;
  // The results arrive in the order of the calls: none yet means read, one means write, two means
  // done.
  if (note === undefined) return { name: "read_note", input: {} };
  // Headings of all levels become one flat list: "## Week 1" gives "- Week 1".
  const headings = [...note.matchAll(/^#{1,6} +(.+)$/gm)].map(([, title]) => `- ${title}`);
  if (!headings.length) return `${NO_MODEL} Ghi chú này chưa có đề mục nào để lập mục lục.`;
  const text = `**Mục lục**\n\n${headings.join("\n")}\n\n`;
  if (written === undefined) return { name: "insert_text", input: { text, at: "start" } };
  return `${NO_MODEL} Mình đã đọc ghi chú và thêm [mục lục](mdnav://block/0) gồm ${headings.length} đề mục.`;
}

function quoting(lead: string, texts: readonly string[]): string {
  // Four backticks, so that a fence of three inside the quoted text does not end the quote.
  const quotes = texts.map(text => `\`\`\`\`\n${text.slice(0, SHOWN_CHARS)}\n\`\`\`\``);
  return [`${NO_MODEL} ${lead}`, ...quotes].join("\n\n");
}
