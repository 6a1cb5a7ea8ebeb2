/*
 * Sorts a question by key words, without asking the model, into one that a web search answers
 * outright and one for which the model picks from the tools offered. Two forms of the text are
 * matched: the web and tool patterns read a folded one without accents, while the test for the
 * user reads the accented one, where accents tell words apart. Signs that a question is personal
 * outrank the web patterns, so such a question never takes the direct search. The order of the
 * subject table sets the order of the tools offered.
 */
import { withoutAccents } from "../../common/without-accents.ts";
import { TOOL_DEFINITIONS, type ToolDefinition } from "../tools/index.ts";

/** How the model meets a question: with the web's answer in hand, or with tools to choose from. */
export type ToolPlan =
  | {
      readonly cheDo: "web-truc-tiep";
      readonly query: string;
      readonly congCu: readonly ToolDefinition[];
    }
  | { readonly cheDo: "model-chon"; readonly congCu: readonly ToolDefinition[] };

interface SpokenText {
  readonly role: string;
  readonly content: string;
}

/** A text without accents, capitals and runs of space; its marks stay. */
function foldForPlanner(text: string): string {
  return withoutAccents(text).replace(/\s+/g, " ").trim();
}

/** Chooses by key words. The history gives a short question its subject. */
export function planTools(question: string, history: readonly SpokenText[]): ToolPlan {
  const folded = foldForPlanner(question);
  // toolsForText falls back to web_search alone, so any other name means that a subject or
  // something of the user's was found. "tài liệu trên drive" speaks of nobody, yet its drive tools
  // make it personal.
  const personal =
    mentionsSelf(question) || toolsForText(folded).some(name => name !== "web_search");
  if (!personal && asksTheWeb(folded)) {
    return {
      cheDo: "web-truc-tiep",
      query: question.trim(),
      congCu: definitionsOf(["web_search"]),
    };
  }
  const before = history.findLast(({ role }) => role === "user")?.content;
  // Only the tools depend on the earlier message; the choice of the web above looks at the
  // question alone. After "ghi chú tuần này", the question "còn tuần trước?" gets
  // rilla_doc_ghi_chu from the first text and search_knowledge from the second.
  const inContext = before === undefined ? folded : foldForPlanner(`${before}\n${question}`);
  return { cheDo: "model-chon", congCu: definitionsOf(toolsForText(inContext)) };
}

function definitionsOf(names: readonly string[]): ToolDefinition[] {
  // Keeps the order of the names; one without a definition drops out instead of leaving a gap.
  return names.flatMap(name => TOOL_DEFINITIONS.find(tool => tool.function.name === name) ?? []);
}

/* ------------------------------------------------------------------- questions that the web answers */

const current = "hien tai|hom nay|nam nay|moi nhat";
const topics =
  "thoi tiet|tin tuc|tong thong|chu tich|thu tuong|bo truong|gia|ty gia|thue|luat|quy dinh|" +
  "chinh sach|ket qua|so lieu|thi truong";
/**
 * Used both for asking for a search and for declining one, so a verb added here works in both
 * patterns.
 */
const searching = "tim|tra cuu|kiem tra|search";

/** Tests on a folded text. Letters that folding leaves alone count as borders of words. */
const asks = {
  refusal: /^(?:(?:xin|hay|vui long) )?(?:dung|khong can|khong muon|bo qua)\b/,
  editing:
    /^(?:(?:hay|vui long|ban hay|ban co the) )?(?:dich|viet lai|sua|rut gon|tom tat|phan tich|giai thich|dat cau|kiem tra ngu phap)\b/,
  /** The model reads the date from its instructions. */
  date: /^(?:hom nay|ngay mai|hom qua) (?:la )?(?:ngay|thu)(?: nao| may| bao nhieu)?[?.! ]*$|^bay gio la may gio/,
  noSearch: new RegExp(`\\b(?:dung|khong|khong can|chua can|co can|co nen) (?:${searching})\\b`),
  meaning: /\b(?:cum|cau|tu|lenh)\b.{0,80}\b(?:nghia la gi|co nghia|giai thich)\b/,
  search: new RegExp(
    `^(?:(?:hay|vui long|ban co the|co the|giup toi) )?(?:${searching})\\b.{0,40}\\b(?:web|internet|tren mang|nguon)\\b`,
  ),
  current: new RegExp(`\\b(?:${current}|dang giu chuc|dang la|vua moi)\\b`),
  topic: new RegExp(`\\b(?:${topics})\\b`),
  question: /\?$|\b(?:ai|bao nhieu|the nao|la gi|o dau|khi nao|may|cho biet|cap nhat)\b/,
  topicFirst: new RegExp(`^(?:(?:${current}|cho biet|cap nhat) )?(?:${topics}|ai)\\b`),
};

function asksTheWeb(text: string): boolean {
  const { refusal, editing, date, noSearch, meaning, search } = asks;
  // Vetoes come first: "thời tiết hôm nay thế nào, không cần tra cứu" has all four signs tested
  // below, yet noSearch stops it.
  if ([refusal, editing, date, noSearch, meaning].some(test => test.test(text))) return false;
  // An outright request to search the web is enough by itself. Otherwise all four signs are
  // needed: "thoi tiet hom nay the nao" has "hom nay", "thoi tiet" and "the nao", and it begins
  // with a topic.
  return (
    search.test(text) ||
    [asks.current, asks.topic, asks.question, asks.topicFirst].every(test => test.test(text))
  );
}

