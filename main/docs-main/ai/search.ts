/** Searching the web and its pictures through the maker's services. No search fails: its result says what went wrong. */
import type { FoundImage, ImageSearchResult, WebSearchResult } from "../../../bridge/records/ai.ts";
import { failureText, httpRequest } from "../../common/http.ts";
import { recordOf, recordsOf, stringOf } from "../../common/loose-values.ts";
import { aiGatewayBaseUrl } from "./providers.ts";

/**
 * Asked again before each request. A null or empty token ends the search before anything is sent.
 */
type TokenGetter = () => string | null | Promise<string | null>;

const GATEWAY_TIMEOUT_MS = 15_000;
/** Agencies whose pictures carry a watermark and may not be used. */
const BLOCKED_IMAGE_SOURCES = ["gettyimages", "istockphoto", "shutterstock", "corbis"];
/**
 * Spread into the result of either search when the caller passes `enabled` as false; no token is
 * asked for then.
 */
const disabled = { method: "disabled", error: "công cụ đám mây đang tắt trong Cài đặt" } as const;

/**
 * Until a getter is set there is no token, and a search ends with the sign-in error.
 */
let defaultToken: TokenGetter = () => null;
let searchToken: TokenGetter | undefined;
let searchBaseUrl = "";

/** The token for the gateway. */
export function setDefaultTokenGetter(getter: TokenGetter): void {
  defaultToken = getter;
}

/** The token for the web search, where that is another one. */
export function setSearchTokenGetter(getter: TokenGetter): void {
  searchToken = getter;
}

/** Who searches the web, where that is not the gateway. */
export function setSearchBaseUrl(url: string): void {
  // Paths are appended with their own leading slash, so trailing ones go. A blank address leads
  // back to the gateway.
  searchBaseUrl = url.trim().replace(/\/+$/, "");
}

export async function webSearch(
  query: string,
  maximum = 6,
  enabled = true,
): Promise<WebSearchResult> {
  if (!enabled) return { results: [], ...disabled };
  try {
    const body = { query, max_results: maximum };
    // An unset `searchToken` is undefined and so falls to the default parameter, `defaultToken`;
    // an empty base address falls to the gateway. The two can therefore be set independently.
    const reply = await gatewayPost("/v1/search/web", body, searchToken, searchBaseUrl);
    // The limit is applied again here, because a server may send more than it was asked for.
    const results = recordsOf(reply.results)
      .slice(0, maximum)
      .map(({ title, url, snippet }) => ({
        title: asText(title),
        url: asText(url),
        snippet: asText(snippet),
      }));
    // An empty answer leaves the field out of the result.
    const answer = stringOf(reply.answer);
    return { results, ...(answer && { answer }), method: "gateway" };
  } catch (error) {
    return { results: [], ...failed(error) };
  }
}

export async function imageSearch(
  query: string,
  maximum = 8,
  enabled = true,
): Promise<ImageSearchResult> {
  if (!enabled) return { images: [], ...disabled };
  try {
    // Passes neither getter nor address: pictures come from the gateway with the default token,
    // even where the web search has its own.
    const reply = await gatewayPost("/v1/search/image", { query, max_results: maximum });
    // The first field that is an array wins, even an empty one: `images` counts only when
    // `results` is no array.
    const found = recordsOf([reply.results, reply.images].find(Array.isArray)).map(foundImage);
    // Filtering comes before the cut, so a dropped picture takes no place. With a maximum of 1 and
    // a blocked picture in front, the second one is still found.
    return { images: found.filter(isUsable).slice(0, maximum), method: "gateway" };
  } catch (error) {
    return { images: [], ...failed(error) };
  }
}

function foundImage(image: Record<string, unknown>): FoundImage {
  const { width, height } = image;
  // `||` rather than `??`, so that an empty string also falls through to the other spelling of the
  // field.
  const sourceUrl = asText(image.source || image.sourceUrl);
  // Without a `source_name` the host of the source page stands in. `URL.parse` gives null for an
  // address it cannot read, and the name is then empty.
  return {
    title: asText(image.title),
    imageUrl: asText(image.url || image.imageUrl),
    sourceUrl,
    source: asText(image.source_name || URL.parse(sourceUrl)?.hostname),
    ...(typeof width === "number" && { width }),
    ...(typeof height === "number" && { height }),
  };
}

function isUsable({ imageUrl }: FoundImage): boolean {
  const address = imageUrl.toLowerCase();
  return address !== "" && !BLOCKED_IMAGE_SOURCES.some(source => address.includes(source));
}

/**
 * Throws on a missing token, a failing status or a reply that is no JSON. Both searches call it
 * inside their `try`, which turns this into an error result.
 */
async function gatewayPost(path: string, json: unknown, getToken = defaultToken, baseUrl = "") {
  const token = await getToken();
  if (!token) throw new Error("chưa đăng nhập tài khoản Telvo");
  const reply = await httpRequest((baseUrl || aiGatewayBaseUrl()) + path, {
    headers: { Authorization: `Bearer ${token}` },
    json,
    timeoutMs: GATEWAY_TIMEOUT_MS,
  });
  if (!reply.ok) throw new Error(`http ${reply.status}`);
  return recordOf(JSON.parse(reply.text));
}

/**
 * Null and undefined become "", and a number its digits: a title of 1 becomes "1".
 */
const asText = (value: unknown) => String(value ?? "");
const failed = (error: unknown) =>
  ({ method: "error", error: `search: ${failureText(error)}` }) as const;
