/** Chat completions, which all providers but two speak. */
import type { AiChatMessage } from "../../../../bridge/records/ai.ts";
import { recordOf, recordsOf, stringOf } from "../../../common/loose-values.ts";
import {
  type AiStreamCallbacks,
  type Connection,
  NO_CONTENT,
  type Protocol,
  TEMPERATURE,
} from "./contract.ts";
import { AiBrokenStreamError, describeErrorBody, errorTextOf } from "./errors.ts";
import { addArguments, callId, deliverCalls, finishedCall, type ToolSlot } from "./tool-calls.ts";
import {
  endMark,
  fetchWithRescue,
  type Payload,
  parseBody,
  readStreamedReply,
  readWholeReply,
} from "./transport.ts";

/**
 * Speaks the chat completions format, with the differences between providers taken from the
 * endpoint's settings. `stream` and `once` build their bodies from `toOpenAiMessages` and `tuning`
 * and send them through `post`. A streamed reply is gathered by `readEvents`, which collects the
 * pieces of tool calls in slots until a finish reason or the end mark; a whole body goes through
 * `parseOpenAiBody`. Both use `say` for text and reasoning, and both report a reached limit as
 * "max_tokens", after the calls.
 */
const statusPrefix = "HTTP ";

/** These models lose their thread between tool calls unless they get their reasoning back. */
const wantsReasoningBack = /(^|\/)(minimax-m|deep-?seek-v4)/i;

export const openAiCompatible: Protocol = {
  async stream(connection, { system, messages, tools, maxTokens }, callbacks) {
    const { config, endpoint, guard } = connection;
    // Endpoints differ in the name of the token limit, so the key is computed. `stream` comes
    // after the spread of `tuning`, so a provider's extras cannot switch it off, though they can
    // replace the fields before them.
    const response = await post(connection, {
      model: config.model,
      [endpoint.useMaxCompletionTokens ? "max_completion_tokens" : "max_tokens"]: maxTokens,
      messages: toOpenAiMessages(system, messages, wantsReasoningBack.test(config.model ?? "")),
      ...(tools.length > 0 && {
        tools: tools.map(({ name, description, inputSchema }) => ({
          type: "function",
          function: { name, description, parameters: inputSchema },
        })),
      }),
      ...tuning(connection),
      stream: true,
    });
    const reader = { statusPrefix, readEvents, readBody: parseOpenAiBody };
    await readStreamedReply(response, reader, guard, callbacks);
  },

  async once(connection, system, text) {
    // There is no earlier assistant turn in a single question, hence no reasoning to echo. No
    // token limit is sent, unlike in a streamed turn.
    const response = await post(connection, {
      model: connection.config.model,
      messages: toOpenAiMessages(system, [{ role: "user", text }], false),
      ...tuning(connection),
    });
    const texts = { statusPrefix, empty: "AI returned an empty response" };
    return readWholeReply(response, connection.guard, texts, reply =>
      stringOf(recordOf(choiceOf(reply).message).content),
    );
  },
};

function post(connection: Connection, body: unknown): Promise<Response> {
  const headers = { Authorization: `Bearer ${connection.config.apiKey}` };
  return fetchWithRescue(connection, "/chat/completions", headers, body);
}

/**
 * The extras come last and win over the default temperature.
 */
function tuning({ endpoint }: Connection) {
  return { ...(!endpoint.omitTemperature && { temperature: TEMPERATURE }), ...endpoint.bodyExtras };
}

/**
 * Chunks without choices, such as one that only reports usage, give an empty record, so callers
 * need no check of their own.
 */
function choiceOf(reply: Payload): Payload {
  return recordsOf(reply.choices)[0] ?? {};
}

async function readEvents(payloads: AsyncIterable<Payload>, callbacks: AiStreamCallbacks) {
  // Keyed by the index of the call, since pieces of parallel calls can arrive interleaved.
  const slots = new Map<number, ToolSlot>();
  const finishes: string[] = [];
  let hasContent = false;
  let isWhole = false;
  // Runs at every finish reason and again at the end mark. Clearing the slots is what keeps a call
  // from being delivered twice.
  const flush = () => {
    // Sorted by index, not arrival: slots that came as 1, 0 are delivered as 0, 1.
    const inOrder = [...slots].sort(([a], [b]) => a - b).map(([, slot]) => slot);
    const calls = inOrder.filter(slot => slot.name).map(finishedCall);
    // Only the last call can be the one the limit cut. If the last slot has no name yet, it was
    // the cut one and the filter has dropped it, so the named calls before it count as whole:
    // slots "read" and "" with finish "length" deliver "read" as not cut.
    deliverCalls(calls, finishes.includes("length") && !!inOrder.at(-1)?.name, callbacks);
    hasContent ||= calls.length > 0;
    slots.clear();
  };

  for await (const payload of payloads) {
    // Compared by identity, so it must be the very object that the transport exports.
    isWhole ||= payload === endMark;
    if (payload.error) throw new Error(errorTextOf(payload.error, "Model stream error"));
    const choice = choiceOf(payload);
    const delta = recordOf(choice.delta);
    // `say` has to stand first: the other way round, the `||` would skip it after the first text
    // and lose the rest of the answer.
    hasContent = say(delta, callbacks) || hasContent;
    for (const piece of recordsOf(delta.tool_calls)) addPiece(slots, piece, callbacks);
    if (choice.finish_reason) {
      // Recorded before the flush, which looks for "length" among the reasons.
      finishes.push(String(choice.finish_reason));
      flush();
    }
  }
  // The end mark vouches for the answer even when no finish reason came, so calls still waiting
  // are delivered. With neither sign, content or open slots mean a broken stream.
  if (isWhole) flush();
  else if (!finishes.length && (hasContent || slots.size)) throw new AiBrokenStreamError();

  // Explains an empty answer: ["length"] without content fails with finish_reason=length. A plain
  // "stop" without content passes.
  const unusual = finishes.findLast(reason => reason !== "stop" && reason !== "tool_calls");
  if (!hasContent && (unusual || !finishes.length)) {
    const why = unusual ? `finish_reason=${unusual}` : "empty stream";
    throw new Error(`The model returned no content (${why})`);
  }
  if (finishes.includes("length")) callbacks.onStopReason?.("max_tokens");
}

