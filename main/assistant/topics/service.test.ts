/*
 * Runs the topic service as a whole against a scripted HTTP gateway, a temporary folder and a
 * clock that moves only when a test moves it. Most tests play turns: chuanBiGui places the
 * question, an optional callback acts while the turn is under way, and ghiXong stores question and
 * answer. The replies table decides what the gateway says, so tests change it between turns to
 * steer decisions. Closing the service and opening it again on the same folder stands for a
 * restart.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { setImmediate } from "node:timers/promises";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ChatRequest } from "../../../bridge/records/chat.ts";
import type { TopicService } from "../../common/shell/topic-service.ts";
import { type ScriptedServer, scriptedServer } from "../testing.ts";
import { createTopicService } from "./service.ts";
import { UnsentChanges } from "./unsent-changes.ts";

const minute = 60_000;
const start = Date.UTC(2026, 8, 1, 8);

/** A gateway whose answers the test sets, and what it was asked. */
const pushes = vi.hoisted((): Promise<unknown>[] => []);
vi.mock(import("./sync.ts"), async original => {
  const sync = await original();
  const createTopicSync: typeof sync.createTopicSync = (store, thread, now, push, ...rest) => {
    const watched: typeof push = snapshot => {
      const pushing = push(snapshot);
      pushes.push(pushing);
      return pushing;
    };
    return sync.createTopicSync(store, thread, now, watched, ...rest);
  };
  return { ...sync, createTopicSync };
});

let gateway: ScriptedServer;
let replies: Record<string, object>;
let folder: string;
let clock: number;
let service: TopicService;

beforeEach(async () => {
  replies = {};
  clock = start;
  folder = mkdtempSync(join(tmpdir(), "tavri-topic-service-"));
  // A request without an entry gets 503. Embedding and classifier then count as giving no answer,
  // and the decision falls back to shared words and, without a clear verdict, to the open topic.
  gateway = await scriptedServer(({ name }) => replies[name] ?? 503);
  service = await openService();
});
afterEach(() => {
  // The service closes first, while its gateway and its folder still exist.
  service.dongApp();
  gateway.close();
  rmSync(folder, { recursive: true, force: true });
});

function openService(): Promise<TopicService> {
  return createTopicService({
    docGatewayUrl: () => gateway.url,
    authHeader: () => ({ Authorization: "Bearer token" }),
    userAgent: () => "Tavri/test",
    duongDanUserData: folder,
    bayGio: () => clock,
  });
}

const asked = (message: string, more: Partial<ChatRequest> = {}): ChatRequest => ({
  message,
  attachments: [],
  model_alias: "pirro",
  scope: { org: true, personal: true, company: true },
  ...more,
});

/** The topics that the gateway was sent, also while it refused them. */
const pushed = () => gateway.asked("POST /v1/pirro/chu-de").map(({ body }) => body);

/** One whole turn; `during` stands for what the gateway says before the answer ends. */
async function turn(message: string, during?: (requestId: string) => void) {
  // Question and answer are one second apart, and so are turns. The first question is at start +
  // 1000, its answer at start + 2000 and the second question at start + 3000. The request id comes
  // from the clock, so it differs from turn to turn.
  clock += 1000;
  const requestId = `req_${clock}`;
  const body = await service.chuanBiGui(requestId, asked(message));
  during?.(requestId);
  clock += 1000;
  return {
    body,
    event: service.ghiXong(requestId, { message_id: `m_${clock}` }, `re: ${message}`),
  };
}
const embedding = (...values: number[]) => {
  replies["POST /v1/embed"] = { data: [{ embedding: values }] };
};
const sameTopic = (verdict: boolean) => {
  replies["POST /v1/chat/phan-loai-chu-de"] = { cung_chu_de: verdict };
};
const storedIn = (topicId: string) => service.tinChuDe(topicId).map(({ noiDung }) => noiDung);

