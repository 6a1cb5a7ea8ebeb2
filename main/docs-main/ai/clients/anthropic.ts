/** The messages API. */
import type { AiChatMessage, AiToolCall } from "../../../../bridge/records/ai.ts";
import { errorMessage, recordOf, recordsOf, stringOf } from "../../../common/loose-values.ts";
import { type AiStreamCallbacks, type Connection, NO_CONTENT, type Protocol } from "./contract.ts";
import { AiBrokenStreamError, describeErrorBody, errorTextOf } from "./errors.ts";
import { addArguments, callId, deliverCalls, finishedCall, type ToolSlot } from "./tool-calls.ts";
import {
  fetchWithRescue,
  type Payload,
  parseBody,
  readStreamedReply,
  readWholeReply,
} from "./transport.ts";

/**
 * Puts a provider-neutral turn into a messages request and turns the reply back into callbacks or
 * a single answer. A streamed turn goes through `post` to the transport, which gets two readers:
 * `readEvents` for a stream of events and `parseAnthropicBody` for a whole body. Both pass text on
 * as they find it, then the tool calls, then the stop reason, and callers may rely on that order.
 * All state of a reply lives inside one call, so turns can run side by side.
 */
const statusPrefix = "Claude HTTP ";
/**
 * The API requires a limit on every request, and a single question has no turn to take one from.
 */
const ONCE_MAX_TOKENS = 8192;

export const anthropic: Protocol = {
  async stream(connection, { system, messages, tools, maxTokens }, callbacks) {
    // The catch below covers the sending alone; a failure while the reply is read keeps its own
    // error type.
    const response = await post(connection, {
      model: connection.config.model,
      max_tokens: maxTokens,
      system,
      messages: toAnthropicMessages(messages),
      ...(tools.length > 0 && {
        tools: tools.map(({ name, description, inputSchema }) => ({
          name,
          description,
          input_schema: inputSchema,
        })),
      }),
      stream: true,
    }).catch(failToSend);
    const reader = { statusPrefix, readEvents, readBody: parseAnthropicBody };
    await readStreamedReply(response, reader, connection.guard, callbacks);
  },

  // Text blocks are joined without a separator, so blocks "ab" and "c" give "abc".
  async once(connection, system, text) {
    const response = await post(connection, {
      model: connection.config.model,
      max_tokens: ONCE_MAX_TOKENS,
      system,
      messages: toAnthropicMessages([{ role: "user", text }]),
    });
    const texts = { statusPrefix, empty: "Claude returned an empty response" };
    return readWholeReply(response, connection.guard, texts, reply => textsOf(reply).join(""));
  },
};

function post(connection: Connection, body: unknown): Promise<Response> {
  const headers = {
    "x-api-key": connection.config.apiKey,
    "anthropic-version": "2023-06-01",
    "anthropic-dangerous-direct-browser-access": "true",
  };
  return fetchWithRescue(connection, "/v1/messages", headers, body);
}

/**
 * Keeps the original error as `cause`, which `isNetworkError` follows. The words "fetch failed"
 * also match its pattern, so rewording the message can change how a failure is classed.
 */
function failToSend(error: unknown): never {
  const { cause } = recordOf(error);
  // A code says more than a message and is preferred: a cause with code ECONNRESET adds "
  // cause=ECONNRESET".
  const reason = cause ? ` cause=${recordOf(cause).code ?? errorMessage(cause)}` : "";
  throw new Error(`Claude fetch failed: ${errorMessage(error)}${reason}`, { cause: error });
}