/* ----------------------------------------------------------------------- questions about the user */

const selfWords = new Set(
  "tôi toi tui mình minh tao tớ em chị i me my mine we us our ours".split(" "),
);
const usTogether = /(?<!\p{L})(?:chúng|chung)\s+ta(?!\p{L})/u;
/** Here the word names England and not the person spoken to. */
const england =
  /(?<!\p{L})(?:nước|nuoc|vương quốc|vuong quoc|đội tuyển|doi tuyen)\s+anh(?!\p{L})/gu;
/**
 * Word borders are spelled out because \b knows only ASCII letters: between the "ó" of "có" and a
 * space it sees no border, and the phrase would be missed.
 */
const addressed =
  /(?<!\p{L})(?:(?:của|cho|giúp) (?:anh|ta)|(?:anh|ta) (?:đã|đang|có|cần|phải|được|muốn|làm|ghi|nhận|thuộc))(?!\p{L})/u;

/** Whether a question speaks of the user, or of the person addressed as working with the user. */
export function mentionsSelf(question: string): boolean {
  // NFC joins letters with their accents. Decomposed, "tối" would fall apart into the words "to"
  // and "i" below, and "i" counts as the user.
  const text = question.normalize("NFC").toLowerCase();
  // Whole words are compared with their accents, so "tối" does not pass for "tôi" as it would in a
  // folded text.
  if (text.match(/\p{L}+/gu)?.some(word => selfWords.has(word)) || usTogether.test(text)) {
    return true;
  }
  // In "Thủ tướng nước Anh đang làm gì" the words "nước anh" are taken out first, or "anh đang"
  // would look like the person spoken to. With its g flag, england suits replace, which starts
  // from the front each time; test would keep a position between calls.
  return addressed.test(text.replace(england, ""));
}

/* ------------------------------------------------------------------------- tools by their subjects */

const driveTools = ["list_library", "drive_search", "read_document"];
const onDrive = /\bdrive\b/;
const onThisComputer = /\b(?:thu vien ca nhan|thu vien tren may|documents|tren may)\b/;
const someFile = /\b(?:tep|file|tai lieu)\b/;

const subjects: readonly {
  readonly test: (text: string) => boolean;
  readonly tools: readonly string[];
}[] = [
  subject(
    /\b(?:toi la ai|thong tin ve toi|ho so|phong ban|nhom cua toi|toi thuoc\b.{0,20}\b(?:nhom|phong ban))\b/,
    "rilla_ho_so_toi",
  ),
  subject(/\b(?:ghi chu|note cua toi|toi ghi|toi da ghi)\b/, "rilla_doc_ghi_chu"),
  subject(
    /\b(?:bang viec|kanban|viec cua toi|viec hom nay|(?:toi con|toi co|toi dang co)\b.{0,20}\bviec|toi duoc giao\b.{0,12}\bviec|viec\b.{0,20}\b(?:duoc )?giao cho toi|viec nao\b.{0,20}\b(?:sap|qua)\b.{0,12}\bhan|hom nay(?: toi)?(?: (?:can|phai))? lam(?: nhung)? gi)\b/,
    "rilla_doc_viec",
  ),
  subject(
    /\b(?:diem danh|cham cong|vao ca|ra ca|di muon|toi vao|toi ra|toi lam duoc bao lau|gio cong)\b/,
    "rilla_diem_danh_hom_nay",
  ),
  subject(/\b(?:tin nhan|fennik)\b/, "rilla_ho_so_toi", "rilla_doc_tin_nhan"),
  subject(
    /\b(?:on gi|hom qua|tuan truoc|nho lai|nho ra|minh da noi|minh da day|dinh toi|dinh chat|dinh tuan|da tong hop)\b/,
    "search_knowledge",
  ),
  subject(onDrive, ...driveTools),
  subject(onThisComputer, "thu_vien_ca_nhan"),
  {
    // Offers every place for files only when the text names none: "tài liệu trên máy" leaves just
    // thu_vien_ca_nhan from the entry above.
    test: text => someFile.test(text) && !onDrive.test(text) && !onThisComputer.test(text),
    tools: [...driveTools, "thu_vien_ca_nhan"],
  },
  subject(
    /\b(?:tao|viet|ghi|xuat|lam|cho)\w*.{0,80}\b(?:sheet|xlsx|excel|bang tinh|docx|pptx|trinh chieu|slide)\b/,
    "tao_tep_office",
  ),
];

function subject(pattern: RegExp, ...tools: readonly string[]) {
  return { test: (text: string) => pattern.test(text), tools };
}

const somethingOfMine = /\b(?:cua toi|cua minh|toi co|cho toi xem|cua chung toi)\b/;

/** The tools whose subjects a folded text names; the web when it names none. */
function toolsForText(text: string): string[] {
  const named = subjects.filter(({ test }) => test(text)).flatMap(({ tools }) => tools);
  // Subjects can share a tool, as the profile and message entries share rilla_ho_so_toi. The set
  // keeps the first of each and the order of the table.
  if (named.length) return [...new Set(named)];
  // "xe của tôi" fits no subject but is about something the user has, so the model may choose
  // among all tools.
  return somethingOfMine.test(text)
    ? TOOL_DEFINITIONS.map(tool => tool.function.name)
    : ["web_search"];
}
