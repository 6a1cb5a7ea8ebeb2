/*
 * Follows shared documents past their first save: reopening them, losing the right to write,
 * saving outside the room and being written over. Each test gets its document from sharedFile,
 * then acts through the page channels or the Drive functions while other clients act as people on
 * other computers. The services, the gateway and the platform serve the whole run, so beforeEach
 * empties the messages and signs the usual user in again. Tests that set shell.tabs or the
 * gateway's address have to put them back themselves.
 */
import { createHash } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
import { afterAll, beforeEach, expect, test, vi } from "vitest";
import { docsBridge } from "../../../bridge/docs.ts";
import { mainBridge } from "../../../bridge/main.ts";
import type { DriveResult } from "../../../bridge/records/work.ts";
import { startGateway } from "../../../services/gateway/index.ts";
import { shell } from "../../common/shell/state.ts";
import { setLanguage } from "../../common/translator.ts";
import { registerInvitationChannels } from "../../shell/invitations.ts";
import { gatewayRoom } from "../cowork/gateway.ts";
import { registerCoworkIpc } from "../cowork/index.ts";
import { connect } from "../cowork/testing.ts";
import { type CachedCopy, copyAt } from "./cached-copies.ts";
import { registerDriveIpc } from "./channels.ts";
import type { DriveClient } from "./client/index.ts";
import {
  createDriveBridge,
  earlierFiles,
  isOnDrive,
  keepOpenFiles,
  newestCopyOf,
  releaseDriveLock,
  saveBackToDrive,
} from "./index.ts";
import { giveUpCopy } from "./keep-aside.ts";
import { renewLocks } from "./open-files.ts";
import { keepSteps, othersVersion, stepsAhead } from "./steps-ahead.ts";
import { startServices } from "./testing.ts";
import { sendWaiting } from "./unsent.ts";
import { writtenOver } from "./written-over.ts";

const services = await startServices();
const { platform } = services;
const gateway = await startGateway({
  folder: `${services.folder}/gateway`,
  accountOf: services.accountOf,
  // Looks mayWrite up at each call and calls it on services.site, so a replacement made later
  // would take effect.
  mayWrite: (...asked) => services.site.mayWrite(...asked),
});
vi.stubEnv("TAVRI_GATEWAY_URL", gateway.url);
afterAll(async () => {
  await gateway.close();
  await services.close();
});
// Some tests match the Vietnamese wording of messages, and one cuts a file path out of it, so the
// language must be fixed.
setLanguage("vi");
registerDriveIpc();
registerCoworkIpc();
registerInvitationChannels();
const { page: main } = platform.windows.create({ title: "", bridge: mainBridge });
const { page: docs } = platform.windows.create({ title: "", bridge: docsBridge });
const openTo = (intent: "read" | "write") => (entity: string) =>
  platform.channels.ask(main, "drive:mo-tep", entity, intent) as Promise<
    DriveResult<{ path: string }>
  >;
const open = openTo("write");
const isAwaited = (path: string) => platform.channels.ask(docs, "cowork:co-moi", path);
const hashOf = (text: string) => createHash("sha256").update(text).digest("hex");
/**
 * Toasts come first and dialogs after them, whatever the order in which they appeared.
 */
const told = () => [...platform.system.toasts, ...platform.dialogs.shown];
// The arrays belong to the platform and are emptied in place. Signing in again matters because
// some tests go on as the guest.
beforeEach(async () => {
  platform.system.toasts.length = 0;
  platform.dialogs.shown.length = 0;
  await services.signIn();
});

const guest = "minh.tran@saomai.example";
const share = (client: DriveClient, entity: string, write: 0 | 1) =>
  client.request("korvo_drive.api.share.set", { entity, user: guest, read: 1, write });

