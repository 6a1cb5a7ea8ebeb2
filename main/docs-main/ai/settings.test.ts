/*
 * Exercises the AI settings, the endpoints and the searches, mostly through the channels a page
 * would use. Each test gets a new page and an emptied settings record; some then write the file
 * directly, to begin from a form that saving would not produce. What comes back is compared with
 * the page's view, with the raw file, or with the requests that a scripted server received. The
 * searches also depend on the account, which has to be lent and signed in before its token exists.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { providerCatalog } from "../../../bridge/ai-catalog.ts";
import { mainBridge } from "../../../bridge/main.ts";
import type { AiSettings } from "../../../bridge/records/ai.ts";
import { scriptedServer } from "../../assistant/testing.ts";
import { shell } from "../../common/shell/state.ts";
import { readAccountApiKey, writeProviderKey } from "../../shell/account/ai-settings.ts";
import { lendAccount } from "../../shell/account/index.ts";
import { signInToDemo } from "../../shell/account/sign-in.ts";
import { getProvider } from "./providers.ts";
import { aiPage } from "./testing.ts";

let page: ReturnType<typeof aiPage>;
let file: string;
/**
 * Gives the page's view, with defaults filled in and keys opened, not the bare contents of the
 * file.
 */
const read = () => page.ask<AiSettings>("get-settings");
/**
 * Goes past `writeAiSettings`, so nothing is sealed or converted on the way. The folder may not
 * exist yet, hence the `mkdirSync`.
 */
function store(record: object): void {
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, JSON.stringify(record));
}
beforeEach(async () => {
  page = aiPage();
  file = join(page.platform.app.folder("userData"), "ai-settings.json");
  // Saving an empty record also clears the keys held in memory for want of secure storage. That
  // map belongs to the module and would otherwise carry keys from one test into the next.
  await page.ask("set-settings", {});
});
// The gateway's address is read from the environment at each use, so a stub left behind would
// redirect later tests.
afterEach(() => vi.unstubAllEnvs());

const chosen = (provider: string, entry: object) => ({
  provider,
  providers: { [provider]: entry },
});

// biome-ignore format: a table
test.each<[string, object, object]>([
  ["nothing", {}, { provider: "dunmo", cloudToolsEnabled: true, providers: { openai: { apiKey: "", model: "gpt-5.6-terra" }, custom: { baseUrl: "" } } }],
  ["the flat form", { apiKey: " k ", model: "m" }, { provider: "dunmo", providers: { custom: { apiKey: "k", model: "m", baseUrl: "https://api.openai.com/v1" } } }],
  ["a retired model", chosen("deepseek", { apiKey: "k", model: "deepseek-reasoner" }), chosen("deepseek", { model: "deepseek-v4-flash" })],
  ["an entry without a model", chosen("openai", { apiKey: "k" }), { provider: "dunmo" }],
  ["a custom provider without an address", chosen("custom", { apiKey: "k", model: "m", baseUrl: " " }), { provider: "dunmo" }],
  ["an unknown provider", chosen("other", { apiKey: "k", model: "m" }), { provider: "dunmo", providers: { other: { model: "m" } } }],
])("the settings for %s", async (_name, record, settings) => {
  store(record);
  // `toMatchObject` compares only the fields a row names. In the flat row " k " must come back as
  // "k", under `custom`, with the OpenAI address filled in.
  expect(await read()).toMatchObject(settings);
});

// With secure storage the file holds the key sealed; without it the key stays in memory and is
// merged in on reading. The page must see the same settings either way.
test.each([true, false])("no key reaches the disk readable (secure storage: %s)", async secure => {
  page.platform.secrets.isAvailable = secure;
  const settings = await read();
  // Every key contains "secret", so one search of the file's text covers all providers.
  for (const { id } of providerCatalog) settings.providers[id].apiKey = `kv-0123abcd_secret-${id}`;
  await page.ask("set-settings", settings);
  expect(readFileSync(file, "utf8")).not.toContain("secret");
  expect(await read()).toEqual(settings);
  // The account takes its key from the korvo entry.
  expect(readAccountApiKey()).toBe("kv-0123abcd_secret-korvo");
});

