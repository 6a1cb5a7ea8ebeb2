import type { ChatEvent } from "../../../bridge/records/chat.ts";
import type { Page } from "../../../platform/index.ts";
import { shell } from "../../common/shell/state.ts";

/** The time that a document's agent has for its first event. */
const AGENT_ANSWER_TIMEOUT_MS = 3000;

const timers = new Map<string, NodeJS.Timeout>();
const watches = new Map<string, (() => void)[]>();
const waiters = new Map<string, Set<(event: ChatEvent) => void>>();

/** Reports the agent missing unless it answers the request in time, and has it leave that alone. */
export function armAgentAnswerTimer(requestId: string, page: Page): void {
  stopAgentAnswerTimer(requestId);
  const timer = setTimeout(() => {
    timers.delete(requestId);
    page.send("dunmo:agent-cancel", requestId);
    reportNoAgent(
      requestId,
      "Tài liệu chưa mở xong nên chưa nhận được yêu cầu. Thử lại sau giây lát.",
    );
  }, AGENT_ANSWER_TIMEOUT_MS);
  timers.set(requestId, timer);
}

export function stopAgentAnswerTimer(requestId: string): void {
  clearTimeout(timers.get(requestId));
  timers.delete(requestId);
}

/** Ends the turn with an error when its document closes or crashes first: the chat would wait for ever. */
export function watchAnswering(page: Page, requestId: string): void {
  if (watches.has(requestId)) return;
  const lost = () => {
    stopWatching(requestId);
    reportNoAgent(requestId, "Tài liệu đã đóng hoặc gặp sự cố trước khi Pirro làm xong.");
  };
  watches.set(requestId, [page.destroyed.once(lost), page.gone.once(lost)]);
}

/** Whether a document has begun to answer, and has not ended. */
export const isAnswering = (requestId: string) => watches.has(requestId);

export function stopWatching(requestId: string): void {
  for (const end of watches.get(requestId) ?? []) end();
  watches.delete(requestId);
}

function reportNoAgent(requestId: string, message_vi: string): void {
  if (!shell.mainWindow) return;
  const event: ChatEvent = { requestId, event: "error", data: { code: "no_agent", message_vi } };
  shell.mainWindow.page.send("pirro:event", event);
  notifyAgentWaiters(event);
}

/** Wakes everybody who waits for this request's next event. */
export function notifyAgentWaiters(event: ChatEvent): void {
  const waiting = waiters.get(event.requestId);
  waiters.delete(event.requestId);
  for (const wake of waiting ?? []) wake(event);
}

/** The next event of a request's agent; null when none comes in time. */
export function waitForAgentEvent(
  requestId: string,
  milliseconds: number,
): Promise<ChatEvent | null> {
  return new Promise(resolve => {
    const waiting = waiters.get(requestId) ?? new Set();
    waiters.set(requestId, waiting);
    const settle = (event: ChatEvent | null) => {
      clearTimeout(timer);
      waiting.delete(settle);
      if (!waiting.size && waiters.get(requestId) === waiting) waiters.delete(requestId);
      resolve(event);
    };
    const timer = setTimeout(settle, milliseconds, null);
    waiting.add(settle);
  });
}