/** A document of the user, shared with a colleague on another computer. */
async function sharedFile({ hasRoom }: { hasRoom: boolean }) {
  const bridge = createDriveBridge();
  const saved = await bridge.luuBytes({ ten: "a.docx", bytes: Buffer.from("một"), chaId: null });
  if (!saved.ok) throw new Error(saved.error);
  const { entity, path } = saved;
  // Registers the file as open, so the user holds its lock when the test begins; tests that need
  // it free release it first.
  bridge.dangKyMo(path, entity, saved.fileModified);
  const me = await services.elsewhere("lan.nguyen");
  await share(me, entity, 1);
  // One committed step gives the room a history, and leaving straight after means that nobody is
  // in it when the test starts.
  if (hasRoom) {
    const { url = "", phong = "", token = "" } = (await gatewayRoom(entity)) ?? {};
    const member = await connect(url);
    member.say({ t: "vao", phong, token, tu: 0 });
    const { version } = await member.next("init");
    member.say({ t: "steps", base: version, steps: [{ edit: "một" }], cid: "lan" });
    await member.next("commit");
    await member.leave();
  }
  const colleague = await services.elsewhere();
  // Rejects with status 423 while somebody else holds the lock, so a successful call proves that
  // the file is free to others.
  const lock = () => colleague.openEntity(entity, "elsewhere", "write");
  return { entity, path, me, colleague, lock };
}

test.each([
  ["from the pane", open],
  ["from the recent files", async (_: string, path: string) => keepOpenFiles([path])],
])("whoever opens a file %s is in its room, and locks nobody out", async (_where, opens) => {
  const alone = await sharedFile({ hasRoom: false });
  expect(await isAwaited(alone.path)).toEqual({ vao: false });
  await expect(alone.lock()).rejects.toMatchObject({ status: 423 });

  const { entity, path, lock } = await sharedFile({ hasRoom: true });
  await releaseDriveLock(path);
  // The colleague takes the lock first: opening a file that has a room must work although somebody
  // else holds it.
  await lock();
  await opens(entity, path);
  expect(await isAwaited(path)).toEqual({ vao: true });
  await services.elsewhere().then(colleague => colleague.release(entity, "elsewhere"));
  // Not awaited, hence the poll. Renewing must not take a lock for a file that is open through its
  // room, or the colleague would be refused.
  renewLocks();
  await expect.poll(() => lock().then(() => "opened")).toBe("opened");

  // This computer remembers it while the gateway is away.
  await services.elsewhere().then(colleague => colleague.release(entity, "elsewhere"));
  // From here until the address is set back the gateway cannot be reached, so the answer has to
  // come from what was remembered during the earlier opening.
  vi.stubEnv("TAVRI_GATEWAY_URL", "http://127.0.0.1:2");
  await releaseDriveLock(path);
  await opens(entity, path);
  // This would reject if the opening had fallen back to taking the lock.
  await lock();
  vi.stubEnv("TAVRI_GATEWAY_URL", gateway.url);
  expect(told()).toEqual([]);
});

test("a page that goes into a file's room gives its lock back", async () => {
  const { path, lock } = await sharedFile({ hasRoom: false });
  await platform.channels.ask(docs, "cowork:vao-phong", path);
  // The lock is given back some time after the page's request is answered, so a refusal at first
  // is no failure; the poll tries again.
  await expect.poll(() => lock().then(() => "opened")).toBe("opened");
});

test("a save that meets a colleague who is just opening the file is sent without a word", async () => {
  const { entity, path, me, colleague, lock } = await sharedFile({ hasRoom: true });
  await releaseDriveLock(path);
  await lock();
  writeFileSync(path, "hai");
  // Only calls after this point count, so an earlier version_list cannot end the wait too soon.
  const before = services.site.calls.length;
  const saving = saveBackToDrive(path);
  const asked = () => services.site.calls.slice(before).join();
  // A version_list shows that the save was refused and is now being settled. Only then does the
  // colleague let go, and a later try finds Drive's hash unchanged since the copy was in step and
  // sends "hai".
  await expect.poll(asked).toMatch("version_list");
  await colleague.release(entity, "elsewhere");
  await saving;
  expect(await new Response(await me.download(entity)).text()).toBe("hai");
  expect(told()).toEqual([]);
});

