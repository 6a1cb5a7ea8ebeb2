export interface HttpRequest {
  readonly method?: string;
  readonly headers?: Readonly<Record<string, string>>;
  /** Sent as JSON. */
  readonly json?: unknown;
  readonly timeoutMs?: number;
  readonly signal?: AbortSignal;
  /** "manual" gives a redirect as the reply instead of following it. */
  readonly redirect?: "follow" | "manual";
}

export interface HttpReply {
  readonly ok: boolean;
  readonly status: number;
  readonly text: string;
  /** Undefined when the body is not JSON. */
  readonly json: unknown;
}

/** Asks a server and reads the whole reply. Rejects only when there is no reply. */
export async function httpRequest(address: string, request: HttpRequest = {}): Promise<HttpReply> {
  const response = await httpOpen(address, request);
  const text = await response.text();
  let json: unknown;
  try {
    json = JSON.parse(text);
  } catch {
    json = undefined;
  }
  return { ok: response.ok, status: response.status, text, json };
}

/**
 * Like `httpRequest`, for a reply that is read as it streams. The time limit covers the whole stream. Hold the reply
 * itself until the reading has begun: when it is collected as garbage before, its body ends as if it were empty.
 */
export async function httpOpen(address: string, request: HttpRequest = {}): Promise<Response> {
  const { method = request.json === undefined ? "GET" : "POST", headers, json } = request;
  const limits = [
    ...(request.signal ? [request.signal] : []),
    ...(request.timeoutMs === undefined ? [] : [AbortSignal.timeout(request.timeoutMs)]),
  ];
  return fetch(address, {
    method,
    headers: { ...(json === undefined ? {} : { "Content-Type": "application/json" }), ...headers },
    ...(json === undefined ? {} : { body: JSON.stringify(json) }),
    ...(request.redirect ? { redirect: request.redirect } : {}),
    ...(limits.length ? { signal: AbortSignal.any(limits) } : {}),
  });
}

/** What went wrong, in words a message can carry: the built-in client hides the reason in `cause`. */
export function failureText(error: unknown): string {
  const cause = error instanceof Error && error.cause instanceof Error ? error.cause : error;
  if (!(cause instanceof Error)) return String(cause);
  return cause.message || (cause as NodeJS.ErrnoException).code || cause.name;
}
