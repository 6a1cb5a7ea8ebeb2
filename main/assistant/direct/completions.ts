import type { ModelAlias } from "../../../bridge/records/chat.ts";
import { fixedAddresses } from "../../common/fixed-addresses.ts";
import { httpOpen } from "../../common/http.ts";
import { eventBlocks } from "../event-stream.ts";
import { refusalText } from "../refusal.ts";
import type { ToolDefinition } from "../tools/index.ts";
import { mergeToolCallDelta, type PendingToolCall } from "./tool-calls.ts";
import type { MessageContent } from "./user-content.ts";

/** A message as the completions endpoint takes it. */
export type CompletionMessage =
  | { readonly role: "system" | "user"; readonly content: MessageContent }
  | {
      readonly role: "assistant";
      readonly content: string;
      readonly reasoning_content?: string;
      readonly tool_calls?: readonly {
        readonly id: string;
        readonly type: "function";
        readonly function: { readonly name: string; readonly arguments: string };
      }[];
    }
  | { readonly role: "tool"; readonly tool_call_id: string; readonly content: string };

export interface CompletionRequest {
  /** The account's key. */
  readonly key: string;
  readonly alias: ModelAlias;
  readonly userAgent: string;
  readonly signal: AbortSignal;
  readonly messages: readonly CompletionMessage[];
  readonly tools: readonly ToolDefinition[];
  readonly toolsAllowed: boolean;
}

/** What one streamed reply said. */
export interface CompletionRound {
  readonly chuVong: string;
  readonly suyLuanVong: string;
  readonly dangGom: ReadonlyMap<number, PendingToolCall>;
}

export interface DirectFailure {
  readonly ok: false;
  readonly code: string;
  readonly message_vi: string;
}

const reasoningSettings = {
  pirro: { reasoning_effort: "none", thinking: { type: "disabled" } },
  "pirro-pro": { reasoning_effort: "xhigh" },
} as const;

/** The host that answers in the gateway's place, as messages name it. */
export function completionsHost(): string {
  return new URL(fixedAddresses.completions).hostname;
}

/** Asks the model. The caller reads the reply, or its refusal. */
export function postCompletion(request: CompletionRequest): Promise<Response> {
  const { key, alias, userAgent, signal, messages, tools, toolsAllowed } = request;
  return httpOpen(fixedAddresses.completions, {
    headers: { Authorization: `Bearer ${key}`, "User-Agent": userAgent },
    signal,
    json: {
      model: alias,
      stream: true,
      messages,
      tools,
      tool_choice: toolsAllowed ? "auto" : "none",
      ...reasoningSettings[alias],
    },
  });
}

interface Delta {
  readonly content?: unknown;
  readonly reasoning_content?: unknown;
  readonly tool_calls?: unknown;
}

/** One record of a reply: a piece of a stream, a whole completion, or an error. */
interface Payload {
  readonly choices?: readonly { delta?: Delta; message?: Delta; finish_reason?: unknown }[];
  readonly error?: unknown;
  readonly message?: unknown;
}

const endOfStream: Payload = { choices: [{ finish_reason: "stop" }] };

/**
 * Reads a reply as it streams and gives each piece of its text at once to `say`. A reply that comes in one piece is
 * read too; one that reports an error, or stops before its end, is a failure.
 */
export async function readCompletionStream(
  body: ReadableStream<Uint8Array>,
  alias: ModelAlias,
  say: (text: string) => void,
): Promise<({ ok: true } & CompletionRound) | DirectFailure> {
  let chuVong = "";
  let suyLuanVong = "";
  let ended = false;
  const dangGom = new Map<number, PendingToolCall>();
  for await (const block of eventBlocks(body, { rest: true })) {
    for (const payload of payloadsIn(block)) {
      const choice = payload.choices?.[0];
      if (payload.error || (!choice && messageOf(payload))) {
        return modelError(messageOf(payload) || `${completionsHost()} báo lỗi.`);
      }
      ended ||= Boolean(choice?.finish_reason || (choice?.message && !choice.delta));
      const { content, reasoning_content, tool_calls } = choice?.delta ?? choice?.message ?? {};
      if (typeof content === "string" && content) {
        chuVong += content;
        say(content);
      }
      if (alias === "pirro-pro" && typeof reasoning_content === "string") {
        suyLuanVong += reasoning_content;
      }
      if (!Array.isArray(tool_calls)) continue;
      for (const [index, piece] of tool_calls.entries()) {
        mergeToolCallDelta(dangGom, choice?.delta ? piece : { index, ...piece });
      }
    }
  }
  if (!ended) return modelError("Câu trả lời bị ngắt giữa chừng. Vui lòng hỏi lại.");
  return { ok: true, chuVong, suyLuanVong, dangGom };
}

/** The records of a block, or the block itself where it is one; what does not parse is passed over. */
function payloadsIn(block: string): Payload[] {
  if (block.trimStart().startsWith("{")) return [parsed(block)];
  return block
    .split("\n")
    .filter(line => line.startsWith("data:"))
    .map(line => line.slice("data:".length).trim())
    .map(data => (data === "[DONE]" ? endOfStream : parsed(data)));
}

function parsed(json: string): Payload {
  try {
    return JSON.parse(json) ?? {};
  } catch {
    return {};
  }
}

function messageOf({ message, error }: Payload): string {
  const texts = [message, error, (error as Payload | undefined)?.message];
  return texts.find(text => typeof text === "string") ?? "";
}

/** What went wrong with the model, as the user reads it. */
export function modelError(message_vi: string): DirectFailure {
  return { ok: false, code: "model_error", message_vi };
}

/** A refused request as the failure that the user reads. */
export function completionError(status: number, body: string): DirectFailure {
  const { message } = parsed(body);
  if (status !== 401) return modelError(refusalText(completionsHost(), status, message));
  const reason = messageOf({ message }) || "Pirro không nhận khoá của máy này nữa.";
  return modelError(`${reason} Mở Cài đặt rồi bấm "Cấp lại khoá" để máy này dùng tiếp.`);
}