// A flat file has its key at the top level. Saving another provider's key must move the old one to
// `custom` and seal it on the way. This needs secure storage: without it, a key that already
// stands readable in the file is left so.
test("the key of a flat file is sealed, not lost, when the account's key arrives", async () => {
  store({ apiKey: "old-secret", model: "m" });
  writeProviderKey("kv-new");
  expect(readFileSync(file, "utf8")).not.toContain("old-secret");
  expect((await read()).providers.custom.apiKey).toBe("old-secret");
});

// The third column is undefined, not false, because the field is left out. It covers a match after
// a slash, the case of letters, kimi's fixed option, and dunmo, whose resolver ignores the model.
test.each([
  ["openrouter", "openai/gpt-5.6-sol", true],
  ["openrouter", "GPT-5", undefined],
  ["kimi", "any", true],
  ["dunmo", "gpt-5", undefined],
])("%s with %s leaves the temperature out: %s", (id, model, omits) => {
  expect(getProvider(id).resolveEndpoint({ apiKey: "", model }).omitTemperature).toBe(omits);
});

test("the web is searched with the account's key, pictures with its token", async () => {
  // The first picture is blocked by its address, despite the capital letter. The second has an
  // empty `url` and must fall back to `imageUrl`; its `source_name` is missing, so the host "s.vn"
  // is expected.
  const pictures = [
    { url: "http://x/Shutterstock/1" },
    { url: "", imageUrl: "http://y/2", source: "http://s.vn/p" },
  ];
  const server = await scriptedServer(({ name }) =>
    name.endsWith("web") ? { results: [{ title: 1 }, {}], answer: "a" } : { images: pictures },
  );
  vi.stubEnv("TAVRI_ACCOUNT_URL", `${server.url}/account`);
  // The spaces and the doubled slash must be trimmed away, or the path recorded at the end would
  // not match.
  vi.stubEnv("DUNMO_GATEWAY_URL", ` ${server.url}/gateway// `);
  lendAccount();
  const web = () => page.ask("web-search", "q", 1);
  expect(await web()).toMatchObject({ error: "search: chưa đăng nhập tài khoản Telvo" });
  const { user } = await signInToDemo();
  // Signing in is not enough for the web search, which wants the account's key; that is written
  // next.
  expect(await web()).toMatchObject({ error: expect.stringContaining("Thiếu khoá tìm kiếm") });

  writeProviderKey("kv-0123abcd_key");
  // The server sends two results for a maximum of 1, so one remains. Its numeric title becomes
  // text and its missing fields become "".
  const results = [{ title: "1", url: "", snippet: "" }];
  expect(await web()).toEqual({ results, answer: "a", method: "gateway" });
  expect(await page.ask("image-search", "q", 1)).toMatchObject({
    images: [{ imageUrl: "http://y/2", sourceUrl: "http://s.vn/p", source: "s.vn" }],
  });
  // Saving replaces the whole record, so the current settings are read and spread in; otherwise
  // the key would be lost along with the change.
  await page.ask("set-settings", { ...(await read()), cloudToolsEnabled: false });
  expect(await web()).toMatchObject({ method: "disabled" });
  expect(await page.ask("fetch-image", `${server.url}/a.png`)).toBeNull();
  // The exact list also shows what was not sent: the two failed searches, the disabled one and the
  // picture at the server's own address left no request. The two that remain carry different
  // tokens.
  expect(server.requests.map(({ name, headers }) => `${name} ${headers.authorization}`)).toEqual([
    "POST /account/v1/search/web Bearer kv-0123abcd_key",
    `POST /gateway/v1/search/image Bearer demo:${user}`,
  ]);
  server.close();
});

test("a page that needs the sign-in leads the main window to its settings", async () => {
  const window = page.platform.windows.create({ title: "", bridge: mainBridge });
  // The shell's state is shared, and the login is expected to find the main window there. The
  // message must arrive at that window's page, not at the one that asked.
  shell.mainWindow = window;
  lendAccount();
  expect(await page.ask("account-login")).toBe(true);
  expect(window.page.sent).toMatchObject([{ channel: "route:settings" }]);
});
