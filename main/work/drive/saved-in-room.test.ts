/*
 * Checks what ends up on Drive when a guest's copy and a newer save meet in the room of the same
 * file. A member connected straight to the gateway writes edits and save marks into the room,
 * while a second Drive client plays the colleague who uploads versions. The hash in a mark is what
 * ties a file's bytes to the room's steps, so both sides must use exactly the same text. Each test
 * then compares the newest download, and where questions matter it also counts the dialogs shown.
 */
import { createHash } from "node:crypto";
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { docsBridge } from "../../../bridge/docs.ts";
import { startGateway } from "../../../services/gateway/index.ts";
import { watchRooms } from "../../common/documents/index.ts";
import { markOfBeginning, markOfSave } from "../../common/room-saves.ts";
import { shell } from "../../common/shell/state.ts";
import { gatewayRoom } from "../cowork/gateway.ts";
import { connect } from "../cowork/testing.ts";
import { roomToEnter } from "../cowork/way-in.ts";
import { registerDriveIpc } from "./channels.ts";
import { createDriveBridge, newestCopyOf, releaseDriveLock, saveBackToDrive } from "./index.ts";
import { startServices } from "./testing.ts";
import { sendWaiting } from "./unsent.ts";

const services = await startServices();
const { platform } = services;
const gateway = await startGateway({
  folder: join(services.folder, "gateway"),
  accountOf: services.accountOf,
  mayWrite: services.site.mayWrite,
});
vi.stubEnv("TAVRI_GATEWAY_URL", gateway.url);
// The gateway calls back into services for accounts and write permission, so it is closed before
// them.
afterAll(async () => {
  await gateway.close();
  await services.close();
});
await services.signIn();
watchRooms();
registerDriveIpc();

const hashOf = (text: string) => createHash("sha256").update(text).digest("hex");

/** Somebody in the room of a file, who says what the others there do. */
async function enterRoomOf(entity: string) {
  // Without a room the empty defaults let the code go on to connect, so the failure shows up there
  // and not as a type error here.
  const { url = "", phong = "", token = "" } = (await gatewayRoom(entity)) ?? {};
  const member = await connect(url);
  member.say({ t: "vao", phong, token, tu: 0 });
  let { version } = await member.next("init");
  return {
    member,
    // A function and not a number, because say moves version on; a destructured number would stay
    // at what it was on entry.
    version: () => version,
    // Sends all its steps as one message based on the last version seen, then takes the new
    // version from the commit. Calls must be awaited one after the other, or two of them would be
    // sent with the same base.
    async say(...steps: unknown[]) {
      member.say({ t: "steps", base: version, steps, cid: "guest" });
      version = (await member.next("commit")).v;
    },
  };
}

type TabState = "closed" | "in the room" | "ahead in the room" | "out of the room";

/**
 * A guest's save waits while a colleague has the lock, who writes on in the same room, saves and closes. The guest is
 * asked only where something has to be written over, and then agrees. "apart": hers waits until she opens it, when the
 * room has both.
 */
const cases: [
  what: string,
  colleagueHad: number,
  tab: TabState,
  overwritten?: string,
  before?: object,
][] = [
  ["all of it, and its tab is closed", 1, "closed"],
  ["all of it, and its tab is in the room", 1, "in the room"],
  ["all of it, and its tab has gone on in the room", 1, "ahead in the room"],
  ["all of it, but its tab shows more and has left", 1, "out of the room", "một của khách, nữa"],
  ["not all of it", 0, "closed", "apart"],
  ["another deck, as the room began anew", 3, "closed", "apart", { mark: "", isAnew: true }],
];

