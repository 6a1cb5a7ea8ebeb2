/** The generate-content API. */
import { randomUUID } from "node:crypto";
import type { AiChatMessage, AiToolCall } from "../../../../bridge/records/ai.ts";
import { recordOf, recordsOf, stringOf } from "../../../common/loose-values.ts";
import {
  type AiStreamCallbacks,
  type Connection,
  NO_CONTENT,
  type Protocol,
  TEMPERATURE,
} from "./contract.ts";
import { AiBrokenStreamError, describeErrorBody, errorTextOf } from "./errors.ts";
import {
  fetchWithRescue,
  type Payload,
  parseBody,
  readStreamedReply,
  readWholeReply,
} from "./transport.ts";

/**
 * Speaks the generate-content API for streamed turns and single questions. Streamed events and
 * whole bodies both go chunk by chunk through `readChunk`, which passes text on at once and
 * gathers calls and finish reasons in a `Progress`; `conclude` then judges the result and hands on
 * the calls. The one state that outlives a request is the map of thought signatures: `readChunk`
 * fills it, and `toGeminiContents` reads it when a later turn sends the same calls back.
 */
const statusPrefix = "Gemini HTTP ";

/** By the id of a call, oldest first. The service refuses a conversation whose calls come back without theirs. */
const thoughtSignatures = new Map<string, string>();
/**
 * Bounds the map for a long-running process. The 1001st signature pushes out the oldest, whose
 * call is from then on sent without one.
 */
const MAX_SIGNATURES = 1000;

export const gemini: Protocol = {
  async stream(connection, { system, messages, tools, maxTokens }, callbacks) {
    const functionDeclarations = tools.map(({ name, description, inputSchema }) => ({
      name,
      description,
      parameters: inputSchema,
    }));
    // With `alt=sse` the service sends server-sent events; without it, the streaming method
    // answers with one JSON array.
    const response = await post(connection, "streamGenerateContent?alt=sse", {
      systemInstruction: { parts: [{ text: system }] },
      contents: toGeminiContents(messages),
      ...(tools.length > 0 && { tools: [{ functionDeclarations }] }),
      generationConfig: { temperature: TEMPERATURE, maxOutputTokens: maxTokens },
    });
    const reader = { statusPrefix, readEvents, readBody: parseGeminiBody };
    await readStreamedReply(response, reader, connection.guard, callbacks);
  },

  async once(connection, system, text) {
    const response = await post(connection, "generateContent", {
      systemInstruction: { parts: [{ text: system }] },
      contents: toGeminiContents([{ role: "user", text }]),
      generationConfig: { temperature: TEMPERATURE },
    });
    const texts = { statusPrefix, empty: "Gemini returned an empty response" };
    return readWholeReply(response, connection.guard, texts, reply =>
      partsOf(reply)
        .map(part => stringOf(part.text))
        .join(""),
    );
  },
};

/**
 * The model is named in the path, not in the body. The method may carry a query, as it ends the
 * URL.
 */
function post(connection: Connection, method: string, body: unknown): Promise<Response> {
  const { apiKey, model } = connection.config;
  const headers = { "x-goog-api-key": apiKey };
  return fetchWithRescue(connection, `/models/${model}:${method}`, headers, body);
}

/** What a reply has brought so far. */
interface Progress {
  /**
   * True once any text or named call has come.
   */
  hasContent: boolean;
  /**
   * Every finish reason in order of arrival; none at all means that the end was never announced.
   */
  readonly finishes: string[];
  /** Handed on at the end: an answer that broke off may lack the calls that belong with these. */
  readonly calls: AiToolCall[];
}

async function readEvents(payloads: AsyncIterable<Payload>, callbacks: AiStreamCallbacks) {
  const progress: Progress = { hasContent: false, finishes: [], calls: [] };
  for await (const chunk of payloads) readChunk(chunk, "Gemini stream error", progress, callbacks);
  // There is no separate closing event, so a finish reason is the only sign of a complete answer.
  // Without one, content means a broken stream and no content an empty one.
  if (!progress.finishes.length) {
    if (progress.hasContent) throw new AiBrokenStreamError();
    throw new Error("Gemini returned no content (empty stream)");
  }
  conclude(progress, callbacks);
}

