/*
 * Drives a real CoworkRoomServer over WebSockets and judges it by what members hear and by what a
 * later server finds in the same folder. Each test begins with a fresh temporary folder and a
 * server on a free port; `restart` puts a new server on that folder, which gives a room its second
 * life. `enter` joins a member to the room "p", and `pair` makes a host and a guest who are both
 * ready. The server handles one connection's messages in the order sent, so a test may say several
 * in a row and wait only for the answer it needs.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { WebSocketServer } from "ws";
import { scriptedServer } from "../../../assistant/testing.ts";
import { connect, Editor, type Member } from "../testing.ts";
import type { CoworkServerOptions } from "./options.ts";
import { CoworkRoomServer } from "./server.ts";

let khoLog: string;
let server: CoworkRoomServer;
/**
 * The default is worked out at each call, so it follows the server through a restart to its new
 * port.
 */
const address = (port = server.port) => `ws://127.0.0.1:${port}`;
async function restart(options: CoworkServerOptions = {}): Promise<void> {
  // `stop` resolves when all is stored, so the next server reads a finished log. Before the first
  // test there is no server yet.
  await server?.stop();
  server = new CoworkRoomServer({ khoLog, ...options });
  await server.start();
}
beforeEach(async () => {
  khoLog = mkdtempSync(join(tmpdir(), "tavri-rooms-"));
  await restart();
});
// The folder goes last, since `stop` still writes to it.
afterEach(async () => {
  vi.useRealTimers();
  await server.stop();
  rmSync(khoLog, { recursive: true });
});

async function enter(ten: string, tu = 0): Promise<Member> {
  const member = await connect(address());
  // Does not wait for the "init". The name serves as `cid` too, and the tests below rely on that.
  // The token is asked for anew because each server without a `token` option makes its own.
  member.say({ t: "vao", phong: "p", token: server.tokenChoPhong("p"), tu, ten, cid: ten });
  return member;
}
async function commit(member: Member, base: number, ...steps: unknown[]): Promise<void> {
  member.say({ t: "steps", base, steps, cid: "c" });
  await member.next("commit");
}
/** A host and a guest who have both had their "init". */
async function pair(): Promise<[Member, Member]> {
  const host = await enter("an");
  await host.next("init");
  const guest = await enter("binh");
  // With nothing stored, the guest's "init" has to wait until the host has handed over its
  // document.
  await host.next("can-base");
  host.say({ t: "base", doc: "doc", tai: 0 });
  await guest.next("init");
  return [host, guest];
}

test("ten editors end with one document, whoever leaves and whenever the server is killed", async () => {
  // The token is fixed because the editors come back to a new process, which would otherwise make
  // up another one. A snapshot falls due every 40 steps, several times in the 250 of this test.
  const options = JSON.stringify({ khoLog, token: "t", snapshotMoiN: 40 });
  const script = `const { CoworkRoomServer } = await import("${new URL("./server.ts", import.meta.url)}");
    console.log(String((await new CoworkRoomServer(${options}).start()).port));`;
  const launch = async () => {
    // A process of its own, so that it can be killed with no chance to run `stop`. The first thing
    // it prints is its port.
    const program = spawn(process.execPath, ["--input-type=module", "-e", script]);
    onTestFinished(() => void program.kill());
    return { program, url: address(Number(await once(program.stdout, "data"))) };
  };
  const editors = Array.from({ length: 10 }, (_, i) => new Editor(`e${i}`, [`file of e${i}`]));
  const typed: string[] = [];
  const work = async () => {
    for (let round = 0; round < 5; round++, await wait(3)) {
      for (const editor of editors) {
        const { cid, member } = editor;
        typed.push(`step ${typed.length}`);
        // An editor types whether it is connected or not; only the other messages are skipped
        // without a member.
        editor.type(typed.at(-1));
        member?.say({ t: "xin-luot", id: cid, khoi: [{ tu: round, den: round }], cid });
        member?.say({ t: "chat", noiDung: "chào" });
        member?.say({ t: "tra-luot", id: cid, cid });
      }
    }
  };

  let running = await launch();
  const [host, ...guests] = editors as [Editor, ...Editor[]];
  // The host is in before anybody else, so its file becomes the room's document and the guests'
  // own files are given up.
  await host.join(running.url, "p", "t");
  await Promise.all(guests.map(guest => guest.join(running.url, "p", "t")));
  host.member?.say({ t: "tro-ly", bat: true });
  host.member?.say({ t: "fork", ten: "nhap", tai: 0, doc: [] });
  await work();
  await host.member?.leave();
  await work();
  await host.join(running.url, "p", "t");

  // `reverse` turns the array itself round, so the order of return changes with each kill: e9
  // comes first, then e0, then e9 again.
  for (let kill = 0; kill < 3; kill++) {
    await work();
    running.program.kill("SIGKILL");
    running = await launch();
    // One after the other, so that the room has moved on when the last comes back.
    for (const editor of editors.reverse()) await editor.join(running.url, "p", "t");
  }
  // Five runs of `work` type 5 × 10 steps each, 250 in all. With the host's first line a complete
  // document has 251 entries, hence "more than".
  await vi.waitUntil(() => editors.every(({ doc }) => doc.length > typed.length), 20_000);
  await Promise.all(editors.map(editor => editor.member?.leave()));
  // The ten are gone, so this one can get the document only from what was stored. Its own file
  // must not show up in it.
  const late = new Editor("late", ["another file"]);
  await late.join(running.url, "p", "t");
  late.member?.say({ t: "fork", ten: "nhap", tai: 0 });
  // The branch was forked before the first kill; the refusal shows that it has outlived all three.
  expect((await late.member?.next("loi"))?.msg).toBe("nhánh đã tồn tại: nhap");

  // Sorted, because the order of simultaneous edits is not fixed: this finds lost or doubled
  // steps. The next line then demands the same order of everybody.
  expect(late.doc.toSorted()).toEqual(["file of e0", ...typed].sort());
  for (const editor of editors) expect(editor.doc).toEqual(late.doc);
});

