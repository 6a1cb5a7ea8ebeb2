import type { ModelAlias } from "../../../bridge/records/chat.ts";
import { withoutAccents } from "../../common/without-accents.ts";

interface CannedReply {
  readonly reply: string;
  readonly phrases: readonly string[];
  /** The phrases also count with the assistant's name before or after them. */
  readonly withName: boolean;
  /** Longer forms of the same, as whole texts. */
  readonly pattern: RegExp;
}

/** What needs no model: a bare greeting, thanks, agreement or farewell, written without accents. */
const CANNED_REPLIES: readonly CannedReply[] = [
  {
    reply: "Xin chào! Mình là Pirro. Bạn cần mình giúp gì?",
    phrases: ["xin chao", "chao", "hello", "hi", "hey", "alo"],
    withName: true,
    pattern:
      /^(?:(?:xin )?chao(?: (?:pirro|ban|cac ban|moi nguoi|em|anh|chi|nha|a|nhe))*|(?:hello|hi|hey|alo)(?: (?:pirro|ban|nhe))*)$/,
  },
  {
    reply: "Rất vui được giúp bạn. Nếu cần gì thêm, cứ nhắn Pirro nhé!",
    phrases: ["cam on", "thanks", "thank you"],
    withName: true,
    pattern:
      /^(?:cam on(?: (?:pirro|ban|nhieu|nhe|nha|a|rat nhieu))*|thanks?(?: (?:pirro|you|so much|very much))*)$/,
  },
  {
    reply: "Được rồi. Bạn cứ tiếp tục nhé!",
    phrases: ["ok", "okay", "duoc roi", "hieu roi"],
    withName: false,
    pattern: /^(?:ok|okay|duoc roi|hieu roi|da hieu|da ro)(?: (?:pirro|nhe|nha|roi))*$/,
  },
  {
    reply: "Tạm biệt! Hẹn gặp lại bạn.",
    phrases: ["tam biet", "bye", "goodbye"],
    withName: true,
    pattern: /^(?:tam biet|bye|bye bye|goodbye)(?: (?:pirro|nhe|nha))*$/,
  },
];

const replyByPhrase = new Map(
  CANNED_REPLIES.flatMap(({ reply, phrases, withName }) =>
    phrases
      .flatMap(phrase => [phrase, ...(withName ? [`${phrase} pirro`, `pirro ${phrase}`] : [])])
      .map(phrase => [phrase, reply] as const),
  ),
);

/** The answer to a courtesy, or nothing when the question needs the model. */
export function cannedReply(alias: ModelAlias, question: string): string | undefined {
  if (alias !== "pirro" || /[?？]/.test(question)) return undefined;
  const text = withoutAccents(question)
    .replace(/^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu, "")
    .replace(/\s+/g, " ");
  if (!text) return undefined;
  return replyByPhrase.get(text) ?? CANNED_REPLIES.find(({ pattern }) => pattern.test(text))?.reply;
}
