import type { ChatEvent, DocAgentAsk } from "../../../bridge/records/chat.ts";
import type { Page } from "../../../platform/index.ts";
import { shell } from "../../common/shell/state.ts";

/** The time that the agent of an open document has for its first event, and the time until a document is open. */
const answerWithinMs = 3000;
const openWithinMs = 20_000;

/** Questions to which no agent has said anything yet. One that the user has stopped is asked no more. */
const questions = new Map<
  string,
  { readonly page: Page; readonly timer: NodeJS.Timeout; ask: DocAgentAsk | undefined }
>();
const open = new WeakSet<Page>();
const watches = new Map<string, (() => void)[]>();
const waiters = new Map<string, Set<(event: ChatEvent) => void>>();

/** Asks a document's agent. One that stays silent is reported missing, and has to leave the question alone. */
export function askAgent(page: Page, ask: DocAgentAsk): void {
  const { requestId } = ask;
  noteAnswer(requestId);
  const limit = open.has(page) ? answerWithinMs : openWithinMs;
  const timer = setTimeout(() => {
    questions.delete(requestId);
    page.send("dunmo:agent-cancel", requestId);
    stopWatching(requestId);
    reportNoAgent(
      requestId,
      "Tài liệu chưa mở xong nên chưa nhận được yêu cầu. Thử lại sau giây lát.",
    );
  }, limit);
  questions.set(requestId, { page, timer, ask });
  watchAnswering(page, requestId);
  page.send("dunmo:agent-ask", ask);
}

/** A document has opened, or has failed to. What it was asked before may not have reached its agent. */
export function noteOpened(page: Page): void {
  if (!open.has(page)) page.loadStarted.once(() => open.delete(page));
  open.add(page);
  for (const question of [...questions.values()])
    if (question.page === page && question.ask) askAgent(page, question.ask);
}

/** Whether a question waits for its document to open. */
export function waitsForOpening(requestId: string): boolean {
  const question = questions.get(requestId);
  return question !== undefined && !open.has(question.page);
}

export function askNoMore(requestId: string): void {
  const question = questions.get(requestId);
  if (question) question.ask = undefined;
}

/** An agent has the question. */
export function noteAnswer(requestId: string): void {
  clearTimeout(questions.get(requestId)?.timer);
  questions.delete(requestId);
}

/** Ends the turn with an error when its document closes or crashes first: the chat would wait for ever. */
export function watchAnswering(page: Page, requestId: string): void {
  if (watches.has(requestId)) return;
  const lost = () => {
    stopWatching(requestId);
    noteAnswer(requestId);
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