// biome-ignore format: a table
test.each([
  [0, "init", { version: 6, base: "at 2", baseTai: 2, log: [{ v: 5, nguoi: "an" }, { v: 6 }], datLai: false }],
  [5, "init", { base: null, log: [{ v: 6 }] }],
  [6, "init", { base: null, log: [] }],
  [9, "init", { base: "at 2", datLai: true }],
  [1, "loi", { msg: "version lạc — vào lại bằng tu=0" }],
  [4, "loi", { msg: "version lạc — vào lại bằng tu=0" }],
] as const)("who comes to a reloaded room with version %i hears %s", async (tu, kind, heard) => {
  const host = await enter("an");
  await commit(host, 0, 1, 2);
  await commit(host, 2, 3, 4, 5);
  // The commits end at versions 2 and 5. The base at 2 is taken; 3 lies inside the second commit
  // and 0 lies behind the base, so neither replaces it. For the same reason a member at 4 cannot
  // be brought up to date, while one at 5 needs only commit 6.
  for (const tai of [2, 3, 0]) host.say({ t: "base", doc: `at ${tai}`, tai });
  await commit(host, 5, 6);
  await restart();
  expect(await host.next("dong-phong")).toBeDefined();
  expect(await (await enter("binh", tu)).next(kind)).toMatchObject(heard);
});

test("a snapshot of a life without commits is not the beginning of the next one", async () => {
  await pair();
  await restart();
  // `pair` has left a snapshot "doc" at version 0, but this commit was made on another file.
  // Offering "doc" as its base would give newcomers a wrong document, so null is expected.
  await commit(await enter("an"), 0, "made on a changed file");
  await restart();
  expect(await (await enter("an")).next("init")).toMatchObject({ version: 1, base: null });
});

test("a new host is asked for the base that the old one still owed", async () => {
  await restart({ snapshotMoiN: 2 });
  const [host, guest] = await pair();
  // Two steps reach the limit and bring one "can-base". The third step brings no second one while
  // the first is unanswered.
  await commit(host, 0, 1, 2);
  await commit(host, 2, 3);
  expect(host.inbox).toEqual([{ t: "can-base" }]);
  await host.leave();
  await guest.next("can-base");
  expect(guest.inbox.at(-1)).toEqual({ t: "vai", vai: "chu" });
});

test("nobody replaces the base unasked but whoever comes first, and all others are told", async () => {
  const [host, guest] = await pair();
  await commit(host, 0, 1);
  await host.leave();
  await guest.next("vai");
  const other = { t: "base", doc: "another", tai: 1 } as const;
  // The guest is host by now, but nobody has asked for a base, so "doc" has to stay.
  guest.say(other);
  const late = await enter("lan");
  expect(await late.next("init")).toMatchObject({ base: "doc" });
  // With both gone the room ends, and `first` begins its next life from the store.
  await Promise.all([guest.leave(), late.leave()]);
  const first = await enter("an");
  await first.next("init");
  first.say(other);
  // The new document counts as a commit without an author's `cid`: version 1 becomes 2, so whoever
  // still holds version 1 learns of the change.
  expect(await first.next("commit")).toMatchObject({ v: 2, cid: "" });
  // The right of the first comer is used up, so this one must have no effect.
  first.say({ ...other, doc: "a third", tai: 2 });
  expect(await (await enter("lan")).next("init")).toMatchObject({
    base: "another",
    log: [{ cid: "" }],
  });
});