test.each(cases)(
  "a save that waits meets a newer one with %s",
  async (_, had, state, overwritten, before) => {
    const bridge = createDriveBridge();
    const bytes = Buffer.from("một");
    const saved = await bridge.luuBytes({ ten: "a.docx", bytes, chaId: null });
    if (!saved.ok) throw new Error(saved.error);
    const { entity, path } = saved;
    bridge.dangKyMo(path, entity, saved.fileModified);
    // Gives back the guest's lock, as the colleague could not open the file for writing while it
    // is held.
    await releaseDriveLock(path);
    const colleague = await services.elsewhere("lan.nguyen");
    await colleague.openEntity(entity, "another computer", "write");

    const { member, version, say } = await enterRoomOf(entity);
    const { page } = platform.windows.create({ title: "", bridge: docsBridge });
    // Writes the guest's file and saves it at once, as her editor would; the room hears nothing of
    // it unless a mark is sent separately.
    const type = (text: string) => {
      writeFileSync(path, text);
      return saveBackToDrive(path);
    };
    const tab = { id: "t1", filePath: path };
    // With no tabs set, the copy counts as closed. The save here writes a longer text, and as
    // nothing else writes "một của khách, nữa", finding that on Drive proves that the tab was
    // asked to save before its copy was sent.
    if (state !== "closed")
      shell.tabs = {
        list: () => [tab],
        pageOf: () => page,
        save: () => void type("một của khách, nữa"),
      } as unknown as typeof shell.tabs & object;
    // The ending decides: "in the room" and "ahead in the room" give true, "out of the room" gives
    // false. settle reads this through isShownInRoom before it lets the colleague's version stand
    // for an open tab.
    platform.channels.tell(page, "cowork:trang-thai", state.endsWith("in the room"));

    await say({ edit: "của khách" });
    await type("một của khách");
    // The second argument is how far into the room's steps the file reaches. In a room that starts
    // at 0 the guest's edit is step 1, so this file holds step 1.
    await say(markOfSave(hashOf("một của khách"), 1));
    if (before) await say(before);
    // A Buffer, so that length counts bytes: the Vietnamese letters take more than one byte each
    // in UTF-8, and the string's length would be too small.
    const source = Buffer.from("một của khách và Lan");
    const uploadUuid = await colleague.uploadStaged(
      crypto.randomUUID(),
      { size: source.length, read: async piece => piece.set(source) },
      "a.docx",
    );
    await colleague.save({ entity, uploadUuid, clientId: "another computer" });
    await say({ edit: "và Lan" });
    // With had 1 the colleague's file includes the guest's step and may stay on top; with 0 it
    // lacks that step. In the row with 3, the edit, the mark and the new beginning are steps 1 to
    // 3, so the file reaches only the new beginning.
    await say(markOfSave(hashOf(String(source)), had));
    const ahead = "một của khách và Lan, nữa";
    // The room hears of a save while it is uploaded.
    if (state === "ahead in the room") await say(markOfSave(hashOf(ahead), version()));
    await member.leave();
    await colleague.release(entity, "another computer");

    const { shown, presses } = platform.dialogs;
    // The platform is shared by all cases, so dialogs from earlier ones would spoil the count
    // below.
    shown.length = 0;
    const isApart = overwritten === "apart";
    if (overwritten && !isApart) presses.push(0);
    const newest = async () => new Response(await colleague.download(entity)).text();
    await (state === "ahead in the room" ? type(ahead) : sendWaiting());
    const kept = state === "ahead in the room" ? ahead : String(source);
    // Polled because the tab's save is started without being awaited, so its upload can end after
    // sendWaiting has returned.
    await expect.poll(newest).toBe(isApart ? kept : (overwritten ?? kept));
    // Settling has recorded the colleague's version as the base of the open copy, so the next save
    // goes through without a question.
    if (state === "in the room") {
      await type("một của khách và Lan, hết");
      expect(await newest()).toBe("một của khách và Lan, hết");
    }
    delete shell.tabs;
    const opened = readFileSync(await newestCopyOf(path), "utf8");
    // Where neither file holds the other, opening must not replace the guest's unsent text with
    // the version on Drive.
    expect(opened).toBe(isApart ? "một của khách" : await newest());
    expect(shown).toHaveLength(overwritten && !isApart ? 1 : 0);
  },
);

test("what was written far from the room waits while others are there, who could only write over it", async () => {
  const bytes = Buffer.from("một");
  const saved = await createDriveBridge().luuBytes({ ten: "c.docx", bytes, chaId: null });
  if (!saved.ok) throw new Error(saved.error);
  const { entity, path } = saved;
  const { url = "", phong = "", token = "" } = (await roomToEnter(entity)) ?? {};
  const member = await connect(url);
  member.say({ t: "vao", phong, token, tu: 0 });
  const { version: base } = await member.next("init");
  // Only an edit goes in, without a save mark. isNewsToOthers therefore finds no file with the
  // guest's hash in the room, and holds her copy back for as long as somebody is there.
  member.say({ t: "steps", base, steps: [{ edit: "của Lan" }], cid: "lan" });
  await member.next("commit");
  const colleague = await services.elsewhere("lan.nguyen");
  const newest = async () => new Response(await colleague.download(entity)).text();
  writeFileSync(path, "một của khách");
  await saveBackToDrive(path);
  expect(await newest()).toBe("một");
  await member.leave();
  await sendWaiting();
  expect(await newest()).toBe("một của khách");
});

