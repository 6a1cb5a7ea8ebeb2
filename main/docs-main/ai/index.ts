/** The model of the document pages: its settings, its turns, and the searches that go with it. */
import type { AiImage } from "../../../bridge/records/ai.ts";
import { answer } from "../../common/channels.ts";
import { fetchRemoteSafely } from "../../common/remote-fetch/index.ts";
import { accountStatus, triggerLogin } from "./account.ts";
import { imageSearch, webSearch } from "./search.ts";
import {
  defaultAiSettings,
  effectiveProvider,
  isCloudToolsEnabled,
  mergeAiSettings,
} from "./settings.ts";
import { readAiSettings, writeAiSettings } from "./settings-file.ts";
import { askOnce, cancelTurn, streamTurn } from "./turns.ts";

export { setAccountClient, setLoginTrigger } from "./account.ts";
export { setRescueFetch } from "./clients/index.ts";
export {
  setDefaultTokenGetter,
  setSearchBaseUrl,
  setSearchTokenGetter,
  webSearch,
} from "./search.ts";

/**
 * In bytes, 20 × 1,048,576 = 20,971,520. It goes to the fetch as its `maxBytes`.
 */
const MAX_IMAGE_BYTES = 20 * 1024 ** 2;

export function registerAiIpc(): void {
  answer("ai:get-settings", () => {
    // Defaults fill in what the file lacks, and the provider sent to the page is the effective
    // one. It can differ from the stored choice: an openai entry without a model comes back as
    // "dunmo".
    const settings = mergeAiSettings(readAiSettings(), defaultAiSettings());
    return { ...settings, provider: effectiveProvider(settings) };
  });
  // Saving replaces the stored record as a whole, so a page has to send back everything it wants
  // to keep.
  answer("ai:set-settings", (_, settings) => writeAiSettings({ ...settings }));
  answer("ai:account-status", (_, withDetails) => accountStatus(Boolean(withDetails)));
  answer("ai:account-login", triggerLogin);

  // Pieces go back to the page that asked, each under the `requestId` of its request, the same id
  // that "ai:stream-cancel" takes.
  answer("ai:stream", (page, request) =>
    streamTurn(request, piece =>
      page.send("ai:stream-chunk", { requestId: request.requestId, ...piece }),
    ),
  );
  answer("ai:stream-cancel", (_, requestId) => cancelTurn(requestId));
  answer("ai:chat", (_, request) => askOnce(request));

  answer("ai:web-search", (_, query, maximum) => webSearch(...searchArguments(query, maximum)));
  answer("ai:image-search", (_, query, maximum) => imageSearch(...searchArguments(query, maximum)));
  answer("ai:fetch-image", (_, url) => fetchImage(String(url)).catch(() => null));
}

/**
 * Reads the cloud switch anew for each search, so a changed setting counts at once. A `maximum`
 * that is no number becomes undefined, which lets the default of the search itself apply: 6 for
 * pages, 8 for pictures.
 */
function searchArguments(query: unknown, maximum: unknown) {
  const enabled = isCloudToolsEnabled(readAiSettings());
  return [String(query), typeof maximum === "number" ? maximum : undefined, enabled] as const;
}

async function fetchImage(url: string): Promise<AiImage | null> {
  const response = await fetchRemoteSafely(url, { maxBytes: MAX_IMAGE_BYTES });
  if (!response?.ok) return null;
  const type = response.headers.get("Content-Type") ?? "";
  // A missing Content-Type also ends as "jpeg".
  const format = ["png", "gif"].find(name => type.includes(name)) ?? "jpeg";
  const base64 = Buffer.from(await response.arrayBuffer()).toString("base64");
  return { base64, mime: `image/${format}` };
}