// biome-ignore format: a table
test.each([
  ["{", "json hỏng"],
  [{ t: "steps", base: 0, steps: Array(1001).fill(0), cid: "c" }, "gói không hợp lệ"],
  [{ t: "steps", base: 0.5, steps: [0], cid: "c" }, "gói không hợp lệ"],
  [{ t: "van-de", id: "v", luongId: "l", canhTranh: {}, deXuat: "d", cid: "c" }, "gói không hợp lệ"],
  [{ t: "vao", phong: "q", tu: 0, token: "" }, "token sai"],
  [{ t: "base", doc: 1, tai: 0 }, "chỉ host đưa base"],
  [{ t: "tro-ly", bat: true }, "chỉ chủ phòng gạt Trợ lý đồng bộ"],
  [{ t: "tra-luot", id: "l", cid: "binh" }, "không phải chủ luồng"],
  [{ t: "fork", ten: "../a", tai: 0 }, "tên nhánh không hợp lệ: ../a"],
  [{ t: "commit-nhanh", ten: "chinh", base: 0, steps: [0], cid: "c" }, "tên nhánh không hợp lệ: chinh"],
  [{ t: "dong-nhanh", ten: "a" }, "nhánh không tồn tại"],
])("a guest's message is refused (%#)", async (message, refusal) => {
  // The guest speaks, since the host may do some of these things. The "van-de" row fails for its
  // missing `khoi`, which may be null but not absent.
  const [, guest] = await pair();
  guest.socket.send(typeof message === "string" ? message : JSON.stringify(message));
  expect((await guest.next("loi")).msg).toBe(refusal);
});

test("a room's token opens no other room", async () => {
  const stranger = await connect(address());
  stranger.say({ t: "vao", phong: "q", tu: 0, token: server.tokenChoPhong("p") });
  // The refused "vao" must leave the connection outside, so that its next message finds no room.
  stranger.say({ t: "chat", noiDung: "a" });
  expect([await stranger.next("loi"), await stranger.next("loi")]).toMatchObject([
    { msg: "token sai" },
    { msg: "chưa vào phòng" },
  ]);
});

test("who a host program has admitted to one room enters no other, whatever the token", async () => {
  const own = new WebSocketServer({ host: "127.0.0.1", port: 0 });
  onTestFinished(() => void own.close());
  await once(own, "listening");
  server.ganKenh(own, { layPhong: () => "p" });
  const member = await connect(address((own.address() as AddressInfo).port));
  // Both tokens are right for their rooms, so only `layPhong` can be the reason why "q" is
  // refused. The same connection may still enter "p" afterwards.
  for (const phong of ["q", "p"])
    member.say({ t: "vao", phong, tu: 0, token: server.tokenChoPhong(phong) });
  await member.next("init");
  expect(member.inbox[0]).toEqual({ t: "loi", msg: "token sai" });
});

test("a turn stays its owner's for the time of grace, and then goes to who waits", async () => {
  await restart({ hanRoiMs: 400 });
  const [host, guest] = await pair();
  const khoi = [{ tu: 1, den: 2 }];
  host.say({ t: "tro-ly", bat: true });
  await guest.next("tro-ly");
  guest.say({ t: "chat", noiDung: "sửa", vai: "lenh", id: "thread-b", cid: "binh" });
  guest.say({ t: "xin-luot", id: "thread-b", khoi, cid: "binh" });
  expect((await guest.next("luot")).ketQua).toBe("cap");
  // The host names the guest's `cid`, but ownership goes by the connection, not by what the
  // message claims.
  host.say({ t: "tra-luot", id: "thread-b", cid: "binh" });
  expect((await host.next("loi")).msg).toBe("không phải chủ luồng");
  host.say({ t: "chat", noiDung: "chiếm", vai: "lenh", id: "thread-b", cid: "an" });
  expect((await host.next("loi")).msg).toBe("không phải chủ luồng");
  // The same range as the guest's, so this turn has to wait.
  host.say({ t: "xin-luot", id: "a", khoi, cid: "an" });
  expect((await host.next("luot")).ketQua).toBe("cho");

  await guest.leave();
  const back = await enter("binh");
  expect(await back.next("init")).toMatchObject({
    soLuong: [{ noiDung: "sửa", trangThai: "dang-chay" }, { trangThai: "moi" }],
    chatLichSu: [{ nguoi: "binh", vai: "lenh" }, { nguoi: "an" }],
  });
  // Longer than the 400 ms of grace: had the return under the same `cid` not ended the countdown,
  // the host would have its turn by now.
  await wait(500);
  expect(host.inbox.filter(({ t }) => t === "luot")).toEqual([]);
  await back.leave();
  expect(await host.next("luot")).toEqual({ t: "luot", id: "a", ketQua: "cap" });
});