/** Hands on the reasoning and the text of a delta or a whole message; true when it has text. */
function say(message: Payload, callbacks: AiStreamCallbacks): boolean {
  // Providers use either field name for reasoning; the first one wins if both are there.
  const reasoning = stringOf(message.reasoning_content ?? message.reasoning);
  if (reasoning) callbacks.onReasoningDelta?.(reasoning);
  const text = stringOf(message.content);
  if (text) callbacks.onDelta(text);
  // Reasoning does not count, so a reply that only reasoned is still one without content.
  return text !== "";
}

/**
 * The first piece of a call usually brings id and name, later ones just the index and more
 * arguments, so each field is merged in its own way.
 */
function addPiece(slots: Map<number, ToolSlot>, piece: Payload, callbacks: AiStreamCallbacks) {
  // Pieces without an index all go to slot 0, which suits a single call.
  const index = Number(piece.index ?? 0);
  const slot = slots.get(index) ?? { id: callId(piece.id), name: "", json: "" };
  slots.set(index, slot);
  const called = recordOf(piece.function);
  // A later piece without an id leaves the earlier one in place.
  slot.id = stringOf(piece.id) || slot.id;
  // Names are joined like arguments: "get_" and then "time" give "get_time". This comes before
  // `addArguments`, so that the slot passed on already has this piece's part of the name.
  slot.name += stringOf(called.name);
  addArguments(slot, stringOf(called.arguments), callbacks);
}

function parseOpenAiBody(body: string, callbacks: AiStreamCallbacks): void {
  const reply = recordOf(parseBody(body, "The model"));
  if (reply.error) throw new Error(errorTextOf(reply.error, "Model error"));
  const choice = choiceOf(reply);
  const message = recordOf(choice.message);
  const hasText = say(message, callbacks);
  // Arguments are JSON text in a whole body too, so calls end in `finishedCall` just as streamed
  // ones do. Those without a name are dropped.
  const calls = recordsOf(message.tool_calls).flatMap(({ id, function: called }) => {
    const { name, arguments: json } = recordOf(called);
    return name ? finishedCall({ id: callId(id), name: String(name), json: stringOf(json) }) : [];
  });
  const cut = choice.finish_reason === "length";
  deliverCalls(calls, cut, callbacks);
  // Checked after delivery, which does nothing harmful here, as there is then neither text nor a
  // call to hand on.
  if (!hasText && !calls.length) {
    throw new Error(`The model returned no content: ${describeErrorBody(body)}`);
  }
  if (cut) callbacks.onStopReason?.("max_tokens");
}

function toOpenAiMessages(
  system: string,
  messages: readonly AiChatMessage[],
  echoReasoning: boolean,
): unknown[] {
  // Flattened because one message with three tool results becomes three messages of role "tool",
  // each with the id of its call.
  const conversation = messages.flatMap((message): unknown => {
    switch (message.role) {
      case "user":
        return { role: "user", content: userContent(message) };
      case "assistant":
        return assistantMessage(message, echoReasoning);
      default:
        return message.results.map(({ id, output }) => ({
          role: "tool",
          tool_call_id: id,
          content: output,
        }));
    }
  });
  return [{ role: "system", content: system }, ...conversation];
}

function userContent({ text, images }: AiChatMessage & { role: "user" }) {
  // Without pictures the content stays a plain string; a list of parts is used only when a picture
  // needs it.
  if (!images?.length) return text;
  const pictures = images.map(({ mime, base64 }) => ({
    type: "image_url",
    image_url: { url: `data:${mime};base64,${base64}` },
  }));
  // Empty text is left out, so a message of pictures alone holds only pictures.
  return [...(text ? [{ type: "text", text }] : []), ...pictures];
}

function assistantMessage(
  { text, toolCalls = [], reasoning }: AiChatMessage & { role: "assistant" },
  echoReasoning: boolean,
) {
  // With calls and no text the content is null; with neither it is the placeholder. The arguments
  // go back as JSON text, the form in which the API sends them.
  return {
    role: "assistant",
    content: text || (toolCalls.length ? null : NO_CONTENT),
    ...(echoReasoning && reasoning ? { reasoning_content: reasoning } : {}),
    ...(toolCalls.length > 0 && {
      tool_calls: toolCalls.map(({ id, name, input }) => ({
        id,
        type: "function",
        function: { name, arguments: JSON.stringify(input) },
      })),
    }),
  };
}