test("the first message opens the first topic; the next one goes with its context", async () => {
  const first = await turn("Soạn đề toán lớp 5");
  // The context is built before the question is stored, so the first one is empty. The gateway
  // gives no verdict here, hence no reason for a cut.
  expect(first.body).toMatchObject({ chu_de_id: "cd_goc", mo_chu_de: false, ngu_canh: [] });
  expect(first.event).toEqual({
    chu_de_id: "cd_goc",
    mo_chu_de: false,
    cat_boi: null,
    tai_luc: start + 1000,
    tin_user_id: `u_${(start + 1000).toString(36)}`,
    ten_chu_de: "",
  });
  // Four characters are below the limit of 10, so this message stays without an embedding or a
  // classifier.
  const second = await turn("thêm");
  expect(second.body.ngu_canh).toEqual([
    { role: "user", content: "Soạn đề toán lớp 5" },
    { role: "assistant", content: "re: Soạn đề toán lớp 5" },
  ]);
  // One millisecond after the second question: that question is included, its answer at start +
  // 4000 is not. The newest comes first.
  expect(service.tinCu(start + 3001).map(({ noiDung }) => noiDung)).toEqual([
    "thêm",
    "re: Soạn đề toán lớp 5",
    "Soạn đề toán lớp 5",
  ]);
});

test("a blank message stays outside the topics", async () => {
  const { body, event } = await turn("  ");
  expect([body, event]).toEqual([asked("  "), null]);
});

test("a new subject cuts the open topic, and a message can return to it", async () => {
  // The topic has no centroid yet, so the message stays whatever its embedding and gives the topic
  // its first one.
  embedding(1, 0);
  await turn("Soạn đề toán lớp 5");
  // This vector is at a right angle to the first, which puts the message under the 0.45 needed to
  // stay. No recent topic can take it, so the classifier's false opens a new one.
  embedding(0, 1);
  sameTopic(false);
  const cut = await turn("Lịch họp phụ huynh tuần sau");
  expect(cut.body).toMatchObject({
    mo_chu_de: true,
    cat_boi: "noi_dung",
    ngu_canh: [{ role: "user", content: "Chủ đề trước: (chủ đề trước)" }],
  });
  expect(cut.event?.ten_chu_de).toBe("Lịch họp phụ huynh tuần sau");
  expect(service.danhSachChuDe().map(({ trangThai }) => trangThai)).toEqual(["dang_mo", "da_dong"]);

  // Close to the first topic and far from the open one, so the first topic becomes the candidate.
  // It still takes the message only because the classifier now answers true.
  embedding(1, 0.1);
  sameTopic(true);
  const back = await turn("Thêm hai câu phân số vào đề");
  expect(back.event).toMatchObject({ chu_de_id: "cd_goc", mo_chu_de: false, cat_boi: "noi_dung" });
  // Returning to a closed topic does not reopen it: the later topic stays the open one.
  expect(service.chuDeDangMo()?.chuDeId).toBe(cut.body.chu_de_id);
});

test("the gateway can declare the new topic itself", async () => {
  await turn("Soạn đề toán lớp 5");
  // The message was placed in the open topic when it was sent. The declaration arrives before the
  // answer ends, so the event names another topic than the request did.
  const { event } = await turn("Chuyện khác hẳn đây", id => service.khaiChuDeMoi(id));
  expect(event).toMatchObject({ mo_chu_de: true, cat_boi: "model_chinh" });
  expect(event?.chu_de_id).toMatch(/^cd_.*_t3b$/);
  expect(service.danhSachChuDe()).toMatchObject([
    { trangThai: "dang_mo" },
    { trangThai: "da_dong" },
  ]);
});