test.each([
  ["and those in the room know nothing of it, asks first", [], 1],
  ["and the room has gone on from it, is what all have", [markOfBeginning], 0],
])("a save after an earlier version was put back, %s", async (_, begun, questions) => {
  const saved = await createDriveBridge().luuBytes({
    ten: "b.docx",
    bytes: Buffer.from("một"),
    chaId: null,
  });
  if (!saved.ok) throw new Error(saved.error);
  const { entity, path } = saved;
  const { member, version, say } = await enterRoomOf(entity);
  const save = async (text: string) => {
    // The edit and its mark travel together, so the edit gets the next number. From version 0 the
    // edit is step 1 and the mark step 2, and the mark must name 1.
    await say({ edit: text }, markOfSave(hashOf(text), version() + 1));
    writeFileSync(path, text);
    await saveBackToDrive(path);
  };
  const colleague = await services.elsewhere("lan.nguyen");
  const { shown, presses } = platform.dialogs;
  shown.length = 0;
  await save("hai");
  await save("ba");
  await releaseDriveLock(path);
  // Version 2 is "hai", so takenBack yields the hash of "ba", over which it was put back. The
  // room's text has come from "ba", which makes the next save a matter for the user unless a new
  // beginning is marked.
  await colleague.restoreVersion(entity, 2);
  if (begun.length) await say({ edit: "hai" }, ...begun, markOfSave(hashOf("hai"), version() + 1));
  // Button 1 leaves Drive as it is, which is why "hai" is expected at the end.
  if (questions) presses.push(1);
  await save("bốn");
  await member.leave();
  expect(shown).toHaveLength(questions);
  const newest = new Response(await colleague.download(entity)).text();
  expect(await newest).toBe(questions ? "hai" : "bốn");
});

test.each([
  ["waits for its next save when the room has both", true, 0],
  ["asks when the room has never had the newer one", false, 1],
])(
  "a save that lacks a newer one, with its page in the room, %s",
  async (_, isKnown, questions) => {
    const bytes = Buffer.from("một");
    const bridge = createDriveBridge();
    const saved = await bridge.luuBytes({ ten: "d.docx", bytes, chaId: null });
    if (!saved.ok) throw new Error(saved.error);
    const { entity, path } = saved;
    bridge.dangKyMo(path, entity, saved.fileModified);
    await releaseDriveLock(path);
    const { member, version, say } = await enterRoomOf(entity);
    const { page } = platform.windows.create({ title: "", bridge: docsBridge });
    const tabs = { list: () => [{ id: "t1", filePath: path }], pageOf: () => page };
    shell.tabs = tabs as unknown as typeof shell.tabs & object;
    platform.channels.tell(page, "cowork:trang-thai", true);
    const colleague = await services.elsewhere("lan.nguyen");
    const uploadUuid = await colleague.uploadStaged(
      crypto.randomUUID(),
      { size: 3, read: async piece => piece.set(Buffer.from("Lan")) },
      "d.docx",
    );
    await colleague.save({ entity, uploadUuid, clientId: "another computer" });
    // Without the mark the room has the colleague's words but no record that her file was saved,
    // so meetsInItsTab cannot find the newest hash among the room's files.
    await say({ edit: "Lan" }, ...(isKnown ? [markOfSave(hashOf("Lan"), 1)] : []));
    const { shown, presses } = platform.dialogs;
    shown.length = 0;
    if (questions) presses.push(1);
    const save = async (text: string, upTo: number) => {
      writeFileSync(path, text);
      await say({ edit: text }, markOfSave(hashOf(text), upTo));
      await saveBackToDrive(path);
    };
    // Reaching only to 0, this file lacks the colleague's edit, and so cannot simply go on top.
    await save("một của khách", 0);
    expect(shown).toHaveLength(questions);
    // version() is read before the new edit is sent, so the mark covers everything up to then, the
    // colleague's edit included, and this file may replace hers.
    if (isKnown) await save("Lan và khách", version());
    delete shell.tabs;
    await member.leave();
    const newest = await new Response(await colleague.download(entity)).text();
    expect(newest).toBe(isKnown ? "Lan và khách" : "Lan");
  },
);
