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

/** By the code or the name of an error of the network. */
const networkReasons: readonly (readonly [RegExp, string])[] = [
  [
    /^(ENOTFOUND|EAI_|ENETUNREACH|ENETDOWN|EHOSTUNREACH|EHOSTDOWN|EADDRNOTAVAIL)/,
    "máy này không có mạng, hoặc máy chủ đã đổi địa chỉ",
  ],
  [/^(ETIMEDOUT|UND_ERR_\w+_TIMEOUT|TimeoutError)$/, "máy chủ không trả lời kịp"],
  [/^ECONNREFUSED$/, "máy chủ đang không hoạt động"],
  [
    /^(ECONNRESET|ECONNABORTED|EPIPE|UND_ERR_(SOCKET|CLOSED|DESTROYED)|HPE_\w+)$/,
    "kết nối bị ngắt giữa chừng",
  ],
  [
    /CERT|SIGNATURE|^ERR_(TLS|SSL)_|^EPROTO$/,
    "không kiểm tra được chứng chỉ của máy chủ; hãy xem ngày giờ của máy này có đúng không",
  ],
];

/** What went wrong, in words that the user understands. The built-in client hides the reason in `cause`. */
export function failureText(error: unknown): string {
  const cause = error instanceof Error && error.cause instanceof Error ? error.cause : error;
  if (!(cause instanceof Error)) return String(cause);
  const { code, name, message } = cause as NodeJS.ErrnoException;
  const known = networkReasons.find(([kind]) => kind.test(typeof code === "string" ? code : name));
  if (!known) return message || code || name;
  console.error("[http]", error);
  return known[1];
}