test("the gateway's commands arrange the topics and say what they did", async () => {
  await turn("một");
  await turn("hai");
  // Stored so far are two questions and two answers; index 2 is the question “hai”, where the
  // split begins.
  const anchor = service.tinChuDe("cd_goc")[2]?.id;
  const said: string[] = [];
  const command = (commands: unknown) => (id: string) =>
    said.push(...service.nhanLenhChuDe(id, commands).map(({ ok, nhat_ky }) => `${ok} ${nhat_ky}`));

  // The split moves two stored messages. The question “ba” is still under way and is stored in the
  // new topic when its turn ends.
  await turn("ba", command(JSON.stringify({ lenh: "tach_chu_de", tu_tin: anchor })));
  const split = service.danhSachChuDe()[0]?.chuDeId ?? "";
  expect(storedIn("cd_goc")).toEqual(["một", "re: một"]);
  expect(storedIn(split)).toEqual(["hai", "re: hai", "ba", "re: ba"]);

  const opened = { lenh: "mo_chu_de", ten: " A " };
  // The name is trimmed, an empty one gets a substitute, and the unknown command leaves no entry
  // in the log. With the first topic and the split one that makes four topics.
  await turn("bốn", command([opened, { ...opened, ten: "" }, { lenh: "xoa_het" }]));
  expect(service.chuDeDangMo()?.ten).toBe("(không tên)");
  expect(service.danhSachChuDe()).toHaveLength(4);

  // The merge happens during the turn, so “năm” and its answer land in the topic that was merged
  // into.
  await turn("năm", command([{ lenh: "gop_chu_de", tu: split, vao: "cd_goc" }]));
  expect(storedIn("cd_goc")).toEqual([
    "một",
    "re: một",
    "hai",
    "re: hai",
    "ba",
    "re: ba",
    "năm",
    "re: năm",
  ]);
  const closing = { lenh: "dong_chu_de", ket_luan: "xong" };
  // The number among the ids is passed over, which is why the log speaks of one message.
  const moving = { lenh: "di_chuyen_tin", ids: [anchor, 7], chu_de: split };
  command([{ lenh: "doi_ten_chu_de", ten: "Mới" }, closing, moving])("");
  command("not JSON")("");
  // Several topics can be open at once, so closing is repeated until none is left. These calls
  // bypass the helper and add nothing to the expected log. They also show that a bare object is
  // accepted as well as a list or a JSON string.
  while (service.chuDeDangMo()) service.nhanLenhChuDe("", { lenh: "dong_chu_de" });
  command([{ lenh: "dong_chu_de" }, { lenh: "gop_chu_de", tu: split }])("");

  expect(said).toEqual([
    `true Pirro tách 2 tin thành chủ đề mới “${split}”`,
    "true Pirro mở chủ đề mới “A”",
    "true Pirro mở chủ đề mới “(không tên)”",
    "true Pirro gộp “hai” vào “cd_goc”",
    "true Pirro đặt lại tên chủ đề thành “Mới”",
    "true Pirro đóng chủ đề “Mới” — xong",
    "true Pirro dời 1 tin vào “hai”",
    "false Pirro định đóng chủ đề nhưng không có chủ đề đang mở",
    "false Pirro định gộp chủ đề nhưng thiếu một phía",
  ]);
});

// The clock stands still, so both questions ask for the same id. The second finds it held by the
// turn under way and takes the next number. The order within one moment is left open, hence the
// sorting.
test("two turns of one moment are both stored", async () => {
  await Promise.all(["một", "hai"].map(text => service.chuanBiGui(text, asked(text))));
  service.ghiXong("một", {}, "1");
  service.ghiXong("hai", {}, "2");
  expect(storedIn("cd_goc").sort()).toEqual(["1", "2", "hai", "một"]);
});

test("topics are pushed when due, kept for later when the gateway is away, and pulled", async () => {
  /** Pushes run in the background, and what is due depends on how the last one has ended. */
  const pushesEnd = async () => {
    // Taking the promises out leaves the list ready for the next wait; allSettled is needed
    // because a refused push rejects. The extra turn of the event loop lets the service handle the
    // outcome before the test goes on.
    await Promise.allSettled(pushes.splice(0));
    await setImmediate();
  };
  await turn("một");
  await pushesEnd();
  // The gateway was away: the next turn pushes at once.
  replies["POST /v1/pirro/chu-de"] = {};
  await turn("hai");
  await pushesEnd();
  expect(pushed().at(-1)).toMatchObject({
    chu_de_id: "cd_goc",
    trang_thai: "dang_mo",
    giai_quyet: false,
    phien: 3,
  });
  // The refused push lost nothing: the messages of the first turn go out with those of the second.
  expect(
    pushed()
      .at(-1)
      .tin.map((said: { noi_dung: string }) => said.noi_dung),
  ).toEqual(["một", "re: một", "hai", "re: hai"]);
  expect(pushed().at(-1).thiet_bi).toMatch(/^tb_/);

  const before = pushed().length;
  // After a successful push four more turns stay local, and the fifth makes the next push due.
  for (const text of ["ba", "bốn", "năm", "sáu"]) await turn(text);
  await pushesEnd();
  expect(pushed()).toHaveLength(before);
  await turn("bảy");
  await pushesEnd();
  expect(pushed()).toHaveLength(before + 1);

  const received = {
    id: "other",
    vai: "user",
    noi_dung: "từ máy khác",
    tai_luc: 1,
    mo_chu_de: true,
  };
  // Malformed entries must not keep the good ones out: this message is stored with an empty text,
  // and the topic without an id does not stop the pull.
  const strange = { id: "odd", noi_dung: 7, tai_luc: 1e18 };
  replies["GET /v1/pirro/chu-de"] = {
    data: [
      {
        chu_de_id: "cd_goc",
        ten: "Đổi tên",
        phien: 1,
        giai_quyet: true,
        tin: [received, strange, null],
      },
      { ten: "no id" },
    ],
  };
  service.dongApp();
  service = await openService();
  // The pull runs after the service has opened, so its result has to be polled for. The pulled
  // phien of 1 does not lower the stored one, which is 5.
  await expect.poll(() => service.danhSachChuDe()[0]?.ten).toBe("Đổi tên");
  expect(service.danhSachChuDe()).toMatchObject([{ giaiQuyet: 1, phien: 5 }]);
  expect(storedIn("cd_goc")).toEqual(expect.arrayContaining(["từ máy khác", "", "bảy"]));
});

