import type { ChatRequest } from "../../../bridge/records/chat.ts";
import type { TopicMessage } from "../../../bridge/records/topics.ts";

/** Messages as the gateway reads them. */
export type SpokenContext = NonNullable<ChatRequest["ngu_canh"]>;

interface ContextOptions {
  readonly toiDaTin?: number;
  readonly nganSachKyTu?: number;
  /** Only this topic's messages. */
  readonly chuDeId?: string;
  /** The topic that was open before this one began. */
  readonly chuDeTruoc?: { readonly ten: string };
}

const longestMessage = 1500;

/** The end of a topic, short enough to go with every question. */
export function buildTopicContext(
  messages: readonly TopicMessage[],
  { toiDaTin = 20, nganSachKyTu = 6000, chuDeId, chuDeTruoc }: ContextOptions = {},
): SpokenContext {
  const context: SpokenContext = messages
    .filter(message => chuDeId === undefined || message.chuDeId === chuDeId)
    .sort((a, b) => a.taiLuc - b.taiLuc || (a.id < b.id ? -1 : 1))
    .slice(-toiDaTin)
    .filter(message => message.noiDung.trim())
    .map(message => ({ role: message.vai, content: shortened(message.noiDung) }));
  if (chuDeTruoc?.ten) {
    context.unshift({ role: "user", content: `Chủ đề trước: ${chuDeTruoc.ten}` });
  }
  let length = context.reduce((sum, { content }) => sum + content.length, 0);
  while (length > nganSachKyTu && context.length > 2) {
    length -= context.shift()?.content.length ?? 0;
  }
  return context;
}

function shortened(text: string): string {
  return text.length > longestMessage ? `${text.slice(0, longestMessage - 1)}…` : text;
}