test("whoever may no longer write still reads, and what Drive did not take is kept in her documents", async () => {
  const { entity, me } = await sharedFile({ hasRoom: true });
  await services.signIn("minh.tran");
  const opened = await open(entity);
  const path = opened.ok ? opened.giaTri.path : "";
  expect(await isAwaited(path)).toEqual({ vao: true });
  await share(me, entity, 0);
  // The right is asked for anew each time, so taking it away works on a file that is already open.
  expect(await isAwaited(path)).toEqual({ vao: false });
  await expect(platform.channels.ask(docs, "cowork:vao-phong", path)).rejects.toMatchObject({
    code: "MAY_NOT_WRITE",
  });

  // While a tab shows the file, the refused save brings only a notice. Once the tab is gone,
  // sendWaiting sets the text aside and says where.
  shell.tabs = { list: () => [{ id: "t", filePath: path }], pageOf: () => docs } as never;
  writeFileSync(path, "của Minh");
  await saveBackToDrive(path);
  expect(told()).toMatchObject([{ body: expect.stringContaining("không còn quyền sửa") }]);
  delete shell.tabs;
  platform.dialogs.presses.push(0);
  await releaseDriveLock(path);
  await sendWaiting();
  // The toast from the refused save is first in told(), so the second entry is the dialog, whose
  // message ends with the path of the kept file.
  const [, kept] = told() as { message: string }[];
  expect(readFileSync(kept?.message.split("nằm ở ")[1] ?? "", "utf8")).toBe("của Minh");
  expect(await open(entity)).toMatchObject({ ok: true });
  // Opening again brings back Drive's text, as the guest's own now lives in the kept file, and
  // nothing more is said.
  expect(readFileSync(path, "utf8")).toBe("một");
  expect(told()).toHaveLength(2);
});

test.each<[string, 0 | 1, (entity: string, path: string) => Promise<unknown>]>([
  ["she may only read now, opened in the pane", 0, open],
  ["she may only read now, from the recent files", 0, (_, path) => newestCopyOf(path)],
  ["she may only read now, from elsewhere", 0, (_, path) => keepOpenFiles([path])],
  ["a colleague is working on, opened to read", 1, openTo("read")],
])("a file that %s says so", async (_, mayWrite, opens) => {
  const { entity, path, me } = await sharedFile({ hasRoom: false });
  await releaseDriveLock(path);
  await services.signIn("minh.tran");
  // Sets the tabs only while the question is asked, so that the openings under test run with no
  // tab.
  const isToRead = async () => {
    shell.tabs = { list: () => [{ id: "t", filePath: path }], pageOf: () => docs } as never;
    const found = await platform.channels.ask(docs, "document:whereabouts");
    delete shell.tabs;
    return found === "reading";
  };
  await open(entity);
  // Shows that the file could be written at first, so the later answer comes from the changed
  // right or the way of opening.
  expect(await isToRead()).toBe(false);
  await releaseDriveLock(path);
  await share(me, entity, mayWrite);
  // The lock is held elsewhere in every row. In the last one the right to write remains, and the
  // intent "read" is what makes the difference.
  await me.openEntity(entity, "elsewhere", "write");
  await opens(entity, path);
  expect(await isToRead()).toBe(true);
  await releaseDriveLock(path);
});

test("a copy that was saved far from its room knows what it came from, and what the others have", async () => {
  const { entity, path, me } = await sharedFile({ hasRoom: true });
  await isAwaited(path);
  const save = async (text: string, steps: string, base?: number) => {
    writeFileSync(path, text);
    return keepSteps(path, hashOf(text), { steps, base });
  };
  // Gives whether the others have moved on from base, and their text. The lent file is read inside
  // the callback, as it is only lent for that long.
  const met = async (base?: number) => {
    const { isBehind, lend } = await othersVersion(path, base);
    return [isBehind, await lend(async copy => readFileSync(copy, "utf8"))];
  };
  const base = await save("một a", "a");
  expect(await met(base)).toEqual([false, "một"]);
  expect(await isOnDrive(path, [hashOf("một a")])).toBe(false);
  await saveBackToDrive(path);
  expect(await isOnDrive(path, [hashOf("một"), hashOf("một a")])).toBe(true);
  // Drive now holds "một a", yet the answer is unchanged: the user's own save from outside the
  // room does not count as something the others have.
  expect(await met(base)).toEqual([false, "một"]);
  expect(await save("một a b", "a b", base)).toBe(base);
  expect(await stepsAhead(path, hashOf("một a b"))).toMatchObject({ steps: "a b", base });
  // Steps are found by the hash of the file they belong to, so a file that another program has
  // changed gets none.
  expect(await stepsAhead(path, hashOf("another program's"))).toBeUndefined();

  await me.restoreVersion(entity, 1);
  expect(await met(base)).toEqual([true, "một"]);
});

