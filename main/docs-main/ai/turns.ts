/** A page's questions to its model. */
import type {
  AiChatRequest,
  AiOnceResult,
  AiProviderConfig,
  AiSettings,
  AiStreamPiece,
  AiStreamRequest,
} from "../../../bridge/records/ai.ts";
import { errorMessage } from "../../common/loose-values.ts";
import { withAccountToken } from "./account.ts";
import {
  AiCreditsError,
  type AiStreamCallbacks,
  AiTimeoutError,
  aiChatOnce,
  aiStreamChat,
  isNetworkError,
} from "./clients/index.ts";
import { aiText } from "./messages.ts";

const defaultMaxTokens = 131_072;
const PING_EVERY_MS = 5000;

/**
 * Holds the running turns by request id. A new turn with the same id replaces the entry but does
 * not abort the older turn.
 */
const aiStreamControllers = new Map<string, AbortController>();

type Send = (piece: AiStreamPiece) => void;

/** Streams one turn. Never fails: its last piece, "done" or "error", tells how it ended. */
export async function streamTurn(request: AiStreamRequest, send: Send): Promise<void> {
  const { requestId, settings, system, messages, tools = [] } = request;
  const controller = new AbortController();
  // Registered before the first await, so a cancel that comes while the account token is being
  // fetched still finds the turn.
  aiStreamControllers.set(requestId, controller);
  try {
    const config = await usableConfig(settings);
    if (typeof config === "string") return send({ type: "error", error: config });
    // Kept until the stream has ended, so that a stop reason reported on the way can be added to
    // the last piece.
    const done: AiStreamPiece = { type: "done" };
    const turn = { system, messages, tools, maxTokens: request.maxTokens ?? defaultMaxTokens };
    await aiStreamChat(settings.provider, config, turn, {
      ...forwarding(send),
      signal: controller.signal,
      onStopReason: reason => {
        done.stopReason = reason;
      },
    });
    send(done);
  } catch (error) {
    // Once the turn is cancelled, whatever was thrown counts as its normal end and not as an
    // error.
    send(controller.signal.aborted ? { type: "done" } : failure(error));
  } finally {
    // A later turn may have taken the id over.
    if (aiStreamControllers.get(requestId) === controller) aiStreamControllers.delete(requestId);
  }
}

export function cancelTurn(requestId: string): void {
  // Only signals. The turn removes its own entry when it ends, and an unknown id does nothing.
  aiStreamControllers.get(requestId)?.abort();
}

/** One question without a stream. Never fails. */
export async function askOnce({ settings, system, user }: AiChatRequest): Promise<AiOnceResult> {
  try {
    const config = await usableConfig(settings);
    if (typeof config === "string") return { ok: false, error: config };
    return await aiChatOnce(settings.provider, config, system, user);
  } catch (error) {
    // String keeps the error's class name, as in "TypeError: fetch failed".
    return { ok: false, error: String(error) };
  }
}

/** The chosen provider's settings, or what they lack. */
async function usableConfig({
  provider,
  providers,
}: AiSettings): Promise<AiProviderConfig | string> {
  // The token is filled in before the key is checked, since the gateway's entry may have no key of
  // its own. A provider without an entry is reported as lacking a key.
  const config = providers[provider] && (await withAccountToken(provider, providers[provider]));
  if (!config?.apiKey) {
    return provider === "dunmo" ? aiText("errNotLoggedIn") : aiText("errNoApiKey", { provider });
  }
  return config.model ? config : aiText("errNoModel");
}

function forwarding(send: Send): Omit<AiStreamCallbacks, "signal"> {
  // Lets the first activity ping at once. After that, activity at 0, 3000 and 5200 ms gives pings
  // at 0 and 5200 only.
  let lastPing = Number.NEGATIVE_INFINITY;
  return {
    onDelta: text => send({ type: "delta", text }),
    onReasoningDelta: text => send({ type: "reasoning", text }),
    onToolCall: toolCall => send({ type: "tool-call", toolCall }),
    onToolInput: name => send({ type: "tool-input", name }),
    onToolInputDelta: (name, text) => send({ type: "tool-input-delta", name, text }),
    onActivity() {
      if (performance.now() - lastPing < PING_EVERY_MS) return;
      lastPing = performance.now();
      send({ type: "ping" });
    },
  };
}

function failure(error: unknown): AiStreamPiece {
  const piece = { type: "error", error: errorMessage(error) } as const;
  if (error instanceof AiTimeoutError) return { ...piece, errorCode: "timeout" };
  if (error instanceof AiCreditsError) return { ...piece, errorCode: "credits" };
  // An error of no known kind goes out with its message and no code.
  return isNetworkError(error) ? { ...piece, errorCode: "network" } : piece;
}
