/*
 * Runs the updater through its channels on an in-memory platform, with a local account server and
 * a replaced fetch. The offer helper writes ban.json into the folder the server was started with,
 * ask sends a request from the main window's page, and the downloads map decides what the download
 * hosts answer. Addresses asked of those hosts are kept in requested, so tests can count downloads
 * as well as look at files and banner. The setup before each test drops the old offer, empties
 * both collections and makes a new platform.
 */
import { createHash } from "node:crypto";
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { mainBridge } from "../../../bridge/main.ts";
import { usePlatform } from "../../../platform/current.ts";
import {
  type MemoryPlatform,
  type MemoryWindow,
  memoryPlatform,
} from "../../../platform/memory/index.ts";
import { windowsProgram } from "../../../platform/windows-programs.ts";
import { type AccountServer, startAccountServer } from "../../../services/account/index.ts";
import { shell } from "../../common/shell/state.ts";
import { registerUpdateChannels } from "./index.ts";
import {
  installerLaunchCommand,
  installPendingUpdate,
  pendingInstallerReady,
} from "./installer.ts";
import { siblingInstallNewer } from "./sibling.ts";
import { compareVersions } from "./versions.ts";

const folder = mkdtempSync(join(tmpdir(), "tavri-updates-"));
const installer = new TextEncoder().encode("installer ".repeat(20_000));
const sha256 = createHash("sha256").update(installer).digest("hex");
const realFetch = fetch;
/**
 * Taken before the setup replaces it. The setup spreads this descriptor and changes only the
 * value, so the property stays configurable and can be put back after the test.
 */
const ownPlatform = Object.getOwnPropertyDescriptor(process, "platform") ?? {};

let server: AccountServer;
let platform: MemoryPlatform;
let main: MemoryWindow;
/** What the download hosts answer, by address. */
const downloads = new Map<string, () => Response>();
const requested: string[] = [];

beforeAll(async () => {
  server = await startAccountServer({ folder });
});
afterAll(() => server.close());