test("what is done to a copy that was saved in its room begins from the version that this save made", async () => {
  const { path } = await sharedFile({ hasRoom: true });
  await isAwaited(path);
  const save = async (text: string, steps: string) => {
    writeFileSync(path, text);
    // Looks for the steps kept with "hai". The second round finds them and passes their base on,
    // so "hai a" is counted from the version that the first save made.
    const { base } = (await stepsAhead(path, hashOf("hai"))) ?? {};
    const began = await keepSteps(path, hashOf(text), { steps, base });
    await saveBackToDrive(path);
    const { lend } = await othersVersion(path, began);
    return lend(async copy => readFileSync(copy, "utf8"));
  };
  // With "[]" nothing is ahead of the room, so the saved text itself becomes the others' version.
  // In the second round "a" is ahead, and the answer stays "hai".
  expect(await save("hai", "[]")).toBe("hai");
  expect(await save("hai a", "a")).toBe("hai");
});

/**
 * The texts that earlierFiles offers, oldest first: what the copy held when last in step, then
 * what the file holds now.
 */
const heldBy = async (path: string) =>
  (await earlierFiles(path, "")).map(({ data }) => new TextDecoder().decode(data));

test("what was sent from outside a document's room takes the place of no text that those in there know", async () => {
  const { entity, path } = await sharedFile({ hasRoom: true });
  await releaseDriveLock(path);
  writeFileSync(path, "hai");
  await saveBackToDrive(path);
  // Drive has "hai" by now, but the room only ever had "một", which must stay available to compare
  // with.
  expect(await heldBy(path)).toEqual(["một", "hai"]);
  // Drive gives back what it has just got.
  await open(entity);
  expect(await heldBy(path)).toEqual(["một", "hai"]);

  shell.tabs = { list: () => [{ id: "t", filePath: path }], pageOf: () => docs } as never;
  platform.channels.tell(docs, "cowork:ban-chung");
  delete shell.tabs;
  // After the page's message the room has the text too, so "hai" takes the first place. The
  // message is not awaited, hence the poll.
  await expect.poll(() => heldBy(path)).toEqual(["hai", "hai"]);
});

test("a document's copy knows what it held when it was last in step, unless it was given up", async () => {
  const { path } = await sharedFile({ hasRoom: false });
  const held = () => heldBy(path);
  writeFileSync(path, "hai");
  expect(await held()).toEqual(["một", "hai"]);
  await saveBackToDrive(path);
  expect(await held()).toEqual(["hai", "hai"]);
  // A text whose hash the caller already has is left out, and here both entries are "hai".
  expect(await earlierFiles(path, hashOf("hai"))).toEqual([]);
  writeFileSync(path, "another program's");
  platform.dialogs.presses.push(0);
  await giveUpCopy((await copyAt(path)) as CachedCopy);
  // Giving the copy up drops the text it was last in step with, and only the file itself remains.
  expect(await held()).toEqual(["another program's"]);
});

test("whose words were written over is told at the next opening, once", async () => {
  const { entity, path, colleague } = await sharedFile({ hasRoom: false });
  // Taken before the user's save, so it still describes version 1. Passed to writtenOver below, it
  // lets the colleague's version tell that version 2, the user's, was written over.
  const base = await copyAt(path);
  writeFileSync(path, "của Lan");
  await saveBackToDrive(path);
  await releaseDriveLock(path);
  const bytes = Buffer.from("của Minh");
  const source = { size: bytes.length, read: async (piece: Uint8Array) => piece.set(bytes) };
  const uploadUuid = await colleague.uploadStaged(crypto.randomUUID(), source, "a.docx");
  await colleague.save({ entity, uploadUuid, comment: writtenOver(base as CachedCopy) });
  platform.dialogs.presses.push(0);
  // Opens twice but expects a single dialog, since the notice must not return at the second
  // opening.
  for (const _ of [1, 2]) expect(readFileSync(await newestCopyOf(path), "utf8")).toBe("của Minh");
  const message = expect.stringMatching(/Trần Văn Minh đã ghi một bản khác.*ở bản 2/);
  await expect.poll(() => platform.dialogs.shown).toMatchObject([{ message }]);
});
