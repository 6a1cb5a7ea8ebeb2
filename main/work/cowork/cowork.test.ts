/*
 * Drives the cowork channels as a page would, against a gateway and Drive services that are
 * started once for all the tests. The tests share the signed-in session, the saved file and the
 * stubbed gateway address, so their order matters. The first one needs a process in which no local
 * room server runs yet, the third leaves the guest signed in, and the last one points the address
 * elsewhere.
 */
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { coworkMembers } from "../../../bridge/cowork.ts";
import { mainBridge } from "../../../bridge/main.ts";
import type { RoomTicket } from "../../../bridge/records/cowork.ts";
import { startGateway } from "../../../services/gateway/index.ts";
import { registerInvitationChannels } from "../../shell/invitations.ts";
import { createDriveBridge } from "../drive/index.ts";
import { startServices } from "../drive/testing.ts";
import { gatewayRoom } from "./gateway.ts";
import { registerCoworkIpc } from "./index.ts";
import { connect, Editor } from "./testing.ts";

const services = await startServices();
const gateway = await startGateway({
  folder: join(services.folder, "gateway"),
  accountOf: services.accountOf,
  mayWrite: services.site.mayWrite,
});
vi.stubEnv("TAVRI_GATEWAY_URL", gateway.url);
// The gateway goes first, since it was handed the accountOf and mayWrite of the services.
afterAll(async () => {
  await gateway.close();
  await services.close();
});

registerCoworkIpc();
registerInvitationChannels();
const { platform } = services;
const members = { ...coworkMembers, ...mainBridge.members.cowork };
const { page } = platform.windows.create({ title: "", bridge: { kind: "document", members } });
const ask = <T>(channel: string, ...args: unknown[]) =>
  platform.channels.ask<T>(page, `cowork:${channel}`, ...args);

await services.signIn();
const drive = createDriveBridge();
const saved = await drive.luuBytes({ ten: "Đề.md", bytes: Buffer.from("a"), chaId: null });
if (!saved.ok) throw new Error("Drive did not take the file.");
const { entity, path } = saved;
// From here on the path has to lead to its Drive entity: both cowork:moi and cowork:vao-phong look
// it up by path.
drive.dangKyMo(path, entity, saved.fileModified);

test("files of this computer get rooms of one server, with their history and branches", async () => {
  const fork = (room: string) => ask("fork-nhanh", room, "nhap", 1, "doc");
  // These arguments are well formed. The refusal comes from localCoworkServer, which yields
  // nothing until the first cowork:vao-phong has started a server.
  expect(await fork("p")).toMatchObject({ ok: false, error: "tham số sai" });
  await expect(ask("vao-phong", "")).rejects.toThrow("Tệp chưa lưu");
  // Asked at the same time, both calls share one pending start, hence one port; the token belongs
  // to the room and differs.
  const [{ port, phong, token }, other] = await Promise.all([
    ask<RoomTicket>("vao-phong", "/a.md"),
    ask<RoomTicket>("vao-phong", "/b.md"),
  ]);
  expect([other.port === port, other.token === token]).toEqual([true, false]);

  const editor = new Editor("an", []);
  await editor.join(`ws://127.0.0.1:${port}`, phong, token);
  editor.type("step");
  await editor.member?.next("commit");
  expect(await ask("lich-su", phong)).toMatchObject({ snap: null, log: [{ v: 1, nguoi: "an" }] });
  expect(await fork(phong)).toEqual({ ok: true });
  expect(await editor.member?.next("nhanh-moi")).toMatchObject({ ten: "nhap", gocTai: 1 });
  expect(await fork(phong)).toEqual({ ok: false, error: "nhánh đã tồn tại: nhap" });
  await editor.member?.leave();
});

// The rows follow the order of the checks in invite: the typed name, the path, its Drive entity,
// and last the look-up, which the fourth row reaches with "Ai" lowered to "ai".
test.each([
  [path, "minh tran", "Tên đăng nhập/email không hợp lệ"],
  ["", "minh.tran", expect.stringContaining("nhấn Ctrl+S")],
  // There it stays, however often it is saved.
  ["/a.md", "minh.tran", expect.stringContaining("“Lưu vào…”")],
  [path, "Ai", 'Không có ai tên "ai" trong Tavri'],
])("an invitation is refused (%#)", async (duongDan, email, error) => {
  expect(await ask("moi", { duongDan, email })).toEqual({ ok: false, error, code: "WORDED" });
});

test("a colleague who is invited to a file of Drive edits it in the gateway's room", async () => {
  const { url = "", phong, token } = await ask<RoomTicket>("vao-phong", path);
  const host = new Editor("lan", ["đề"]);
  await host.join(url, phong, token);
  // Only the bearer is spoiled; phong and token stay right, and the connection is still refused.
  await expect(connect(url.replace(/bearer=[^&]*/, "bearer=x"))).rejects.toThrow("403");
  // Blanks and capitals are dropped before the look-up, so this invites minh.tran.
  expect(await ask("moi", { duongDan: path, email: " Minh.Tran " })).toEqual({ ok: true });
  expect(await ask("loi-moi")).toEqual({ ok: true, moi: [] });

  // The host's socket stays open across the change of account; what is asked over the channels now
  // counts for the guest.
  await services.signIn("minh.tran");
  await expect(gatewayRoom("another entity")).rejects.toMatchObject({ code: "MAY_NOT_WRITE" });
  const { moi } = await ask<{ moi: { id: string }[] }>("loi-moi");
  expect(moi).toMatchObject([{ entity, tenTep: "Đề.md", chu: "Nguyễn Thị Lan" }]);
  const guest = new Editor("a name of his own", []);
  // The guest takes phong and token from the host's ticket but needs a url of his own, because it
  // carries the bearer of whoever is signed in.
  await guest.join((await gatewayRoom(entity))?.url ?? "", phong, token);
  guest.type("câu 1");
  await host.member?.next("commit");
  expect(host.doc).toEqual(["đề", "câu 1"]);
  // The commit bears the name of the account, not the one the editor gave itself.
  expect(await ask("lich-su", phong)).toMatchObject({
    snap: { doc: ["đề"] },
    log: [{ nguoi: "Trần Văn Minh" }],
  });
  expect(await ask("bo-moi", moi[0]?.id)).toEqual({ ok: true });
  expect(await ask("loi-moi")).toEqual({ ok: true, moi: [] });
});

test("while the gateway is away, a file of Drive has a room on this computer", async () => {
  // With no answer gatewayFetch reports status 0 and gatewayRoom gives null, so the ticket comes
  // from the local server. Its port is a real one, where a gateway ticket has 0.
  vi.stubEnv("TAVRI_GATEWAY_URL", "http://127.0.0.1:2");
  expect((await ask<RoomTicket>("vao-phong", path)).port).toBeGreaterThan(0);
});