beforeEach(() => {
  vi.stubEnv("TAVRI_ACCOUNT_URL", server.url);
  // updatesEnabled is false while this is set, so a value from the surrounding environment would
  // switch off what is tested.
  vi.stubEnv("PORTABLE_EXECUTABLE_DIR", undefined);
  // Requests to the account server go through the real fetch and aren't recorded. The map holds
  // functions, not responses, because a response body can be read only once; an address without an
  // entry gets a 404.
  vi.stubGlobal("fetch", async (address: string, init: RequestInit) => {
    if (address.startsWith(server.url)) return realFetch(address, init);
    requested.push(address);
    return downloads.get(address)?.() ?? new Response(null, { status: 404 });
  });
  Object.defineProperty(process, "platform", { ...ownPlatform, value: "win32" });
  downloads.clear();
  requested.length = 0;
  rmSync(join(folder, "ban.json"), { force: true });
  platform = memoryPlatform({ packaged: true });
  // Goes before the registration, since ask looks for the channels on this platform.
  usePlatform(platform);
  registerUpdateChannels();
  main = platform.windows.create({ title: "", bridge: mainBridge });
  shell.mainWindow = main;
});
afterEach(() => {
  Object.defineProperty(process, "platform", ownPlatform);
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

const url = "https://download.korvo.example/Tavri.exe";
/**
 * Fields in nsis replace the valid ones, so a test names only what it spoils: { sha256: "ab" }
 * keeps the address and the size.
 */
const offer = (phienBan: string, nsis: Record<string, unknown> = {}) =>
  writeFileSync(
    join(folder, "ban.json"),
    JSON.stringify({ phienBan, nsis: { url, sha256, size: installer.length, ...nsis } }),
  );
const ask = (channel: string) => platform.channels.ask(main.page, `giao-dien:${channel}`);
const updates = () => join(platform.app.folder("userData"), "cap-nhat");
const banner = () => ask("trang-cap-nhat");

// Parts are compared as numbers from the left and the first difference decides: 1.0.10 against
// 1.0.9 gives 0, 0, 1. NaN stands for the undefined of a text that is no version; toBe holds NaN
// equal to NaN.
test.each([
  ["1.0.10", "1.0.9", 1],
  [" 1.2.3 ", "1.2.3", 0],
  ["1.9.9", "2.0.0", -1],
  ["v1.2.3", "1.2.3", Number.NaN],
  ["1.2", "1.2.3", Number.NaN],
])("version %s against %s", (a, b, sign) => {
  expect(Math.sign(compareVersions(a, b) ?? Number.NaN)).toBe(sign);
});

const refusedOffer = { trangThai: "loi", message: "Máy chủ trả bản không hợp lệ." };
// 2.10.0 beats 2.3.16 because 10 is above 3 as a number. Its digest is offered in upper case and
// must come back in lower case.
test.each([
  ["nothing configured", () => {}, { trangThai: "chua-cau-hinh" }],
  ["this version", () => offer("2.3.16"), { trangThai: "moi-nhat" }],
  [
    "a newer one",
    () => offer("2.10.0", { sha256: sha256.toUpperCase() }),
    { trangThai: "co-ban-moi", phienMoi: "2.10.0", ghiChu: "", sha256 },
  ],
  ["an installer over HTTP", () => offer("3.0.0", { url: url.replace("s:", ":") }), refusedOffer],
  ["an unknown host", () => offer("3.0.0", { url: "https://x.example/a" }), refusedOffer],
  ["half a digest", () => offer("3.0.0", { sha256: "ab" }), refusedOffer],
])("the server offers %s", async (_, prepare, expected) => {
  prepare();
  expect(await ask("cap-nhat")).toMatchObject({ phienBan: "2.3.16", ...expected });
});

test("a new installer is fetched once, checked, and waits for the user to quit", async () => {
  offer("2.4.0");
  const moved = "https://cdn.korvo.example/1";
  // The updater has to deal with the redirect itself: the replaced fetch hands it the bare 302,
  // and requested must show both addresses in this order.
  downloads.set(url, () => new Response(null, { status: 302, headers: { location: moved } }));
  downloads.set(moved, () => new Response(installer));
  expect(await ask("tai-ban")).toEqual({ trangThai: "ok" });
  expect(await banner()).toEqual({ trang: "cho-mo-lai", phienMoi: "2.4.0" });
  expect(readdirSync(updates()).sort()).toEqual(["Tavri-2.4.0.exe", "cho.json"]);
  expect(pendingInstallerReady()).toBe(true);
  const progress = main.page.sent.filter(({ channel }) => channel.endsWith("tien-do"));
  expect(progress.at(-1)?.values).toEqual([100]);

  await ask("tai-ban");
  expect(requested).toEqual([url, moved]);

  // Cut short behind our back: fetched again.
  writeFileSync(join(updates(), "Tavri-2.4.0.exe"), "half");
  expect(pendingInstallerReady()).toBe(false);
  await ask("tai-ban");
  expect(pendingInstallerReady()).toBe(true);

  // Installed meanwhile: nothing of it stays.
  offer("2.3.16");
  // The record now names the running version, while the file of 2.4.0 still lies beside it; both
  // have to go.
  writeFileSync(
    join(updates(), "cho.json"),
    JSON.stringify({ phienBan: "2.3.16", sha256, size: 1, tep: "Tavri-2.3.16.exe" }),
  );
  await ask("tai-ban");
  expect(readdirSync(updates())).toEqual([]);
  expect(await banner()).toEqual({ trang: "an" });
});

test.each([
  ["other bytes", () => new Response("other"), "Mã băm không khớp — không chạy tệp này."],
  ["an error", () => new Response("", { status: 503 }), "Tải bản mới trả 503."],
  [
    "a way to another host",
    () => new Response(null, { status: 302, headers: { location: "https://x.example/" } }),
    "Tải bản mới trả 302.",
  ],
])("a download that gives %s leaves nothing to install", async (_, reply, message) => {
  offer("2.4.0");
  downloads.set(url, reply);
  expect(await ask("tai-ban")).toEqual({ trangThai: "loi", message });
  expect(await banner()).toEqual({ trang: "loi", message });
  expect(readdirSync(updates())).toEqual([]);
  // One request only: the foreign address in the redirect isn't asked, and a failed download isn't
  // tried again.
  expect(requested).toEqual([url]);
});

test("a portable build never updates itself", async () => {
  vi.stubEnv("PORTABLE_EXECUTABLE_DIR", "D:\\");
  offer("2.4.0");
  expect(await ask("tai-ban")).toEqual({ trangThai: "ok" });
  // The reply is ok even so; the absent folder is what shows that nothing was stored.
  expect(existsSync(updates())).toBe(false);
});

// A script of a shell plays the program of Windows.
test.skipIf(process.platform === "win32")(
  "only the installer that was checked is started",
  async () => {
    const programs = mkdtempSync(join(tmpdir(), "tavri-programs-"));
    const started = join(programs, "started");
    // Set before windowsProgram is called, so that the path it gives lies in the temporary folder.
    vi.stubEnv("SystemRoot", programs);
    const powershell = windowsProgram("powershell");
    mkdirSync(dirname(powershell), { recursive: true });
    // The fifth argument is the command itself, after -NoProfile, -WindowStyle, Hidden and
    // -Command. Appending keeps a second start visible.
    writeFileSync(powershell, `#!/bin/sh\necho "$5" >> '${started}'\n`, { mode: 0o755 });
    Object.assign(platform.app, { executable: join(programs, "Tavri.exe") });
    offer("2.4.0");
    downloads.set(url, () => new Response(installer));
    await ask("tai-ban");

    expect(await installPendingUpdate()).toBe(true);
    const path = join(updates(), "Tavri-2.4.0.exe");
    expect(readFileSync(started, "utf8")).toBe(
      `Start-Process -FilePath '${path}' -ArgumentList @('/S','/updated','/D=${programs}')\n`,
    );

    rmSync(started);
    // Same length, other order: the size still fits, so only the digest can give the change away.
    writeFileSync(path, installer.toReversed());
    expect(await installPendingUpdate()).toBe(false);
    expect([existsSync(started), existsSync(path)]).toEqual([false, false]);
  },
);

// PowerShell also takes the typographic ’ for a single quote, so both kinds are doubled inside the
// quoted names.
test("no folder name gets out of its quotes in the installer's command", () => {
  const { args } = installerLaunchCommand("C:\\O’Neil\\a.exe", "C:\\It's", true, false);
  expect(args).toEqual([
    "-NoProfile",
    "-WindowStyle",
    "Hidden",
    "-Command",
    "Start-Process -FilePath 'C:\\O’’Neil\\a.exe' -Verb RunAs -ArgumentList @('/S','/updated','/D=C:\\It''s')",
  ]);
});

// The version stays newer throughout, 2.4.0 against 2.3.16; only the files around it change.
// Without Tavri.exe it doesn't count, and .tavri-dang-cai rules it out again even with the program
// in place.
test("a newer version beside this one counts when its installation is complete", () => {
  const parent = mkdtempSync(join(tmpdir(), "tavri-sibling-"));
  Object.assign(platform.app, { executable: join(parent, "Tavri", "Tavri.exe") });
  const next = join(parent, "Tavri.next");
  mkdirSync(join(next, "resources"), { recursive: true });
  writeFileSync(join(next, "resources", "ban.json"), '{"phienBan":"2.4.0"}');
  expect(siblingInstallNewer()).toBe(false);
  writeFileSync(join(next, "Tavri.exe"), "");
  expect(siblingInstallNewer()).toBe(true);
  writeFileSync(join(next, ".tavri-dang-cai"), "");
  expect(siblingInstallNewer()).toBe(false);
});
