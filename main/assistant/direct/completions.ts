import type { ModelAlias } from "../../../bridge/records/chat.ts";
import { fixedAddresses } from "../../common/fixed-addresses.ts";
import { httpOpen } from "../../common/http.ts";
import { eventBlocks } from "../event-stream.ts";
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

/** Reads a reply as it streams and gives each piece of its text at once to `say`. */
export async function readCompletionStream(
  body: ReadableStream<Uint8Array>,
  alias: ModelAlias,
  say: (text: string) => void,
): Promise<CompletionRound> {
  let chuVong = "";
  let suyLuanVong = "";
  const dangGom = new Map<number, PendingToolCall>();
  for await (const block of eventBlocks(body)) {
    for (const { content, reasoning_content, tool_calls } of deltasIn(block)) {
      if (typeof content === "string" && content) {
        chuVong += content;
        say(content);
      }
      if (alias === "pirro-pro" && typeof reasoning_content === "string") {
        suyLuanVong += reasoning_content;
      }
      if (Array.isArray(tool_calls)) {
        for (const piece of tool_calls) mergeToolCallDelta(dangGom, piece);
      }
    }
  }
  return { chuVong, suyLuanVong, dangGom };
}

/** The deltas of a block; payloads that do not parse are passed over. */
function deltasIn(block: string): Delta[] {
  return block
    .split("\n")
    .filter(line => line.startsWith("data:"))
    .flatMap(line => {
      try {
        return JSON.parse(line.slice("data:".length))?.choices?.[0]?.delta ?? [];
      } catch {
        return [];
      }
    });
}

/** A refused request as the failure that the user reads. */
export function completionError(status: number, body: string): DirectFailure {
  const reason = messageIn(body) || body || `${completionsHost()} trả ${status}.`;
  const advice = status === 401 ? ' Mở Cài đặt rồi bấm "Cấp lại khoá" để máy này dùng tiếp.' : "";
  return { ok: false, code: "model_error", message_vi: reason + advice };
}

function messageIn(body: string): string {
  try {
    const { message } = JSON.parse(body);
    return typeof message === "string" ? message : "";
  } catch {
    return "";
  }
}
