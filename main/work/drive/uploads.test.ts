/*
 * Drives the upload channel as a page would, against test services that each test starts anew with
 * a signed-in user. The tests change something in the middle of a site call, such as the user, the
 * network or the window, and then compare the answers with what lies on Drive and which dialogs
 * were shown.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { mainBridge } from "../../../bridge/main.ts";
import type { DriveListing, DriveResult } from "../../../bridge/records/work.ts";
import type { MemoryPage } from "../../../platform/memory/index.ts";
import { createMainWindow } from "../../shell/main-window.ts";
import { registerDriveIpc } from "./channels.ts";
import { createDriveBridge, tellOfLeftUploads } from "./index.ts";
import { startServices } from "./testing.ts";

let services: Awaited<ReturnType<typeof startServices>>;
let page: MemoryPage;

beforeEach(async () => {
  services = await startServices();
  await services.signIn();
  registerDriveIpc();
  ({ page } = services.platform.windows.create({ title: "Tavri", bridge: mainBridge }));
});
afterEach(() => services.close());

/**
 * Asks for all files at once, without waiting for one to finish, so that the later ones stand in
 * the queue behind the first. Each file holds its own name as content, and the answers keep the
 * order of the names.
 */
function upload(...names: string[]): Promise<DriveResult[]> {
  const home = services.platform.app.folder("home");
  mkdirSync(home, { recursive: true });
  const sending = names.map(ten => {
    const duongDan = join(home, ten);
    writeFileSync(duongDan, ten);
    const file = { chaId: null, ten, duongDan };
    return services.platform.channels.ask(page, "drive:tai-len", file) as Promise<DriveResult>;
  });
  return Promise.all(sending);
}

/**
 * The user stays signed in afterwards, and later steps count on it: the reminder further down is
 * meant for whoever was asked about last.
 */
async function filesOf(user: string): Promise<string[]> {
  await services.signIn(user);
  const query = { tab: "kho", thuMucId: null, tim: "" };
  const { hang } = (await services.platform.channels.ask(
    page,
    "drive:duyet",
    query,
  )) as DriveListing;
  return hang.map(({ ten }) => ten).sort();
}

const left = { ok: false, loi: { viSao: "da-roi-di" } };

test("what one user has begun to upload goes into nobody else's Drive, and she is told when she is back", async () => {
  // The piece is accepted, and the next user signs in before the others go.
  services.duringCall("upload_file", () => services.signIn("minh.tran"));
  // The first file is past its check when the user changes, so it still counts as sent. The other
  // two check at their turn, find another account and give up.
  expect(await upload("một.md", "hai.md", "ba.md")).toMatchObject([{ ok: true }, left, left]);
  const { shown, presses } = services.platform.dialogs;
  await tellOfLeftUploads();
  expect([await filesOf("minh.tran"), shown]).toEqual([[], []]);
  expect(await filesOf("lan.nguyen")).toEqual(["một.md"]);
  // One press is enough for two rounds: the first message makes the record forget both names, so
  // the second round has nothing to show.
  presses.push(0);
  for (let n = 0; n < 2; n++) await tellOfLeftUploads();
  expect(shown).toMatchObject([{ detail: expect.stringMatching(/:\n• hai\.md\n• ba\.md$/) }]);
});

test("a refused upload is not repeated as whoever is signed in by then", async () => {
  // Here the file being sent is itself the one that loses its user, so its failure has to come
  // back as left.
  services.duringCall("browse.home", () => services.signIn("minh.tran"));
  expect(await upload("một.md")).toMatchObject([left]);
  expect(await filesOf("minh.tran")).toEqual([]);
});

test("no two files of a folder are called alike, also when its user has to sign in again meanwhile", async () => {
  services.duringCall("browse.list", async () => {
    await services.cutNetwork();
    await services.mendNetwork();
  });
  expect(await upload("đề.md")).toMatchObject([{ ok: true }]);
  const document = { ten: "đề.md", bytes: Buffer.from("mới"), chaId: null };
  // Bytes saved directly compete for the same name as the queued uploads.
  await Promise.all([
    upload("đề.md", "ĐỀ.md", "đề.md".normalize("NFD"), "đề"),
    createDriveBridge().luuBytes(document),
  ]);
  // Names that differ only in case or Unicode form count as alike, so both are levelled before
  // comparing. Five contenders for "đề.md" give the plain name and -2 to -5, while "đề" has no
  // extension and stays free. Who gets which number is left open.
  const names = (await filesOf("lan.nguyen")).map(name => name.normalize().toLowerCase());
  const free = ["đề", "đề.md", "đề-2.md", "đề-3.md", "đề-4.md", "đề-5.md"];
  expect(names.sort()).toEqual(free.sort());
});

test("closing asks about files that are on their way, and the next start tells which were left", async () => {
  const { dialogs, windows } = services.platform;
  createMainWindow();
  // The page made before each test has a window too, so the main one is the last.
  const window = windows.all().at(-1);
  const arriving = Promise.withResolvers<void>();
  services.duringCall("upload_file", () => arriving.promise);
  const sent = upload("một.md", "hai.md");
  // Closing any earlier could find the first file not yet being sent.
  await expect.poll(() => services.site.calls).toContain("drive.api.files.upload_file");

  // The first press goes on uploading and keeps the window; the second leaves, which drops all but
  // the file being sent.
  dialogs.presses.push(0, 1);
  window?.close();
  await expect.poll(() => dialogs.shown.length).toBe(1);
  expect(window?.isDestroyed()).toBe(false);
  window?.close();
  await expect.poll(() => window?.isDestroyed()).toBe(true);

  // The held call ends only after the window is gone, so the first file still arrives.
  arriving.resolve();
  expect(await sent).toMatchObject([{ ok: true }, left]);
  dialogs.presses.push(0);
  // The restarted application knows of the second file only through the record kept on disk.
  await (await services.restarted()).tellOfLeftUploads();
  expect(dialogs.shown.at(-1)).toMatchObject({ detail: expect.stringMatching(/:\n• hai\.md$/) });
});
