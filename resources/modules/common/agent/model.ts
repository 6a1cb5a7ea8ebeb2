/*
 * Sends one request to the model through the host and gathers the streamed chunks into a single
 * Reply. A new requestId ties the request, its chunks and its cancelling together. The promise
 * settles with whichever comes first: a done or error chunk, an abort, or a failure of the stream
 * call.
 */
import type { AiStreamPiece, AiStreamRequest, AiToolCall } from "../../../../bridge/records/ai.ts";
import { worded } from "../../../../main/common/failures.ts";
import { filled } from "../language.ts";
import { host } from "./host.ts";
import { texts } from "./texts.ts";

/** What the model said in one go. */
export interface Reply {
  text: string;
  reasoning: string;
  toolCalls: AiToolCall[];
  stopReason?: string;
}

/** Asks the model and gives its text to `say` as it arrives. Fails with what the user should read, or when stopped. */
export async function askModel(
  request: Omit<AiStreamRequest, "requestId">,
  signal: AbortSignal,
  say: (text: string, isFirst: boolean) => void,
): Promise<Reply> {
  // A signal that was aborted earlier fires no further event, so the listener below would miss it.
  signal.throwIfAborted();
  const requestId = crypto.randomUUID();
  const reply: Reply = { text: "", reasoning: "", toolCalls: [] };
  const ended = Promise.withResolvers<Reply>();
  // Listening begins before the request is sent, so that no early chunk is lost.
  const stopListening = host.ai.onChunk(chunk => {
    if (chunk.requestId !== requestId || signal.aborted) return;
    if (chunk.type === "delta") {
      // Called before the text is appended: for "Hel" and then "lo", isFirst is true and then
      // false.
      say(chunk.text, !reply.text);
      reply.text += chunk.text;
    } else if (chunk.type === "reasoning") reply.reasoning += chunk.text;
    else if (chunk.type === "tool-call") reply.toolCalls.push(chunk.toolCall);
    else if (chunk.type === "done") ended.resolve({ ...reply, stopReason: chunk.stopReason });
    else if (chunk.type === "error") ended.reject(worded(explained(chunk)));
  });
  const cancel = () => {
    void host.ai.cancel(requestId);
    ended.reject(signal.reason);
  };
  signal.addEventListener("abort", cancel);
  host.ai.stream({ ...request, requestId }).catch(ended.reject);
  try {
    return await ended.promise;
  } finally {
    stopListening();
    signal.removeEventListener("abort", cancel);
  }
}

function explained({ error, errorCode }: AiStreamPiece & { type: "error" }): string {
  return filled(texts[errorCode ?? "modelFailed"], error);
}