function parseGeminiBody(body: string, callbacks: AiStreamCallbacks): void {
  const progress: Progress = { hasContent: false, finishes: [], calls: [] };
  // Accepts a single reply as well as an array of chunks: {a} becomes [{a}], and [{a}, {b}] stays
  // two chunks.
  const chunks = recordsOf([parseBody(body, "Gemini")].flat());
  for (const chunk of chunks) readChunk(chunk, "Gemini error", progress, callbacks);
  // Runs before the check below so that a telling finish reason is reported rather than the raw
  // body. What is left for that check is an empty reply with "STOP" or no reason.
  conclude(progress, callbacks);
  if (!progress.hasContent) {
    throw new Error(`Gemini returned no content: ${describeErrorBody(body)}`);
  }
}

function readChunk(
  chunk: Payload,
  errorFallback: string,
  progress: Progress,
  callbacks: AiStreamCallbacks,
): void {
  if (chunk.error) throw new Error(errorTextOf(chunk.error, errorFallback));
  const { blockReason } = recordOf(chunk.promptFeedback);
  // A blocked prompt brings no candidates, so without this it would look like an empty answer.
  if (blockReason) throw new Error(`Gemini blocked the prompt (${blockReason})`);
  const finish = recordsOf(chunk.candidates)[0]?.finishReason;
  if (finish) progress.finishes.push(String(finish));
  // One part may hold both text and a call. The text goes out at once, the call waits for
  // `conclude`.
  for (const { text, functionCall, thoughtSignature } of partsOf(chunk)) {
    const { name, args } = recordOf(functionCall);
    if (text) callbacks.onDelta(String(text));
    if (name) {
      // The id is made here, and it ties the call to its signature when the conversation is sent
      // again.
      const id = randomUUID();
      if (thoughtSignature) keepSignature(id, String(thoughtSignature));
      progress.calls.push({ id, name: String(name), input: recordOf(args) });
    }
    if (text || name) progress.hasContent = true;
  }
}

function conclude({ hasContent, finishes, calls }: Progress, callbacks: AiStreamCallbacks): void {
  // The last reason other than "STOP" explains an empty answer: ["STOP", "SAFETY"] reports SAFETY.
  // If there is content, it is kept and the reason does not fail the turn.
  const unusual = finishes.findLast(reason => reason !== "STOP");
  if (!hasContent && unusual) {
    throw new Error(`Gemini returned no content (finishReason=${unusual})`);
  }
  for (const call of calls) callbacks.onToolCall(call);
  // Translated to the name that the messages API uses; other reasons are not reported.
  if (finishes.includes("MAX_TOKENS")) callbacks.onStopReason?.("max_tokens");
}

function partsOf(chunk: Payload): Payload[] {
  return recordsOf(recordOf(recordsOf(chunk.candidates)[0]?.content).parts);
}

function keepSignature(id: string, signature: string): void {
  thoughtSignatures.set(id, signature);
  // A Map keeps the order of insertion and each id is new, so the first key is the oldest.
  const [oldest = ""] = thoughtSignatures.keys();
  if (thoughtSignatures.size > MAX_SIGNATURES) thoughtSignatures.delete(oldest);
}

function toGeminiContents(messages: readonly AiChatMessage[]): unknown[] {
  // Puts the text first and drops it when empty, unless nothing else is there: ("", [picture])
  // gives only the picture, while ("", []) still gives one text part, so that `parts` is not
  // empty.
  const after = (text: string, others: object[]) =>
    text || !others.length ? [{ text }, ...others] : others;
  return messages.map(message => {
    if (message.role === "user") {
      const pictures = (message.images ?? []).map(({ mime, base64 }) => ({
        inline_data: { mime_type: mime, data: base64 },
      }));
      return { role: "user", parts: after(message.text, pictures) };
    }
    if (message.role === "assistant") {
      // A call without a stored signature gets undefined, which JSON leaves out.
      const calls = (message.toolCalls ?? []).map(({ id, name, input }) => ({
        functionCall: { name, args: input },
        thoughtSignature: thoughtSignatures.get(id),
      }));
      const text = message.text || (calls.length ? "" : NO_CONTENT);
      return { role: "model", parts: after(text, calls) };
    }
    // A response is matched to its call by name, not by id. The output is wrapped because the API
    // takes an object here, not a bare string.
    const parts = message.results.map(({ name, output, isError }) => ({
      functionResponse: { name, response: isError ? { error: output } : { result: output } },
    }));
    return { role: "user", parts };
  });
}