async function readEvents(payloads: AsyncIterable<Payload>, callbacks: AiStreamCallbacks) {
  // Holds only the tool blocks still open, by block index; text blocks get no slot.
  const slots = new Map<unknown, ToolSlot>();
  // Kept back until the stream has ended, so that an answer that breaks off hands on no calls.
  const calls: AiToolCall[] = [];
  let hasText = false;
  let stopReason = "";
  let isWhole = false;

  for await (const { type, index = 0, error, ...payload } of payloads) {
    const block = recordOf(payload.content_block);
    const delta = recordOf(payload.delta);
    const slot = slots.get(index);
    if (type === "content_block_start" && block.type === "tool_use") {
      slots.set(index, { id: callId(block.id), name: stringOf(block.name), json: "" });
    } else if (delta.type === "text_delta" && delta.text) {
      hasText = true;
      callbacks.onDelta(String(delta.text));
    } else if (delta.type === "input_json_delta" && slot) {
      addArguments(slot, stringOf(delta.partial_json), callbacks);
    } else if (type === "content_block_stop" && slot) {
      // Whatever is still in the map at the end was never closed, which is how a cut call is
      // recognised below.
      slots.delete(index);
      calls.push(finishedCall(slot));
    } else if (type === "message_stop") {
      isWhole = true;
    } else if (type === "message_delta") {
      // A later event without a reason must not wipe out one already given.
      stopReason = stringOf(delta.stop_reason) || stopReason;
    } else if (type === "error" || error) {
      throw new Error(errorTextOf(error, "Claude stream error"));
    }
  }

  const hasContent = hasText || calls.length > 0 || slots.size > 0;
  // Either a stop reason or the closing event proves the answer complete. Text followed by a lost
  // connection has neither and fails here; a stream that brought nothing falls through to the
  // empty-stream error below.
  if (hasContent && !stopReason && !isWhole) throw new AiBrokenStreamError();
  const cut = stopReason === "max_tokens";
  // A block that the limit left open is the cut one, not the whole one before it.
  if (cut) calls.push(...slots.values().map(finishedCall));
  deliverCalls(calls, cut, callbacks);
  // Passed on in the API's own words; the other protocols translate their limit to the same
  // "max_tokens". A reply with a stop reason but no content is accepted here.
  if (stopReason) callbacks.onStopReason?.(stopReason);
  else if (!hasText && !calls.length) throw new Error("Claude returned no content (empty stream)");
}

/**
 * Counterpart of `readEvents` for a body that came in one piece. Here a reply without text or
 * calls fails even if it names a stop reason.
 */
function parseAnthropicBody(body: string, callbacks: AiStreamCallbacks): void {
  const reply = recordOf(parseBody(body, "Claude"));
  if (reply.error) throw new Error(errorTextOf(reply.error, "Claude error"));
  const texts = textsOf(reply);
  for (const text of texts) callbacks.onDelta(text);
  // The input is already an object here, not pieces of JSON text, so no slot is needed. Blocks
  // without a name are dropped.
  const calls = recordsOf(reply.content)
    .filter(block => block.type === "tool_use" && block.name)
    .map(({ id, name, input }) => ({ id: callId(id), name: String(name), input: recordOf(input) }));
  deliverCalls(calls, reply.stop_reason === "max_tokens", callbacks);
  if (!texts.length && !calls.length) {
    throw new Error(`Claude returned no content: ${describeErrorBody(body)}`);
  }
  if (reply.stop_reason) callbacks.onStopReason?.(String(reply.stop_reason));
}

/**
 * Keeps the blocks apart and in order: text "a", a tool call, text "b" gives ["a", "b"]. Empty
 * texts are skipped, so an empty list means that the reply said nothing.
 */
function textsOf(reply: Payload): string[] {
  return recordsOf(reply.content).flatMap(({ type, text }) =>
    type === "text" && text ? String(text) : [],
  );
}

function toAnthropicMessages(messages: readonly AiChatMessage[]): unknown[] {
  // The API refuses empty text blocks, so empty text becomes no block at all.
  const textBlocks = (text: string) => (text ? [{ type: "text", text }] : []);
  return messages.map(message => {
    if (message.role === "user") {
      const pictures = (message.images ?? []).map(({ mime, base64 }) => ({
        type: "image",
        source: { type: "base64", media_type: mime, data: base64 },
      }));
      const content = pictures.length ? [...textBlocks(message.text), ...pictures] : message.text;
      return { role: "user", content };
    }
    if (message.role === "assistant") {
      const uses = (message.toolCalls ?? []).map(({ id, name, input }) => ({
        type: "tool_use",
        id,
        name,
        input,
      }));
      // A turn with calls may go without text, but one with neither needs the placeholder, or its
      // content would be an empty list.
      const text = message.text || (uses.length ? "" : NO_CONTENT);
      return { role: "assistant", content: [...textBlocks(text), ...uses] };
    }
    // Tool results travel in a user message, and each id must be that of a `tool_use` block sent
    // before it.
    const content = message.results.map(({ id, output, isError }) => ({
      type: "tool_result",
      tool_use_id: id,
      content: output,
      ...(isError && { is_error: true }),
    }));
    return { role: "user", content };
  });
}
