import type { ChatEvent, DocAgentAsk } from "../../../bridge/records/chat.ts";
import type { Page } from "../../../platform/index.ts";
import { shell } from "../../common/shell/state.ts";

/** The time that the agent of an open document has for its first event, and the time until a document is open. */
const answerWithinMs = 3000;
const openWithinMs = 20_000;

/** A question to a document, from the moment in which it is put until the answer has ended. */
interface Question {
  readonly page: Page;
  readonly askedAt: number;
  /** While its agent may not have it yet: it is put again when the document has opened. */
  ask?: DocAgentAsk | undefined;
  /** Runs until the agent's first word. */
  silence?: NodeJS.Timeout | undefined;
  /** Ends the watch for a document that closes or crashes. */
  readonly watches: readonly (() => void)[];
}

/** By request id. */
const questions = new Map<string, Question>();
const open = new WeakSet<Page>();
const waiters = new Map<string, Set<(event: ChatEvent) => void>>();

/** Asks a document's agent. One that stays silent is reported missing, and has to leave the question alone. */
export function askAgent(page: Page, ask: DocAgentAsk): void {
  const { requestId } = ask;
  const question = followAnswer(page, requestId);
  clearTimeout(question.silence);
  question.ask = ask;
  question.silence = setTimeout(
    () => {
      page.send("dunmo:agent-cancel", requestId);
      endAnswer(requestId);
      reportNoAgent(
        requestId,
        "Tài liệu chưa mở xong nên chưa nhận được yêu cầu. Thử lại sau giây lát.",
      );
    },
    open.has(page) ? answerWithinMs : openWithinMs,
  );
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
  return question?.silence !== undefined && !open.has(question.page);
}

/** The user has stopped a question: it is not put again. */
export function askNoMore(requestId: string): void {
  const question = questions.get(requestId);
  if (question) question.ask = undefined;
}

/** An agent has the question. */
export function noteAnswer(requestId: string): void {
  const question = questions.get(requestId);
  clearTimeout(question?.silence);
  if (question) question.ask = question.silence = undefined;
}

/** Ends the turn with an error when its document closes or crashes first: the chat would wait for ever. */
export function followAnswer(page: Page, requestId: string): Question {
  const known = questions.get(requestId);
  if (known?.page === page) return known;
  endAnswer(requestId);
  const lost = () => {
    endAnswer(requestId);
    reportNoAgent(requestId, "Tài liệu đã đóng hoặc gặp sự cố trước khi Pirro làm xong.");
  };
  const question = {
    page,
    askedAt: Date.now(),
    watches: [page.destroyed.once(lost), page.gone.once(lost)],
  };
  questions.set(requestId, question);
  return question;
}

/** When the user put the question that a document's agent answers. */
export const questionAt = (page: Page): number =>
  [...questions.values()].find(question => question.page === page)?.askedAt ?? 0;

/** The document that has a question, until it has ended its answer: nobody else may answer it. */
export const askedPage = (requestId: string): Page | undefined => questions.get(requestId)?.page;

export function endAnswer(requestId: string): void {
  noteAnswer(requestId);
  for (const end of questions.get(requestId)?.watches ?? []) end();
  questions.delete(requestId);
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
