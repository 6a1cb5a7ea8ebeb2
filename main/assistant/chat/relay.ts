/*
 * Carries one chat turn from the question to its end. The turn is listed under its request id so
 * that it can be stopped, the topics prepare its body, and the gateway's event stream is passed on
 * to the page while the topics follow it. If the request to the gateway fails without a response,
 * the direct path answers the same turn. All steps share one Turn with its signal and senders;
 * after a stop they throw, and the outermost step turns that into an ordinary end.
 */
import type { ChatEventData, ChatRequest, ChatTurnEnd } from "../../../bridge/records/chat.ts";
import { platform } from "../../../platform/current.ts";
import type { Page } from "../../../platform/index.ts";
import { gatewayBaseUrl } from "../../common/brand.ts";
import { readSession } from "../../common/session.ts";
import { completionsHost } from "../direct/completions.ts";
import { chatDirect } from "../direct/index.ts";
import { eventBlocks, parseSseFrame } from "../event-stream.ts";
import { refusalText, unreachedText } from "../refusal.ts";
import { accountTopics } from "../topics/account-topics.ts";
import type { Turn } from "../turn.ts";
import { openGateway, ownWords } from "./gateway.ts";

/** Ends the turns under way, by request id. */
export const chatAbortControllers = new Map<string, AbortController>();

/**
 * Also the result of a turn that was stopped or that reported an error. Only a stream that closes
 * without a done or error event gives broken: true.
 */
const whole: ChatTurnEnd = { broken: false };

/**
 * Brings a question to the gateway and the answer to the page, event by event. Without the gateway the direct
 * path answers. Resolves when the turn has ended; whatever went wrong has then been sent as an event, except a
 * stream that stopped before its end.
 */
export async function answerTurn(
  page: Page,
  requestId: string,
  request: ChatRequest,
): Promise<ChatTurnEnd> {
  const askedAt = Date.now();
  const controller = new AbortController();
  const { signal } = controller;
  const send = (event: string, data: unknown) => {
    // A tool that was running when the user stopped the turn still comes to its end.
    if (!signal.aborted) page.send("pirro:event", { requestId, event, data });
  };
  const sendError = (code: string, message_vi: string) =>
    send("error", { code, message_vi } satisfies ChatEventData["error"]);

  const session = readSession();
  if (!session) {
    sendError("not_logged_in", "Chưa đăng nhập nên chưa gọi được Pirro.");
    return whole;
  }
  // Listed before the first await, so that a stop which comes while the topics load finds the
  // turn.
  chatAbortControllers.set(requestId, controller);
  try {
    const topics = await accountTopics();
    const turn: Turn = { requestId, askedAt, session, signal, send, sendError, topics };
    // The client is written last and so replaces one that the request brought along.
    const named = { ...request, client: `tavri@${platform.app.version}` };
    const body = topics ? await topics.chuanBiGui(requestId, named) : named;
    return await askAndRelay(turn, body);
  } catch (error) {
    if (signal.aborted) return whole;
    throw error;
  } finally {
    // Another turn with the same id may have taken the entry over. Deleting it unchecked would
    // leave that turn without a way to be stopped.
    if (chatAbortControllers.get(requestId) === controller) chatAbortControllers.delete(requestId);
  }
}

async function askAndRelay(turn: Turn, prepared: ChatRequest): Promise<ChatTurnEnd> {
  const gateway = gatewayBaseUrl();
  let body = prepared;
  let reply: Response;
  try {
    reply = await postChat(turn, body);
    // Tried once more at most, and only if there is something to leave out. A second 422 is
    // reported below like other refusals.
    if (reply.status === 422 && hasTopicFields(body)) {
      console.warn("[chu-de] server chưa hỗ trợ trường chủ đề (422) — gửi lại không kèm");
      // The refused reply is not read, so its body is cancelled to free the connection.
      await reply.body?.cancel().catch(() => {});
      // Kept in body, so that the direct path also gets the shortened request if the second post
      // fails.
      body = withoutTopicFields(body);
      reply = await postChat(turn, body);
    }
  } catch (error) {
    // A stop makes the request fail too. Without this check the stopped turn would be put to the
    // direct path.
    if (turn.signal.aborted) throw error;
    return answerDirectly(turn, body, gateway);
  }
  if (!reply.ok || !reply.body) {
    const said = await reply.json().catch(() => undefined);
    turn.sendError("model_error", refusalText(gateway, reply.status, ownWords(said)));
    return whole;
  }
  try {
    return { broken: !(await relay(turn, reply.body)) };
  } catch (error) {
    // Once the stream has begun, a failure is reported and not answered directly, since part of
    // the answer may already be on the page.
    if (turn.signal.aborted) throw error;
    turn.sendError("model_error", unreachedText(gateway, error));
    return whole;
  }
}

function postChat({ session, signal }: Turn, body: ChatRequest) {
  const headers = { Accept: "text/event-stream" };
  return openGateway(session, "/v1/pirro/chat", { json: body, headers, signal });
}

async function answerDirectly(
  turn: Turn,
  body: ChatRequest,
  gateway: string,
): Promise<ChatTurnEnd> {
  try {
    await chatDirect(turn, body);
  } catch (error) {
    if (turn.signal.aborted) throw error;
    turn.sendError("model_error", unreachedText(`${gateway}, ${completionsHost()}`, error));
  }
  return whole;
}

/** Passes the gateway's events on and lets the topics follow them. False: the stream broke off. */
async function relay(turn: Turn, stream: ReadableStream<Uint8Array>): Promise<boolean> {
  const { requestId, topics, send } = turn;
  let answer = "";
  let ended = false;
  for await (const block of eventBlocks(stream)) {
    const frame = parseSseFrame(block);
    if (!frame) continue;
    const { event, data } = frame;
    const fields = (data ?? {}) as Record<string, unknown>;

    if (event === "delta" && typeof fields.text === "string") answer += fields.text;
    if (event === "chu_de_moi") topics?.khaiChuDeMoi(requestId);
    if (event === "chu_de_lenh") {
      const results = topics?.nhanLenhChuDe(requestId, fields.lenh_json) ?? [];
      // The results go out under the same event name, ahead of the gateway's own event.
      for (const result of results) send("chu_de_lenh", result);
    }
    send(event, data);
    if (event === "done") {
      // Runs after done was passed on, so the page hears done before chu_de. By then answer holds
      // the text of the deltas received so far.
      const stored = topics?.ghiXong(requestId, fields, answer);
      if (stored) send("chu_de", stored);
    }
    ended ||= event === "done" || event === "error";
  }
  return ended;
}

const topicFields = ["chu_de_id", "mo_chu_de", "cat_boi", "ngu_canh"] as const;

function hasTopicFields(body: ChatRequest): boolean {
  // Presence counts, not the value: a field set to null is found as well.
  return topicFields.some(field => field in body);
}
function withoutTopicFields(body: ChatRequest): ChatRequest {
  // The fields are deleted from a copy; the caller's body keeps them.
  const rest = { ...body };
  for (const field of topicFields) delete rest[field];
  return rest;
}
