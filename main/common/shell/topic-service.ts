import type {
  ChatRequest,
  TopicCommandResult,
  TopicEventData,
} from "../../../bridge/records/chat.ts";
import type { TopicMessage, TopicRecord } from "../../../bridge/records/topics.ts";

/** Sorts the one conversation into topics. Never fails its callers: the chat runs on without it. */
export interface TopicService {
  /** The request with its topic and the topic's context added. */
  chuanBiGui(requestId: string, body: ChatRequest): Promise<ChatRequest>;
  /** The gateway says that this turn's message opens a new topic. */
  khaiChuDeMoi(requestId: string): void;
  nhanLenhChuDe(requestId: string, commands: unknown): TopicCommandResult[];
  /** Stores the finished turn; null when there was none to store. */
  ghiXong(requestId: string, done: unknown, answer: string): TopicEventData | null;
  danhSachChuDe(limit?: number): TopicRecord[];
  tinChuDe(topicId: string): TopicMessage[];
  chuDeDangMo(): TopicRecord | null;
  tinCu(beforeMs: number, n?: number): TopicMessage[];
  /** Stops the timer and starts a last push, which nobody waits for. */
  dongApp(): void;
}
