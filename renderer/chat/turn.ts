import type { ChatAttachment, ChatEvent, ChatMessage } from "../../bridge/records/index.ts";
import { errorMessage } from "../../main/common/loose-values.ts";
import { checkSession } from "../account/index.ts";
import { tavri } from "../bridge.ts";
import type { AppState, AppStore } from "../store/index.ts";
import { checkChatRequest, longestMessage } from "../store/schemas.ts";
import { joinDeltas } from "./join-deltas.ts";

/** The codes of errors behind which may be a session that has ended. */
const refusals = new Set<unknown>(["not_logged_in", "model_error"]);
const lateEventsMs = 15_000;
const broken = "Câu trả lời bị ngắt giữa chừng. Vui lòng hỏi lại.";

interface Turn {
  requestId: string;
  /** A document's own assistant took it. */
  byDocument?: true;
  /** From then on nothing of the turn reaches the page. */
  leave(): void;
}

/** The last turn that was begun. It outlives the composer, which the library takes off the screen. */
let turn: Turn | undefined;

/** Whether the message being written may be sent now. */
export function canSend({ streaming, online, draft, attachments }: AppState): boolean {
  const { length } = draft.trim();
  return !streaming && online && length <= longestMessage && length + attachments.length > 0;
}

/**
 * Sends the message being written: to the assistant of the active document, else to Pirro. `fileQuestion` is what
 * a message of files alone asks.
 */
export async function sendMessage(store: AppStore, fileQuestion: string): Promise<void> {
  const state = store.state();
  if (!canSend(state)) return;
  const text = state.draft.trim();
  const now = Date.now();
  const conversationId = state.activeId ?? `c_${now.toString(36)}`;
  const request = checkChatRequest({
    conversation_id: conversationId,
    message: text || fileQuestion,
    attachments: state.attachments.map(({ type, id }) => ({ type, id })),
    model_alias: state.model,
  });
  if (!request) return;

  const requestId = `req_${now}`;
  store.dispatch({ type: "user", content: text, requestId, conversationId });
  const bridge = tavri();
  if (!bridge) return store.dispatch({ type: "stop" });
  const { fail, begun, hasLeft } = follow(store, requestId, conversationId);
  turn = begun;

  try {
    const offer = await bridge.docTabs.ask(
      requestId,
      request.message,
      conversationId,
      agentAttachments(state.attachments),
      agentHistory(state.messages),
    );
    if (offer?.accepted) {
      begun.byDocument = true;
      return;
    }
    // The user has stopped it before anybody was asked.
    if (hasLeft()) return;
    const end = await bridge.pirro.chat(requestId, request);
    if (end.broken) fail("stream_broken", broken);
  } catch (error) {
    const reason = errorMessage(error);
    fail("ipc_error", `Không gửi được yêu cầu: ${reason}`);
  }
}

/** Ends the turn under way, wherever it is answered. */
export function stopTurn(store: AppStore): void {
  const id = store.state().requestId ?? "";
  const byDocument = id && turn?.requestId === id && turn.byDocument;
  const asked = byDocument ? tavri()?.docTabs.cancelAsk(id) : tavri()?.pirro.cancel(id);
  asked?.catch(() => {});
  if (turn?.requestId === id) turn.leave();
  store.dispatch({ type: "stop" });
}

/**
 * Leaves nothing of a conversation to the next person who signs in. An answer under way still goes to the history of
 * whoever asked.
 */
export function putConversationAway(store: AppStore): void {
  turn?.leave();
  store.dispatch({ type: "stop" });
  store.dispatch({ type: "draft", text: "" });
  for (const { id } of store.state().attachments) store.dispatch({ type: "detach", id });
  store.dispatch({ type: "open" });
}

/** Brings the turn's events to the store, until the last one it can have. */
function follow(store: AppStore, requestId: string, startedIn: string) {
  let conversationId = startedIn;
  let stage: "answering" | "done" | "left" = "answering";

  const apply = (event: string, data: unknown) =>
    store.dispatch({ type: "sse", event, data, conversationId });
  const pieces = joinDeltas(text => apply("delta", { text }));
  const leave = () => {
    stage = "left";
    pieces.drop();
    unsubscribe?.();
  };
  const receive = ({ event, data }: Pick<ChatEvent, "event" | "data">) => {
    if (event === "delta" && pieces.add(data)) return;
    pieces.flush();
    apply(event, data);
    // An end that cannot be read is an end all the same, or the user could ask nothing more.
    const ends = event === "done" || event === "error";
    if (ends && stage === "answering" && store.state().streaming) {
      receive({ event: "error", data: { code: "stream_broken", message_vi: broken } });
      return;
    }
    if (event === "error" || (event === "chu_de" && stage === "done")) leave();
    if (event === "error" && refusals.has((data as { code?: unknown } | null)?.code))
      void checkSession(store.dispatch);
    if (event === "done" && stage === "answering") {
      stage = "done";
      // The gateway may have given the conversation a name of its own.
      conversationId =
        (data as { conversation_id?: string } | null)?.conversation_id ?? conversationId;
      setTimeout(leave, lateEventsMs);
    }
  };
  const unsubscribe = tavri()?.pirro.onEvent(event => {
    if (event.requestId === requestId) receive(event);
  });

  return {
    begun: { requestId, leave } as Turn,
    hasLeft: () => stage === "left",
    /** Ends a turn that cannot end by itself any more. */
    fail(code: string, message_vi: string) {
      if (stage === "answering") receive({ event: "error", data: { code, message_vi } });
    },
  };
}

const agentAttachments = (attachments: ChatAttachment[]) =>
  attachments.flatMap(({ type, path, title, ext = "", sizeBytes = 0 }) =>
    type === "local_upload_entity" && path ? [{ path, name: title || path, ext, sizeBytes }] : [],
  );

const agentHistory = (messages: ChatMessage[]) =>
  messages
    .filter(({ content }) => content.trim())
    .slice(-8)
    .map(({ role, content }) => ({ role, content: content.slice(0, 20_000) }));
