import { platform } from "../../../platform/current.ts";
import { gatewayBaseUrl, userAgentFor } from "../../common/brand.ts";
import { type HttpReply, type HttpRequest, httpOpen, httpRequest } from "../../common/http.ts";
import { recordOf } from "../../common/loose-values.ts";
import { type AccountSession, authHeaders } from "../../common/session.ts";

function signed(session: AccountSession, request: HttpRequest): HttpRequest {
  const userAgent = userAgentFor(platform.app.version);
  return {
    ...request,
    headers: { ...authHeaders(session), "User-Agent": userAgent, ...request.headers },
  };
}

/** The longest that a user waits for one of the small replies. */
const replyLimitMs = 30_000;

/** Asks the assistant gateway in the name of an account. Rejects only when there is no reply. */
export function askGateway(
  session: AccountSession,
  path: string,
  request: HttpRequest = {},
): Promise<HttpReply> {
  const limited = { timeoutMs: replyLimitMs, ...request };
  return httpRequest(gatewayBaseUrl() + path, signed(session, limited));
}

/** What a refusal of the gateway says to the user. */
export function ownWords(reply: unknown): unknown {
  return recordOf(recordOf(reply).detail).message_vi;
}

/** Like `askGateway`, for a reply that is read as it streams. */
export function openGateway(
  session: AccountSession,
  path: string,
  request: HttpRequest,
): Promise<Response> {
  return httpOpen(gatewayBaseUrl() + path, signed(session, request));
}