test("a pulled topic does not undo changes that the gateway has not had yet", async () => {
  await turn("một");
  service.nhanLenhChuDe("", [{ lenh: "doi_ten_chu_de", ten: "Mới" }, { lenh: "dong_chu_de" }]);
  service.dongApp();
  const pull = async (ten: string) => {
    const topic = { chu_de_id: "cd_goc", ten, trang_thai: "dang_mo", tin: [{ id: ten }] };
    replies["GET /v1/pirro/chu-de"] = { data: [topic] };
    service = await openService();
    // The pulled message has the topic's name as its id. Waiting for it proves that the pull was
    // taken in even where the name is refused, so the check that follows cannot pass too early.
    await expect.poll(() => service.tinChuDe("cd_goc").map(({ id }) => id)).toContain(ten);
    return service.danhSachChuDe();
  };
  replies["POST /v1/pirro/chu-de"] = {};
  const changed = { ten: "Mới", trangThai: "da_dong" };
  expect(await pull("Cũ")).toMatchObject([changed]);
  // A fresh reader sees what is in the folder, not the service's memory. The second pull may
  // rename the topic only once the local changes have been sent, so the test waits for that.
  await expect.poll(() => new UnsentChanges(join(folder, "chu-de")).topics.size).toBe(0);
  expect(pushed().at(-1)).toMatchObject({ ten: "Mới", trang_thai: "da_dong" });

  service.dongApp();
  expect(await pull("Từ máy khác")).toMatchObject([{ ten: "Từ máy khác" }]);
});

test("after a long pause the classifier decides, and its silence keeps the topic", async () => {
  await turn("một câu hỏi về đề toán");
  // With the second that the turn adds, the silence is 1,201,000 ms against a limit of 900,000.
  // The classifier is asked before length or embedding count, and only an explicit false cuts the
  // topic.
  clock += 20 * minute;
  expect((await turn("và đây là câu tiếp theo")).body.mo_chu_de).toBe(false);
  clock += 20 * minute;
  sameTopic(false);
  expect((await turn("còn đây là chuyện khác")).body).toMatchObject({ cat_boi: "thoi_gian" });
});

test("a turn that cannot be stored, as on a full disk, is stored with the next one", async () => {
  const other = new DatabaseSync(join(folder, "chu-de", "chu-de.sqlite"));
  // The second connection takes the write lock after the question has been placed, so only the
  // storing at the end of the turn is refused.
  const refused = await turn("Một", () => other.exec("BEGIN IMMEDIATE"));
  expect(refused.event).toBeNull();
  other.exec("ROLLBACK");
  other.close();
  await turn("Hai");
  // The last answer has the time of the clock itself, so the bound is one above it. The delayed
  // messages keep their own times and sort before the later turn.
  expect(service.tinCu(clock + 1).map(({ noiDung }) => noiDung)).toEqual([
    "re: Hai",
    "Hai",
    "re: Một",
    "Một",
  ]);
});
