/*
 * Sends a question to the account server's search endpoint and reduces the loosely typed JSON
 * reply to trimmed texts. A missing key, a refused request and a failed connection all end in the
 * one `catch`, as an empty list with an error text.
 */
import { failureText, httpRequest } from "../../common/http.ts";
import { readAccountApiKey } from "../../shell/account/ai-settings.ts";
import { accountUrl } from "../../shell/brand.ts";
import { recordOf, SEARCH_LIMIT_MS, textOf, type WebSearchResult } from "./tool.ts";

const maxResults = 6;

/** Searches the web with the account's key. Never fails: the result says what went wrong. */
export async function webSearch(query: string): Promise<WebSearchResult> {
  try {
    const key = readAccountApiKey();
    if (!key) {
      throw new Error('Thiếu khoá tìm kiếm KORVO. Mở Cài đặt rồi bấm "Cấp lại khoá".');
    }
    const reply = await httpRequest(`${accountUrl()}/v1/search/web`, {
      headers: { Authorization: `Bearer ${key}` },
      json: { query, max_results: maxResults },
      timeoutMs: SEARCH_LIMIT_MS,
    });
    const { results, answer, message } = recordOf(reply.json);
    // The server's own message is preferred; without one, a reply of status 503 reads "HTTP 503".
    if (!reply.ok) throw new Error(textOf(message) || `HTTP ${reply.status}`);
    // Anything but a list counts as no results, and the limit holds even if the server sends more
    // than it was asked for.
    const found = (Array.isArray(results) ? results : []).slice(0, maxResults).map(recordOf);
    return {
      results: found.map(({ title, url, snippet }) => ({
        title: textOf(title),
        url: textOf(url),
        snippet: textOf(snippet),
      })),
      ...(typeof answer === "string" && answer ? { answer } : {}),
    };
  } catch (error) {
    return { results: [], error: `search: ${failureText(error)}` };
  }
}