test("an issue is settled when all its parties agree; presence goes to the others alone", async () => {
  const [host, guest] = await pair();
  host.say({ t: "hien-dien" });
  host.say({ t: "tro-ly", bat: true });
  host.say({ t: "xin-luot", id: "l", khoi: [], cid: "an" });
  // The parties are named by `cid`, which `enter` makes equal to the name.
  const canhTranh = { an: "x", binh: "y" };
  host.say({ t: "van-de", id: "v", luongId: "l", canhTranh, deXuat: "z", khoi: null, cid: "an" });
  host.say({ t: "dong-thuan", id: "first" });
  expect((await guest.next("van-de")).vanDe).toMatchObject({ chu: "an", cidChu: "an" });
  // The issue is the host's, so this must not end it; otherwise the agreement below could not
  // settle it.
  guest.say({ t: "huy-van-de", id: "v" });
  guest.say({ t: "dong-thuan", id: "last" });
  // Both parties have agreed now. The `id` sent out is that of the agreement that completed the
  // set, not that of the issue.
  expect((await host.next("van-de-du")).id).toBe("last");
  expect((await guest.next("van-de")).vanDe).toBeNull();
  expect(await guest.next("hien-dien")).toMatchObject({ ten: "an", selection: null });
  expect(host.inbox.filter(({ t }) => t === "hien-dien")).toEqual([]);
});

test("a branch takes one commit on a base, is merged, and begins empty under the same name", async () => {
  const graphiti = await scriptedServer(() => 200);
  onTestFinished(graphiti.close);
  await restart({ graphitiMergeUrl: graphiti.url });
  const [host, guest] = await pair();
  const steps = { t: "commit-nhanh", ten: "a:b", base: 0, steps: [1, 2], cid: "c" } as const;
  // The second round forks the merged name again. If the old commits were still there, the branch
  // would start at version 2, and the commit on base 0 would be refused instead of reaching the
  // guest.
  for (let life = 0; life < 2; life++) {
    host.say({ t: "fork", ten: "a:b", tai: 0, doc: "d" });
    host.say({ ...steps, steps: [1, 2] });
    // Also made on base 0, but the commit before it has moved the branch to 0 + 2 = 2, so it is
    // turned down with that version.
    host.say({ ...steps, steps: [3] });
    host.say({ t: "dong-nhanh", ten: "a:b" });
    expect((await host.next("nack-nhanh")).hienTai).toBe(2);
    expect(await guest.next("commit-nhanh")).toMatchObject({ v: 2 });
    await guest.next("nhanh-merge");
  }
  expect(readFileSync(join(khoLog, "p.merge.jsonl"), "utf8").match(/"a:b"/g)).toHaveLength(2);
  // The colon of the name is written as %3a in the file name.
  expect(readFileSync(join(khoLog, "p.n-a%3ab.snap.json"), "utf8")).toContain('"doc":"d"');
  // The merge notice is sent without waiting for it, so it may arrive after "nhanh-merge".
  await expect.poll(() => graphiti.requests.length).toBeGreaterThan(0);
  expect(graphiti.requests[0]?.body).toMatchObject({
    phong: "p",
    nhanh: "a:b",
    tong_hop_luc: null,
  });
});

test("who answers no ping is cut", async () => {
  // Only the interval is faked; sockets and other timers go on in real time. It has to come before
  // `restart`, whose server then sets its heartbeat on the fake clock.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  await restart();
  const [host, guest] = await pair();
  // A paused socket reads nothing, so it never sees the ping and sends no pong.
  host.socket.pause();
  vi.advanceTimersByTime(15_000);
  await once(guest.socket, "ping");
  // The pong goes out ahead of this commit on the same connection, so once the commit is answered
  // the server has noted it. Without this wait the second beat could cut the guest too.
  await commit(guest, 0, "after the pong");
  vi.advanceTimersByTime(15_000);
  // The second beat cuts the host, and the guest moves up as the longest there.
  expect((await guest.next("vai")).vai).toBe("chu");
});
