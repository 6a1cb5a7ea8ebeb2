import { recordOf, stringOf, tryParseJson } from "../../common/loose-values.ts";
import { type SiteReply, type SiteRequest, siteRequest } from "../site-request.ts";
import { firstText } from "../site-ticket.ts";
import type { NotesConnection } from "./connection.ts";

/** Calls a method of a site; `name` may have a query behind it. */
export function frappeRequest(
  { siteUrl, siteName }: Pick<NotesConnection, "siteUrl" | "siteName">,
  name: string,
  request: Partial<Pick<SiteRequest, "method" | "headers" | "json" | "form">>,
): Promise<SiteReply> {
  return siteRequest({
    method: "POST",
    ...request,
    base: siteUrl,
    path: `/api/method/${name}`,
    headers: { ...request.headers, Host: siteName },
  });
}

/** What the site has to say about a refusal, wherever in its reply it has put it. */
export function frappeErrorMessage({ json }: SiteReply): string | undefined {
  const { message, _server_messages, exception } = recordOf(json);
  const own = stringOf(message);
  const messages = tryParseJson(stringOf(_server_messages));
  const first = Array.isArray(messages) ? stringOf(messages[0]) : "";
  const inner = tryParseJson(first);
  const told =
    own.trim() && own !== "Guest"
      ? own
      : firstText(inner === undefined ? first : recordOf(inner).message, exception);
  // The site marks names up for its own pages.
  return told?.replace(/<\/?[a-z][^<>]*>/gi, "");
}
