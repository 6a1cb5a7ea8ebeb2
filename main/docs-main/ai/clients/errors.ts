import { isRecord, recordOf, stringOf, tryParseJson } from "../../../common/loose-values.ts";

export class AiTimeoutError extends Error {
  override readonly name = "AiTimeoutError";
  constructor(milliseconds: number) {
    const seconds = Math.round(milliseconds / 1000);
    super(`AI request timed out: no data received from the network for ${seconds}s`);
  }
}

/** Its message is the provider's own notice. */
export class AiCreditsError extends Error {
  override readonly name = "AiCreditsError";
}

/** A stream that has neither said why it ends nor that it does: what came so far is no whole answer. */
export class AiBrokenStreamError extends Error {
  override readonly name = "AiBrokenStreamError";
  constructor() {
    super("The answer broke off before its end (network error)");
  }
}

const NETWORK_ERROR_PATTERN =
  /fetch failed|socket hang up|network error|ECONNRESET|ECONNREFUSED|ECONNABORTED|ETIMEDOUT|ENOTFOUND|EAI_AGAIN|ENETUNREACH|ENETDOWN|EHOSTUNREACH|EHOSTDOWN|EPIPE|UND_ERR_CONNECT_TIMEOUT|UND_ERR_SOCKET|ERR_NETWORK|ERR_INTERNET_DISCONNECTED|ERR_NAME_NOT_RESOLVED|ERR_CONNECTION_[A-Z_]+|ERR_PROXY_CONNECTION_FAILED|ERR_TIMED_OUT|ERR_ADDRESS_UNREACHABLE/i;
const MAX_CAUSES = 5;

/** Whether a failure, or one of its causes, is one of reaching the network. */
export function isNetworkError(failure: unknown): boolean {
  let link = failure;
  for (let depth = 0; link && depth < MAX_CAUSES; depth++) {
    const { code, message, cause } = recordOf(link);
    if ([link, code, message].some(text => NETWORK_ERROR_PATTERN.test(stringOf(text)))) return true;
    link = cause;
  }
  return false;
}

/** Fails when a successful reply is really a notice that the credits are used up. */
export function throwIfCreditsError(body: string): void {
  const notice = findQuotaMessage(tryParseJson(body));
  if (notice) throw new AiCreditsError(notice);
}

/** Where the model itself speaks; it may well speak of credits. */
const modelsOwnFields = new Set(["choices", "content", "candidates"]);

function findQuotaMessage(value: unknown): string | undefined {
  if (typeof value === "string") {
    const has = (word: string) => value.toLowerCase().includes(word);
    const tells =
      (has("quota") && has("exceeded")) ||
      (has("credit") && (has("exhausted") || has("insufficient")));
    return tells ? value : undefined;
  }
  if (typeof value !== "object" || value === null) return undefined;
  return Object.entries(value)
    .filter(([field]) => !modelsOwnFields.has(field))
    .map(([, inner]) => findQuotaMessage(inner))
    .find(Boolean);
}

/** A reply's body as a message can carry it. */
export function describeErrorBody(body: string): string {
  return /^\s*<(!doctype|html|head|body)/i.test(body)
    ? "the service returned a web page instead of an API response (likely a temporary network or gateway block) — check your connection and retry"
    : body.slice(0, 500);
}

/** The text of a reply's `error` field. */
export function errorTextOf(error: unknown, fallback: string): string {
  if (!isRecord(error)) return stringOf(error) || fallback;
  return stringOf(error.message) || JSON.stringify(error);
}
