/*
 * Exercises Drive from the page's channels down to a test site, with real files on disk and a
 * simulated platform. Before each test the services start, a user signs in and a page is made
 * whose `ask` reaches the handlers. The helpers create a document, let another client write to it,
 * or leave the local state that a crash would. Tests steer the site with `disturb` and
 * `duringCall`, queue answers to dialogs in advance, and then compare the content on Drive, the
 * local copy and what the user was shown.
 */
import { createHash } from "node:crypto";
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { basename, dirname, join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { docsBridge } from "../../../bridge/docs.ts";
import { mainBridge } from "../../../bridge/main.ts";
import type { DriveItem, DriveResult } from "../../../bridge/records/work.ts";
import { Refusal } from "../../../services/drive/index.ts";
import { RecoveryCopies, UnsavedWork } from "../../common/documents/index.ts";
import { showSaveDialogRemembered } from "../../common/remembered-dialogs.ts";
import { shell } from "../../common/shell/state.ts";
import { setLanguage } from "../../common/translator.ts";
import { registerAccountChannels } from "../../shell/account/index.ts";
import { registerDriveIpc } from "./channels.ts";
import type { DriveClient } from "./client/index.ts";
import {
  createDriveBridge,
  driveEntityOfPath,
  hasReplaced,
  keepCopiesNew,
  keepOpenFiles,
  newestCopyOf,
  releaseAllDriveLocks,
  releaseDriveLock,
  renewCopies,
  renewCopy,
  saveBackToDrive,
} from "./index.ts";
import { noteSave } from "./last-save.ts";
import { renewLocks } from "./open-files.ts";
import { startServices } from "./testing.ts";
import { sendLeftOver, sendWaiting } from "./unsent.ts";

type Services = Awaited<ReturnType<typeof startServices>>;
let services: Services;
/**
 * Sends as the main window's page, so the tests pass through the same channels as the user
 * interface.
 */
let ask: <T = unknown>(channel: string, ...args: unknown[]) => Promise<T>;

// The order counts: handlers are registered on the platform that `startServices` sets up, and the
// page is created after them. The language is fixed because many expectations compare Vietnamese
// texts.
beforeEach(async () => {
  setLanguage("vi");
  services = await startServices();
  await services.signIn();
  registerDriveIpc();
  const { platform } = services;
  const { page } = platform.windows.create({ title: "Tavri", bridge: mainBridge });
  ask = (channel, ...args) => platform.channels.ask(page, channel, ...args);
});
// Giving locks back needs the site, so it comes before the services close.
afterEach(async () => {
  await releaseAllDriveLocks();
  await services.close();
});

/**
 * Without arguments this is the top level of the "kho" tab, without a search.
 */
const list = async (tab = "kho", thuMucId: string | null = null, tim = "") =>
  (await ask<{ hang: DriveItem[] }>("drive:duyet", { tab, thuMucId, tim })).hang;

/** A new document on Drive, open on this computer. */
async function newDocument(name = "ghi chú.md", text = "một") {
  // Takes the route of the document modules: the bridge uploads to the documents folder, and
  // `dangKyMo` then registers the copy as open. Tests in which somebody else opens the file
  // therefore release its lock first.
  const bridge = createDriveBridge();
  const saved = await bridge.luuBytes({
    ten: name,
    bytes: Buffer.from(text),
    chaId: null,
    dacBiet: "tai-lieu",
  });
  if (!saved.ok) throw new Error(saved.error);
  bridge.dangKyMo(saved.path, saved.entity, saved.fileModified);
  return saved;
}

async function contentOf(client: DriveClient, entity: string): Promise<string> {
  // `Response` collects the pieces of the download into one text.
  return new Response(await client.download(entity)).text();
}

/** A colleague who may write the file. */
async function colleagueOf(entity: string): Promise<DriveClient> {
  // The level "sua" allows writing. The share is made by the user now signed in, so call this
  // before switching users.
  const share = { mucId: entity, loai: "nguoi", id: "minh.tran@saomai.example", muc: "sua" };
  expect(await ask("drive:chia-se", share)).toEqual({ ok: true, giaTri: null });
  return services.elsewhere();
}

async function write(client: DriveClient, entity: string, text: string): Promise<void> {
  const bytes = Buffer.from(text);
  // The reader ignores the offset and copies everything at once. That works while the text fits in
  // the first piece of 512 KiB; a longer one would not fit in `piece`.
  const source = { size: bytes.length, read: async (piece: Uint8Array) => piece.set(bytes) };
  const uploadUuid = await client.uploadStaged(crypto.randomUUID(), source, "x");
  // No `expectedModified` is given, so this writes over whatever is newest.
  await client.save({ entity, uploadUuid });
}

/** A save after which the application ended before it could send anything. */
async function saveUnsent(path: string, text: string): Promise<void> {
  // `noteSave` marks the content as the user's own save. Without it the change looks like another
  // program's.
  writeFileSync(path, text);
  await noteSave(path);
}

/** Unsaved work of a document, as a crash leaves it. */
async function leaveUnsaved(path: string): Promise<RecoveryCopies> {
  const copies = new RecoveryCopies("docs-autosave", "docx");
  // `changed` supplies the path of the recovery copy. The folder may not exist yet, hence the
  // `mkdirSync`.
  await new UnsavedWork(copies, path).changed(async copy => {
    mkdirSync(dirname(copy), { recursive: true });
    writeFileSync(copy, "chưa lưu");
  });
  // Returned so that a test can ask whether the work is still offered.
  return copies;
}

/** A page that works on a copy. */
function showInTab(path: string) {
  // Only the parts of `shell.tabs` needed here are replaced. The tabs are shared state, so a test
  // that calls this has to delete them again.
  const { page } = services.platform.windows.create({ title: "", bridge: docsBridge });
  shell.tabs = { list: () => [{ id: "t", filePath: path }], pageOf: () => page } as never;
  return page;
}

// The folder exists beforehand in lower case and with separated marks. It must be found as the
// documents folder all the same, so that no second one appears.
test("new documents have names of their own in one folder on Drive, and a save makes a version", async () => {
  // Made on a computer that takes letters and their marks apart.
  await ask("drive:tao-thu-muc", { ten: "tài liệu".normalize("NFD"), chaId: null });
  const { path, entity } = await newDocument();
  // Two saves of one name at the same moment must not both find it free: one becomes "khác-2.md".
  // The later "Khác.md" gets -3, as a difference in case does not make a name free.
  await Promise.all([newDocument("khác.md"), newDocument("khác.md")]);
  await newDocument("Khác.md");
  const [folder, ...others] = await list();
  expect([folder?.ten.normalize(), others.length]).toEqual(["tài liệu", 0]);
  const names = (await list("kho", folder?.id)).map(row => row.ten).sort();
  expect(names).toEqual(["Khác-3.md", "ghi chú.md", "khác-2.md", "khác.md"]);

  writeFileSync(path, "hai");
  await saveBackToDrive(path);
  // Nothing has changed since the line before, so this must not add a version: the upload and
  // "hai" make two.
  await saveBackToDrive(path);
  const me = await services.elsewhere("lan.nguyen");
  expect(await contentOf(me, entity)).toBe("hai");
  expect((await me.versions(entity)).versions).toHaveLength(2);
  expect(services.platform.system.toasts).toEqual([]);
});

test("a version holds what one save wrote, also when the next one writes over the same file", async () => {
  const { path, entity } = await newDocument();
  const size = 4 * 1024 ** 2;
  writeFileSync(path, "a".repeat(size));
  // At the default chunk size 4 MiB is one chunk, read in eight pieces of 512 KiB. The file is
  // overwritten while they travel, which would mix both letters if the upload read the live file.
  services.duringCall("upload_chunk", () => writeFileSync(path, "b".repeat(size)));
  await saveBackToDrive(path);
  const sent = await contentOf(await services.elsewhere("lan.nguyen"), entity);
  // The set holds the distinct letters, so a single "b" anywhere would show.
  expect([sent.length, new Set(sent)]).toEqual([size, new Set("a")]);
});

test("an upload that was accepted is never repeated", async () => {
  const { site } = services;
  // The refusal meets the opening that follows the upload. A known `fileModified` shows that the
  // opening was tried again, and the single `upload_file` call that the upload was not.
  site.disturb("korvo_drive.api.files.open", new Refusal(403, "Không được mở"));
  const { fileModified, entity, path } = await newDocument();
  expect(fileModified).toBeDefined();
  expect(site.calls.filter(name => name === "drive.api.files.upload_file")).toHaveLength(1);

  // The version arrives but its answer does not: the next try recognises it.
  writeFileSync(path, "hai");
  // The site makes the version and the answer gets lost. Sending once more must leave two
  // versions, not three.
  site.disturb("korvo_drive.api.files.save", "lost-reply");
  await saveBackToDrive(path);
  await sendWaiting();
  const me = await services.elsewhere("lan.nguyen");
  expect((await me.versions(entity)).versions).toHaveLength(2);

  // What has been written since is not taken for it.
  writeFileSync(path, "ba");
  site.disturb("korvo_drive.api.files.save", "lost-reply");
  await saveBackToDrive(path);
  // The content has changed since the lost answer, so recognising the earlier version must not
  // make this one count as sent.
  writeFileSync(path, "bốn");
  await saveBackToDrive(path);
  expect(await contentOf(me, entity)).toBe("bốn");
  // The version on Drive was the user's own, so no conflict may be reported.
  expect(services.platform.dialogs.shown).toEqual([]);
});

test("a new file that nobody waits for any more does not stay on Drive", async () => {
  const patience = new AbortController();
  // Cancelled while the upload runs, after the last check before it. The file arrives and has to
  // be withdrawn, which is why one entry is in the trash.
  services.duringCall("upload_file", () => patience.abort());
  const file = { ten: "a.md", bytes: Buffer.from("một"), chaId: null, signal: patience.signal };
  expect(await createDriveBridge().luuBytes(file)).toMatchObject({ ok: false });
  expect([await list(), (await list("thung-rac")).length]).toEqual([[], 1]);
});

test("without a network a save stays on this computer, and reaches Drive after a restart", async () => {
  const { path, entity } = await newDocument();
  await services.cutNetwork();
  writeFileSync(path, "trên tàu");
  // Only `setTimeout` is faked, to skip the waits between attempts. With the default three retries
  // a chunk waits 500, 1000, 2000 and 4000 ms, 7.5 seconds in all, so steps of 8 seconds get past
  // them quickly.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const saved = saveBackToDrive(path);
  await expect
    .poll(() => vi.advanceTimersByTimeAsync(8000).then(() => services.platform.system.toasts))
    .toHaveLength(1);
  await saved;
  // Real timers must be back before the network is used again, or later waits would never end.
  vi.useRealTimers();
  expect(services.platform.system.toasts[0]?.title).toBe("Chưa gửi được lên Drive");

  await services.mendNetwork();
  // Does what a start of the application does with saves that were not sent.
  await sendLeftOver();
  expect(await contentOf(await services.elsewhere("lan.nguyen"), entity)).toBe("trên tàu");
});

// The columns are the choice, the button pressed, the newest content afterwards and the number of
// versions. The first upload and the colleague's make two; overwriting adds the third.
test.each([
  ["overwrites", 0, "của Lan", 3],
  ["leaves it", 1, "của Minh", 2],
])("a colleague wrote meanwhile, and the user %s", async (_choice, press, newest, versions) => {
  const { path, entity } = await newDocument();
  // The open document holds the edit lock, so it is given back before the colleague writes.
  await releaseDriveLock(path);
  const colleague = await colleagueOf(entity);
  await write(colleague, entity, "của Minh");
  const { dialogs } = services.platform;
  // Answers are queued before the save, since the dialog takes the next one as soon as it appears.
  dialogs.presses.push(press);
  writeFileSync(path, "của Lan");
  await saveBackToDrive(path);
  expect(dialogs.shown).toMatchObject([
    {
      message:
        "“ghi chú.md”: Trần Văn Minh đã ghi bản 2 trong lúc bạn đang sửa. Bản của bạn dựa trên bản 1.",
      detail: expect.stringContaining("bản của bạn thành bản 3"),
    },
  ]);
  // A restart must not ask again, nor send what the user decided to leave. The single dialog
  // counted at the end proves the first, the content on Drive the second.
  await (await services.restarted()).sendLeftOver();
  expect(await contentOf(colleague, entity)).toBe(newest);
  const found = (await colleague.versions(entity)).versions;
  expect(found).toHaveLength(versions);
  // By it the colleague is told.
  expect(found[0]?.comment ?? "").toBe(press === 0 ? "Ghi đè, dựa trên bản 1" : "");
  // Whatever was chosen, the local copy keeps the user's own text.
  expect(readFileSync(path, "utf8")).toBe("của Lan");
  expect(dialogs.shown).toHaveLength(1);
});

test("a conflict that the user has left alone is asked about again when she saves the file", async () => {
  const { path, entity } = await newDocument();
  await write(await services.elsewhere("lan.nguyen"), entity, "từ máy khác");
  const { dialogs } = services.platform;
  // Leaving the conflict alone settles it for that save only, so two saves give two questions.
  for (const text of ["hai", "ba"]) {
    dialogs.presses.push(1);
    writeFileSync(path, text);
    await saveBackToDrive(path);
  }
  expect(dialogs.shown).toHaveLength(2);
});

test("overwriting holds for the version that the user was asked about, and for no later one", async () => {
  const { path, entity } = await newDocument();
  const me = await services.elsewhere("lan.nguyen");
  await write(me, entity, "hai");
  const { dialogs } = services.platform;
  // While the first question is open another version arrives, and then overwriting is chosen. The
  // consent was for version 2 and version 3 is there now, so a second question follows, which is
  // answered with leaving it.
  dialogs.presses.push(() => write(me, entity, "ba").then(() => 0), 1);
  writeFileSync(path, "của Lan");
  await saveBackToDrive(path);
  expect(dialogs.shown.at(-1)).toMatchObject({ message: expect.stringContaining("ghi bản 3") });
  expect(await contentOf(me, entity)).toBe("ba");
});

test("a copy that is opened again is the newest, unless it has changes; a lock is named", async () => {
  const { path, entity } = await newDocument();
  await releaseDriveLock(path);
  const colleague = await colleagueOf(entity);
  await write(colleague, entity, "của Minh");
  await colleague.openEntity(entity, "b", "write");
  // The copy is brought up to date before the file is registered as open. The colleague still
  // holds the lock, which the message has to say.
  await keepOpenFiles([await newestCopyOf(path)]);
  expect(readFileSync(path, "utf8")).toBe("của Minh");
  const { toasts } = services.platform.system;
  expect(toasts).toMatchObject([{ body: expect.stringContaining("Trần Văn Minh đang mở") }]);

  // A tab that was quicker than Drive.
  await releaseDriveLock(path);
  await write(colleague, entity, "mới hơn");
  await colleague.release(entity, "b");
  // This time the stale copy is registered without `newestCopyOf`, as when a tab is restored
  // early. It is not replaced under the tab; the user is told instead.
  await keepOpenFiles([path]);
  expect(toasts.at(-1)?.title).toBe("Drive có bản mới hơn");

  // An unsent save outweighs a newer version on Drive: fetching would destroy it.
  await saveUnsent(path, "của Lan");
  expect(readFileSync(await newestCopyOf(path), "utf8")).toBe("của Lan");
});

test("Save As starts among the documents, and a file beside a copy is not taken for it", async () => {
  const { path, entity } = await newDocument();
  const { dialogs, app } = services.platform;
  const beside = join(dirname(path), "khác.md");
  dialogs.choices.push(beside);
  // The given path lies in the cache, which is no place for a user's files, so the dialog has to
  // start in the documents folder under the same name.
  await showSaveDialogRemembered(undefined, { defaultPath: path });
  const defaultPath = join(app.folder("documents"), "Dunmo", "ghi chú.md");
  expect(dialogs.shown).toEqual([{ defaultPath }]);

  await saveUnsent(path, "cũ");
  writeFileSync(beside, "mới");
  // The neighbour shares the folder of the copy and its record. Saving it must send neither its
  // own text nor the unsent "cũ" as a version.
  await saveBackToDrive(beside);
  expect(await contentOf(await services.elsewhere("lan.nguyen"), entity)).toBe("một");
});

// The last column counts the dialogs. An empty file holds nothing worth keeping and is passed over
// silently; foreign content is reported to the user.
test.each([
  ["emptied by a power cut", "", 0],
  ["changed by another program", "lạ", 1],
])("a copy that was %s does not become the newest version", async (_how, found, keptAside) => {
  const { path, entity } = await newDocument();
  // Written without `noteSave`, so nothing marks it as a save of the user.
  writeFileSync(path, found);
  const { shown, presses } = services.platform.dialogs;
  presses.push(0);
  await sendLeftOver();
  expect(await contentOf(await services.elsewhere("lan.nguyen"), entity)).toBe("một");
  expect(shown).toHaveLength(keptAside);
  // Afterwards the copy can be fetched again and matches Drive.
  expect(readFileSync(await newestCopyOf(path), "utf8")).toBe("một");
});

test("a save during the start is not taken for another program's change", async () => {
  const { path, entity } = await newDocument();
  writeFileSync(path, "hai");
  const saving = saveBackToDrive(path);
  // Runs while the save is still under way, when the file already differs from its record. That
  // must not be mistaken for a foreign change.
  await sendLeftOver();
  await saving;
  // A further save shows that the overlap has left the record usable.
  writeFileSync(path, "ba");
  await saveBackToDrive(path);
  expect(services.platform.dialogs.shown).toEqual([]);
  expect(await contentOf(await services.elsewhere("lan.nguyen"), entity)).toBe("ba");
});

test("what waits is sent as soon as the user signs in", async () => {
  const { path, entity } = await newDocument();
  // The save happens while nobody is signed in, so it can only wait.
  services.signOut();
  writeFileSync(path, "hai");
  await saveBackToDrive(path);
  registerAccountChannels();
  await ask("auth:login", { username: "lan.nguyen", password: services.passwordOf("lan.nguyen") });
  const me = await services.elsewhere("lan.nguyen");
  // Polled, because the login may answer before the waiting save has been sent.
  await expect.poll(async () => await contentOf(me, entity)).toBe("hai");
});

test("whoever signs out right after closing a document has sent it", async () => {
  const { path, entity } = await newDocument();
  registerAccountChannels();
  writeFileSync(path, "hai");
  // Deliberately not awaited: signing out has to wait for it by itself, or the save would lose its
  // session.
  void saveBackToDrive(path);
  await ask("auth:logout");
  expect(await contentOf(await services.elsewhere("lan.nguyen"), entity)).toBe("hai");
});

test("a file whose time nobody could ask for is not written over unseen", async () => {
  // With no answer to the opening, the bridge has no time of change to hand on.
  services.site.disturb("korvo_drive.api.files.open", "no-reply");
  const { path, entity, fileModified } = await newDocument();
  expect(fileModified).toBeUndefined();
  writeFileSync(path, "hai");
  await saveBackToDrive(path);
  const copy = join(dirname(path), ".tavri-drive.json");
  // Takes the time out of the record again, as the save before has filled it in. Without it the
  // next save cannot rely on comparing times to notice the other version.
  writeFileSync(
    copy,
    readFileSync(copy, "utf8").replace(/"fileModified": ".*"/, '"fileModified": null'),
  );
  const me = await services.elsewhere("lan.nguyen");
  await write(me, entity, "từ máy khác");
  // Leaves the conflict alone. Had no question been asked, "ba" would be on Drive.
  services.platform.dialogs.presses.push(1);
  writeFileSync(path, "ba");
  await saveBackToDrive(path);
  expect(await contentOf(me, entity)).toBe("từ máy khác");
});

test("the application ends after a version that is on its way", async () => {
  const { path } = await newDocument();
  writeFileSync(path, "lần cuối");
  // Neither call is awaited, so the release could overtake the version. The order of the last two
  // calls shows that it waits.
  void saveBackToDrive(path);
  void releaseDriveLock(path);
  await releaseAllDriveLocks();
  const [save, release] = services.site.calls.slice(-2);
  expect([save, release]).toEqual(["korvo_drive.api.files.save", "korvo_drive.api.files.release"]);

  writeFileSync(path, "thật sự cuối");
  void saveBackToDrive(path);
  const { app } = services.platform;
  app.quit();
  // Quitting is held back while the version travels, hence not yet done right after the call.
  expect(app.hasQuit).toBe(false);
  await expect.poll(() => app.hasQuit).toBe(true);
  expect(services.site.calls.at(-1)).toBe("korvo_drive.api.files.save");
});

test("opening again sends unsent changes first, or keeps them with their pictures", async () => {
  const { path, entity } = await newDocument();
  const open = () => ask<DriveResult<{ path: string }>>("drive:mo-tep", entity, "write");
  // Drive has no newer version here, so the unsent text is sent before the file opens.
  await saveUnsent(path, "chưa gửi");
  expect(await open()).toMatchObject({ ok: true, giaTri: { path } });
  const me = await services.elsewhere("lan.nguyen");
  expect(await contentOf(me, entity)).toBe("chưa gửi");

  await write(me, entity, "từ máy khác");
  // Now both sides have changed. The local edit cannot be sent without a conflict, so it moves to
  // the documents folder and Drive's version takes its place.
  writeFileSync(path, "sửa dở");
  mkdirSync(join(dirname(path), "assets"));
  writeFileSync(join(dirname(path), "assets", "a.png"), "ảnh");
  const { shown, presses } = services.platform.dialogs;
  presses.push(0);
  expect(await open()).toMatchObject({ ok: true });
  expect(readFileSync(path, "utf8")).toBe("từ máy khác");
  const kept = join(services.platform.app.folder("documents"), "Dunmo", "ghi chú");
  // The pictures go along in `assets` beside the document, so that its references still work.
  expect(readFileSync(join(kept, "ghi chú.md"), "utf8")).toBe("sửa dở");
  expect(readdirSync(kept).sort()).toEqual(["assets", "ghi chú.md"]);
  expect(shown).toMatchObject([{ message: expect.stringContaining(kept) }]);
});

test("a copy that is the newest stays as old as it is, so that unsaved work of it is newer", async () => {
  const { path, entity } = await newDocument();
  // Closes the file, so that what follows is a fresh opening.
  await keepOpenFiles([]);
  const { mtimeMs } = statSync(path);
  await ask("drive:mo-tep", entity, "write");
  // The time is compared rather than the text, because writing the same bytes again would go
  // unnoticed in the text.
  expect(statSync(path).mtimeMs).toBe(mtimeMs);
});

test("unsaved work that a crash has left finds the version that it was made in, however new Drive's is", async () => {
  const { path, entity } = await newDocument();
  await releaseDriveLock(path);
  // Puts a measurable gap between the times of the document and of its recovery copy.
  await wait(10);
  const copies = await leaveUnsaved(path);
  await write(await services.elsewhere("lan.nguyen"), entity, "hai");
  // Fetching "hai" would make the document newer than the recovery copy and separate it from the
  // text that it was made in.
  expect(await newestCopyOf(path)).toBe(path);
  expect(await ask("drive:mo-tep", entity, "write")).toMatchObject({ giaTri: { path } });
  expect(readFileSync(path, "utf8")).toBe("một");
  expect(await copies.toOffer(path, false)).toBeDefined();
  expect(services.platform.system.toasts.at(-1)?.title).toBe("Drive có bản mới hơn");

  // Once the user has turned the unsaved work down, nothing holds the old version any longer.
  await copies.refuse(path);
  await ask("drive:mo-tep", entity, "write");
  expect(readFileSync(path, "utf8")).toBe("hai");
});

// Each row gives what happens to the copy and the text that it must hold afterwards. Only the copy
// that nobody works on may take the colleague's "hai".
test.each<[string, (path: string) => unknown, string]>([
  ["nobody works on", () => {}, "hai"],
  ["holds what was not sent", path => saveUnsent(path, "chưa gửi"), "chưa gửi"],
  ["has unsaved work", leaveUnsaved, "một"],
  ["is open", path => showInTab(path), "một"],
])("what a colleague has written meets a copy that %s", async (_, happens, text) => {
  const { path, entity } = await newDocument();
  await releaseDriveLock(path);
  await write(await colleagueOf(entity), entity, "hai");
  await wait(10);
  await happens(path);
  // True in all four cases, also where the copy was left as it was; so it does not mean that the
  // content was replaced.
  expect(await renewCopy(path)).toBe(true);
  expect(readFileSync(path, "utf8")).toBe(text);
  delete shell.tabs;
});

test("the files that were open lately are fetched when the line is back, and until then tell their time", async () => {
  const files = [await newDocument("a.md"), await newDocument("b.md")];
  for (const { path } of files) await releaseDriveLock(path);
  const { path, entity } = files[1] as (typeof files)[0];
  await services.cutNetwork();
  // Takes a function, so the list of recent files is read when it is needed.
  keepCopiesNew(() => files.map(file => file.path));
  // Runs into the missing network; the files have to be tried again later.
  await renewCopies();
  await newestCopyOf(path);
  const page = showInTab(path);
  expect(await services.platform.channels.ask(page, "document:whereabouts")).toEqual({
    from: expect.closeTo(Date.now(), -5),
  });
  delete shell.tabs;

  await services.mendNetwork();
  await write(await colleagueOf(entity), entity, "hai");
  // The second round, with the network back, brings what the first could not.
  await renewCopies();
  expect(readFileSync(path, "utf8")).toBe("hai");
});

test("a second click puts no old version over what was saved meanwhile", async () => {
  const { path, entity } = await newDocument();
  // While the content is on its way, the document opens in a tab and is saved. The arriving older
  // version must not be put over it.
  services.duringCall("get_file_content", () => {
    showInTab(path);
    writeFileSync(path, "mới");
  });
  expect(await ask("drive:mo-tep", entity, "write")).toMatchObject({ giaTri: { path } });
  delete shell.tabs;
  await saveBackToDrive(path);
  expect(await contentOf(await services.elsewhere("lan.nguyen"), entity)).toBe("mới");
});

test("changes that Drive refused or whose record is lost are kept, and not called sent", async () => {
  const { path, entity } = await newDocument();
  const { site, platform } = services;
  const full = new Refusal(507, "Kho đã hết dung lượng.");
  writeFileSync(path, "hai");
  // Refused for lack of space, which trying again does not cure. The text has to survive when the
  // file is opened anew.
  site.disturb("korvo_drive.api.files.save", full);
  await saveBackToDrive(path);
  site.disturb("korvo_drive.api.files.save", full);
  platform.dialogs.presses.push(0, 0, 0);
  await ask("drive:mo-tep", entity, "write");
  await sendWaiting();
  const titles = [...platform.system.toasts, ...platform.dialogs.shown].map(({ title }) => title);
  // One message for the failed save and one for the copy that was kept: the later `sendWaiting`
  // must stay silent.
  expect(titles).toEqual(["Chưa gửi được lên Drive", "Đã giữ bản của bạn"]);

  writeFileSync(path, "ba");
  // With an empty record nobody can tell whose "ba" is or whether it was sent, so it has to be
  // kept too.
  writeFileSync(join(dirname(path), ".tavri-drive.json"), "");
  await ask("drive:mo-tep", entity, "write");
  expect(readFileSync(path, "utf8")).toBe("một");

  // A colleague has deleted the file.
  writeFileSync(path, "bốn");
  // Deletes the file on Drive for good, which leaves no place to send "bốn" to.
  await ask("drive:xoa-han", entity);
  await saveBackToDrive(path);
  await sendLeftOver();
  const folder = join(platform.app.folder("documents"), "Dunmo");
  const kept = readdirSync(folder).map(name => readFileSync(join(folder, name), "utf8"));
  // The three texts were lost to Drive in three different ways, and each is found among the
  // documents.
  expect(kept.sort()).toEqual(["ba", "bốn", "hai"]);
});

test("saves reach Drive although this computer can note nothing about them", async () => {
  const { path, entity } = await newDocument();
  const record = join(dirname(path), ".tavri-drive.json");
  rmSync(record);
  // A folder in the place of the record makes writing the record fail from now on.
  mkdirSync(record);
  await ask("drive:mo-tep", entity, "write");
  for (const text of ["hai", "ba"]) {
    writeFileSync(path, text);
    await saveBackToDrive(path);
  }
  expect(await contentOf(await services.elsewhere("lan.nguyen"), entity)).toBe("ba");
  // The user is not bothered, because both saves did arrive.
  expect(services.platform.system.toasts).toEqual([]);
});

test("a download arrives whole, however long it waits to be read", async () => {
  const { entity } = await newDocument();
  const content = await (await services.elsewhere("lan.nguyen")).download(entity);
  // Makes the collector callable in a running process; the function is then taken from a fresh
  // context, which has it.
  setFlagsFromString("--expose-gc");
  const collectGarbage = runInNewContext("gc");
  // Several rounds with pauses give the collector a chance to drop a reply that nobody holds. Its
  // unread body would then end early and the text come out empty.
  for (let n = 0; n < 3; n++) {
    await wait(5);
    collectGarbage();
  }
  expect(await new Response(content).text()).toBe("một");
});

// The file can be opened by two routes, and both must set the first user's copy aside.
test.each<[string, (path: string, entity: string) => Promise<unknown>]>([
  ["Drive", (_, entity) => ask("drive:mo-tep", entity, "write")],
  ["the recent files", path => newestCopyOf(path)],
])(
  "what waits for one user stays with it while another opens the file from %s",
  async (_, open) => {
    const { path, entity } = await newDocument();
    const colleague = await colleagueOf(entity);
    await releaseDriveLock(path);
    // Leaves two things behind for the first user: a save that was not sent and, below, unsaved
    // work from a crash.
    await saveUnsent(path, "của Lan");
    await wait(10);
    const copies = await leaveUnsaved(path);

    await services.signIn("minh.tran");
    await list();
    await open(path, entity);
    // The second user sees Drive's version, without the first user's unsent text or an offer of
    // the unsaved work.
    expect(readFileSync(path, "utf8")).toBe("một");
    expect(await copies.toOffer(path, false)).toBeUndefined();
    await releaseDriveLock(path);
    await saveUnsent(path, "của Minh");

    await services.signIn("lan.nguyen");
    // Back with the first user, the copy returns: the save is sent and the unsaved work is offered
    // again.
    await sendWaiting();
    expect(await contentOf(colleague, entity)).toBe("của Lan");
    expect(await copies.toOffer(path, false)).toBeDefined();

    await services.signIn("minh.tran");
    // The second user's save was based on version 1, which the first user's has replaced
    // meanwhile. It is a conflict, and it is answered with overwriting.
    services.platform.dialogs.presses.push(0);
    await sendWaiting();
    await expect.poll(() => contentOf(colleague, entity)).toBe("của Minh");
    expect(services.platform.dialogs.shown).toMatchObject([{ title: "Xung đột khi lưu (409)" }]);
  },
);

test("whoever agrees to write over a version and quits at once has done so", async () => {
  const { path, entity } = await newDocument();
  const me = await services.elsewhere("lan.nguyen");
  await write(me, entity, "từ máy khác");
  // The tabs read this same array, so `open.pop()` further down closes the tab.
  const open = [{ id: "t1", filePath: path }];
  shell.tabs = { list: () => open, pageOf: () => null, save() {} } as unknown as typeof shell.tabs &
    object;
  const { app, dialogs } = services.platform;
  dialogs.presses.push(0);
  writeFileSync(path, "của Lan");
  void saveBackToDrive(path);
  await expect.poll(() => dialogs.shown.length).toBe(1);
  // Lets the answer to the dialog take effect, so that quitting falls into the sending that
  // follows it.
  await wait(50);
  open.pop();
  app.quit();
  await expect.poll(() => app.hasQuit).toBe(true);
  delete shell.tabs;
  // The application may end only after the agreed version has arrived.
  expect(await contentOf(me, entity)).toBe("của Lan");
});

test("a question about one file does not hold up the others", async () => {
  const [asked, other] = [await newDocument(), await newDocument("khác.md")];
  await write(await services.elsewhere("lan.nguyen"), asked.entity, "từ máy khác");
  for (const { path } of [asked, other]) await saveUnsent(path, "hai");
  // An answer that never comes, like a dialog left standing. `sendLeftOver` must still finish and
  // send the other file.
  services.platform.dialogs.presses.push(() => new Promise<never>(() => {}));
  await sendLeftOver();
  expect(await contentOf(await services.elsewhere("lan.nguyen"), other.entity)).toBe("hai");
});

test("an upload does not go on in the name of somebody who signs in meanwhile", async () => {
  const { path, entity } = await newDocument();
  const colleague = await colleagueOf(entity);
  await releaseDriveLock(path);
  writeFileSync(path, "của Lan");
  // The user changes in the middle of the upload. The count of one shows that no version was made
  // under either name.
  services.duringCall("upload_chunk", () => services.signIn("minh.tran"));
  await saveBackToDrive(path);
  expect((await colleague.versions(entity)).versions).toHaveLength(1);
});

// In the last row the network is cut only after the sign-in, which needs it.
test.each([
  ["another user", () => services.signIn("minh.tran")],
  ["nobody", () => services.signOut()],
  [
    "another user without a network",
    () => services.signIn("minh.tran").then(() => services.cutNetwork()),
  ],
])("a start with %s tells nothing of the files that wait for their own", async (_, change) => {
  const { path } = await newDocument();
  await saveUnsent(path, "của Lan");
  const damaged = await newDocument("khác.md");
  // Changed without `noteSave`, which would bring up a question if its own user were signed in.
  writeFileSync(damaged.path, "lạ");
  await change();
  await (await services.restarted()).sendLeftOver();
  // Messages about these files would tell a stranger of them, so none may appear.
  expect([services.platform.system.toasts, services.platform.dialogs.shown]).toEqual([[], []]);
});

test("a file that comes when its user has signed out opens for nobody else", async () => {
  const { path, entity } = await newDocument();
  await releaseDriveLock(path);
  // Without a local copy the opening has to download, which gives the change of user its moment.
  rmSync(path);
  services.duringCall("get_file_content", () => services.signIn("minh.tran"));
  const opening = ask("drive:mo-tep", entity, "write");
  expect(await opening).toMatchObject({ ok: false, loi: { viSao: "da-roi-di" } });
  // The file must not be registered as open either, or later saves would go out under the wrong
  // user.
  expect(driveEntityOfPath(path)).toBeNull();
});

test("another user's edits are not written in this user's name", async () => {
  const { path, entity } = await newDocument();
  await colleagueOf(entity);
  await services.signIn("minh.tran");
  // The copy still belongs to the first user although somebody else is signed in. The save is held
  // back with a message and goes out when its owner returns.
  writeFileSync(path, "của Lan");
  await saveBackToDrive(path);
  expect(services.platform.system.toasts[0]?.body).toContain("tài khoản khác");
  await services.signIn("lan.nguyen");
  await sendWaiting();
  expect(await contentOf(await services.elsewhere("lan.nguyen"), entity)).toBe("của Lan");
});

test("the edit lock lasts as long as the document is open, also from the recent files", async () => {
  const { path, entity } = await newDocument();
  const colleague = await colleagueOf(entity);
  const open = () => colleague.openEntity(entity, "b", "write");
  // The document is open, so its lock keeps the colleague from writing: status 423.
  await expect(open()).rejects.toMatchObject({ status: 423 });
  await releaseDriveLock(path);
  expect((await open()).lock?.client_id).toBe("b");
  // Now the roles are reversed, and the page learns who holds the lock instead of getting a path.
  expect(await ask("drive:mo-tep", entity, "write")).toEqual({
    ok: false,
    loi: { ma: 423, nguoiGiu: "Trần Văn Minh", giuTu: 0, hetLuc: 0 },
    ten: "Trần Văn Minh",
  });
  await colleague.release(entity, "b");
  // As at a start that restores tabs. A path outside the cache is no Drive file and must do no
  // harm in the list.
  await keepOpenFiles([path, "/elsewhere/a.md"]);
  expect(driveEntityOfPath(path)).toBe(entity);
  await expect(open()).rejects.toMatchObject({ status: 423 });

  // Closed while signed out: given back as soon as somebody can.
  services.signOut();
  // Nobody is signed in, so the release cannot reach the site yet and has to be remembered.
  await releaseDriveLock(path);
  await services.signIn();
  await list();
  // Not awaited, hence the polling: the colleague can open the file as soon as the late release
  // has gone through.
  renewLocks();
  await expect.poll(() => open().then(() => "opened")).toBe("opened");
});

test("a link lets everybody read the file until it is taken back", async () => {
  const { entity } = await newDocument();
  const stranger = await services.elsewhere();
  const link = (mucId: string, bat: boolean) => ask("drive:link", { mucId, bat });
  // Fails before the link exists and again after it is taken back, so the reading in between is
  // owed to the link alone.
  await expect(contentOf(stranger, entity)).rejects.toThrow();
  expect(await link(entity, true)).toEqual({ ok: true });
  expect(await contentOf(stranger, entity)).toBe("một");
  expect(await link(entity, false)).toEqual({ ok: true });
  await expect(contentOf(stranger, entity)).rejects.toThrow();
  expect(await link("unknown", true)).toEqual({ ok: false });
});

test("a session that the site has forgotten is renewed once, for all calls that notice", async () => {
  await list();
  // After the cut the old session no longer holds, and two listings find that out at the same
  // moment.
  await services.cutNetwork();
  await services.mendNetwork();
  expect(await Promise.all([list(), list("gan-day")])).toEqual([[], []]);
  const entries = services.site.calls.filter(name => name.endsWith("ve_drive.vao"));
  // Both wait for one renewal; two entries would mean that each had signed in for itself.
  expect(entries).toHaveLength(1);
});

test("the pane's calls change what it lists", async () => {
  const { platform } = services;
  const made = await ask<DriveResult<{ id: string }>>("drive:tao-thu-muc", {
    ten: "Lớp 9A",
    chaId: null,
  });
  const folder = made.ok ? made.giaTri.id : "";
  const local = join(platform.app.folder("home"), "bài.md");
  mkdirSync(dirname(local), { recursive: true });
  writeFileSync(local, "bài");
  platform.dialogs.choices.push([local]);
  const [picked] = (await ask<{ ten: string; duongDan: string }[] | null>("drive:chon-tep")) ?? [];
  // Four bytes for three letters, as "à" takes two in UTF-8.
  expect(picked).toEqual({ ten: "bài.md", soByte: 4, duongDan: local });
  // The name has characters that Windows does not accept in file names. Drive keeps them, and only
  // the local copy gets underscores.
  const upload = { chaId: folder, ...picked, ten: "bài: 1?.md" };
  expect(await ask("drive:tai-len", upload)).toMatchObject({ ok: true });
  // A folder cannot be uploaded as a file, and the error has to say so.
  const home = { chaId: folder, ten: "Nhà", duongDan: platform.app.folder("home") };
  expect(await ask("drive:tai-len", home)).toMatchObject({
    loi: { thongDiep: expect.stringContaining("thư mục") },
  });
  const [file] = await list("kho", folder);
  const id = file?.id ?? "";

  // Names that Windows refuses change on this computer only.
  const opened = await ask<DriveResult<{ path: string }>>("drive:mo-tep", id, "read");
  expect(opened.ok && basename(opened.giaTri.path)).toBe("bài_ 1_.md");
  expect(await ask("drive:yeu-thich", { mucId: id, bat: true })).toEqual({ ok: true });
  expect((await list("yeu-thich")).map(row => row.ten)).toEqual(["bài: 1?.md"]);
  await ask("drive:doi-ten", { mucId: id, ten: "bài 2.md" });
  // Found without regard to case or marks: "BAI 2" matches "bài 2.md". The star has survived the
  // new name.
  expect((await list("kho", null, "BAI 2")).map(row => row.yeuThich)).toEqual([true]);

  const saved = join(platform.app.folder("home"), "tải về.md");
  // Two answers for two downloads: a path, then undefined for a dialog that is dismissed, which
  // gives null and no error.
  platform.dialogs.choices.push(saved, undefined);
  expect(await ask("drive:tai-xuong", id)).toEqual({ ok: true, giaTri: saved });
  expect(platform.dialogs.shown.at(-1)).toEqual({ defaultPath: "bài 2.md" });
  expect(readFileSync(saved, "utf8")).toBe("bài");
  expect(await ask("drive:tai-xuong", id)).toEqual({ ok: true, giaTri: null });

  await ask("drive:vao-thung-rac", id);
  expect([await list("kho", folder), (await list("thung-rac")).length]).toEqual([[], 1]);
  // Both channels flip the same state on the site, so the file must be back before it is trashed a
  // second time and deleted for good.
  await ask("drive:khoi-phuc", id);
  await ask("drive:vao-thung-rac", id);
  expect(await ask("drive:xoa-han", id)).toEqual({ ok: true, giaTri: null });
  expect(await list("thung-rac")).toEqual([]);
});

test("versions: listed, restored, written over, and the conflict told", async () => {
  const { path, entity } = await newDocument();
  const me = await services.elsewhere("lan.nguyen");
  // Without a new parent the file leaves the documents folder for the top level.
  await me.drive.move([entity]);
  writeFileSync(path, "hai");
  // "cũ" matches no time on Drive, so the save is refused as a conflict although both sides are at
  // version 1.
  expect(await ask("drive:ghi-ban", { mucId: entity, expectedModified: "cũ" })).toEqual({
    ok: false,
    loi: { ma: 409, nguoiGiuBan: "Nguyễn Thị Lan", banTrenMay: 1, banTrongKho: 1 },
    ten: "Nguyễn Thị Lan",
  });
  // Without an expected time the same content is accepted and becomes version 2.
  expect(await ask("drive:ghi-ban", { mucId: entity })).toEqual({ ok: true, giaTri: null });
  expect(await ask("drive:ghi-ban", { mucId: "unknown" })).toMatchObject({ loi: { ma: 403 } });
  // Restoring adds a version on top instead of removing the later one, hence 3, 2, 1 below and the
  // text of version 1 as the newest.
  await ask("drive:khoi-phuc-ban", { mucId: entity, so: 1 });
  expect(services.platform.system.toasts.at(-1)?.title).toBe("Drive có bản mới hơn");
  const inner = (await me.drive.createFolder((await me.home()).teams[0]?.name ?? "", "Trong")) as {
    name: string;
  };
  await me.drive.move([entity], inner.name);
  // With a folder id the content of that folder is listed, although the file itself has no star.
  const starred = { tab: "yeu-thich", thuMucId: inner.name, tim: "" };
  expect(await ask("drive:duyet", starred)).toMatchObject({
    hang: [{ id: entity, quyen: "toan-quyen" }],
  });
  expect(await ask("drive:chi-tiet", "unknown")).toBeNull();
  const details = await ask<{ phienBan: { so: number }[] }>("drive:chi-tiet", entity);
  expect(details.phienBan.map(({ so }) => so)).toEqual([3, 2, 1]);
  expect(await contentOf(me, entity)).toBe("một");
});

test("a room learns that an earlier version was put back over what it holds", async () => {
  const { path, entity } = await newDocument();
  const hashOf = (text: string) => createHash("sha256").update(text).digest("hex");
  // Asks whether the copy at `path` has replaced a version with this hash by an earlier one.
  const hasReplacedIts = (text: string) => hasReplaced(path, [hashOf(text)]);
  writeFileSync(path, "hai");
  await saveBackToDrive(path);
  expect(await hasReplacedIts("hai")).toBe(false);
  await ask("drive:khoi-phuc-ban", { mucId: entity, so: 1 });
  // The page still has the version of before.
  expect(await hasReplacedIts("hai")).toBe(false);
  // Only fetching changes what the copy holds, so the answer turns true here and not at the
  // restoring.
  await newestCopyOf(path);
  expect(await hasReplacedIts("hai")).toBe(true);
  // "một" is what the copy holds now, so it has not been replaced.
  expect(await hasReplacedIts("một")).toBe(false);
});

test("signed out, Drive says so", async () => {
  services.signOut();
  const message = "Đăng nhập KORVO rồi mở Drive.";
  expect(await ask("drive:trang-thai")).toEqual({
    san: false,
    lyDo: "chua-dang-nhap",
    thongDiep: message,
  });
  expect(await ask("ve-drive:xin")).toEqual({ status: "error", code: "chua-dang-nhap", message });
  // The listing rejects with the same sentence that the status gives, so the page has one text to
  // show.
  await expect(list()).rejects.toThrow(message);
  expect(await createDriveBridge().san()).toEqual({ san: false });
  // Asking while signed out must not even create the folder for cached copies.
  expect(existsSync(join(services.platform.app.folder("userData"), "drive-cache"))).toBe(false);
});
