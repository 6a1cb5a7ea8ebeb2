/** Asking a model, whoever provides it. */
import type { AiOnceResult, AiProviderConfig } from "../../../../bridge/records/ai.ts";
import { errorMessage } from "../../../common/loose-values.ts";
import { getProvider, type ProviderEndpoint } from "../providers.ts";
import { anthropic } from "./anthropic.ts";
import type { AiStreamCallbacks, AiTurn, Protocol } from "./contract.ts";
import { gemini } from "./gemini.ts";
import { createAiRequestGuard } from "./guard.ts";
import { openAiCompatible } from "./openai.ts";

export type { AiStreamCallbacks } from "./contract.ts";
export { AiCreditsError, AiTimeoutError, isNetworkError } from "./errors.ts";
export { setRescueFetch } from "./transport.ts";

const AI_FIRST_BYTE_TIMEOUT_MS = 60_000;
const AI_IDLE_TIMEOUT_MS = 180_000;
const AI_ONESHOT_TIMEOUT_MS = 180_000;

const protocols: Record<ProviderEndpoint["protocol"], Protocol> = {
  "openai-compatible": openAiCompatible,
  anthropic,
  gemini,
};

/** One streamed turn. Resolves when the reply has ended and every callback has been called. */
export async function aiStreamChat(
  provider: string,
  config: AiProviderConfig,
  turn: AiTurn,
  callbacks: AiStreamCallbacks,
): Promise<void> {
  const endpoint = getProvider(provider).resolveEndpoint(config);
  const { signal } = callbacks;
  const guard = createAiRequestGuard(signal, AI_FIRST_BYTE_TIMEOUT_MS, AI_IDLE_TIMEOUT_MS);
  await guard.guard(() =>
    protocols[endpoint.protocol].stream({ config, endpoint, guard }, turn, callbacks),
  );
}

/** One question and its answer. A refusal is a result; no reply, or one that cannot be read, is a failure. */
export async function aiChatOnce(
  provider: string,
  config: AiProviderConfig,
  system: string,
  question: string,
  signal?: AbortSignal,
): Promise<AiOnceResult> {
  let endpoint: ProviderEndpoint;
  try {
    endpoint = getProvider(provider).resolveEndpoint(config);
  } catch (error) {
    return { ok: false, error: errorMessage(error) };
  }
  const guard = createAiRequestGuard(signal, AI_ONESHOT_TIMEOUT_MS, AI_ONESHOT_TIMEOUT_MS);
  return guard.guard(() =>
    protocols[endpoint.protocol].once({ config, endpoint, guard }, system, question),
  );
}
