import type { AccountSession } from "../common/session.ts";
import type { TopicService } from "../common/shell/topic-service.ts";

/** One question on its way to an answer. */
export interface Turn {
  readonly requestId: string;
  /** When the user sent it, in milliseconds. */
  readonly askedAt: number;
  readonly session: AccountSession;
  /** Aborted when the user stops the turn. */
  readonly signal: AbortSignal;
  /** Tells the page; nothing happens when it is gone. */
  send(event: string, data: unknown): void;
  sendError(code: string, message_vi: string): void;
  readonly topics: TopicService | undefined;
}
