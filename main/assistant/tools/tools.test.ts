/*
 * Runs tools by name through `runTool` against stub services, and checks both the summary for the
 * user and the JSON for the model. The shared environment mixes services that answer with some
 * that report errors, and a test replaces just the services it is about. The failures are in one
 * table; the later tests follow successful calls, with lists cut to their limits and values
 * converted for the model.
 */
import { expect, test, vi } from "vitest";
import { runTool, TOOL_DEFINITIONS } from "./index.ts";
import type { ToolEnvironment } from "./tool.ts";

/**
 * Months count from 0, so this is Monday, 21 December 2026, in local time. The tasks test expects
 * both the date and the weekday from it.
 */
const monday = new Date(2026, 11, 21, 18, 40);
const times = <T>(n: number, item: (i: number) => T) =>
  Array.from({ length: n }, (_, i) => item(i));
/**
 * The spy comes wrapped as a part of an environment, so that a test can pass it to `run` and then
 * look at the call it received.
 */
const answering = (data: unknown) => ({ rilla: vi.fn(async () => ({ ok: true as const, data })) });

const file = (name: string, folder: string, at: number) => ({
  name,
  folder,
  at,
  path: `/${name}`,
  kind: "docs" as const,
  size: 2048,
});
const environment: ToolEnvironment = {
  rilla: async () => ({ ok: false, error: "Chưa nối tới máy chủ Fennik." }),
  // The folder's name is in decomposed form, with its accents as separate marks. A search for the
  // composed "giáo án" finds it only if both sides are brought to one form.
  thuVien: async () => [
    file("cũ.docx", "Giáo án".normalize("NFD"), 1),
    file("giáo án 5A.docx", "", 2),
    file("x", "", 3),
  ],
  drive: {
    san: async () => ({ san: true }),
    // The size of 1536 bytes is one and a half kilobytes, which the Drive test expects to be shown
    // as 2.
    duyet: async ({ tim }) => ({
      hang: tim === "toán" ? [{ id: "f1", ten: "toán", loai: "tep", kichThuoc: 1536 }] : [],
    }),
    chiTiet: async id => ({ id, phienBan: [{ so: 2 }, { so: 1 }] }),
    docChu: async () => ({ text: null, lyDo: "het_quyen" }),
  },
  timWeb: async () => ({ results: [], error: "search: away" }),
  taoTepOffice: async () => ({ ok: true, kind: "sheets", duongDan: "/a.xlsx", tabId: "t1" }),
  // Gives back the `k` that arrived as the only fact, so that a test can see whether the tool
  // passed one on.
  timKienThuc: async ({ k }) => ({ facts: [k ?? "default"], chua_tong_hop: false }),
  bayGio: () => monday,
};

/**
 * `change` replaces whole services, not parts of them: a case that alters one Drive method has to
 * spread `environment.drive` itself. The content is parsed here, so a tool that returned anything
 * but JSON would fail at this point.
 */
async function run(name: string, args: unknown = {}, change: Partial<ToolEnvironment> = {}) {
  const result = await runTool(name, args, { ...environment, ...change });
  return { ...result, content: JSON.parse(result.content) };
}

// Each row holds the tool, its arguments, the changed services, the summary and the reason given
// to the model. Two rows guard less obvious input: "{" is broken JSON and counts as no arguments,
// and "toString" is a name that plain objects inherit, so a careless lookup would find a function
// under it.
test.each<[string, unknown, Partial<ToolEnvironment>, string, string]>([
  ["rilla_doc_viec", {}, {}, "Chưa nối tới máy chủ Fennik.", "Chưa nối tới máy chủ Fennik."],
  [
    "rilla_doc_tin_nhan",
    { kenh: "Group", nhom: " " },
    {},
    "Thiếu tên nhóm",
    'Kênh "Group" bắt buộc phải có tên nhóm. Gọi rilla_ho_so_toi để lấy danh sách nhóm.',
  ],
  [
    "list_library",
    {},
    { drive: { ...environment.drive, san: async () => ({ san: false }) } },
    "Drive chưa sẵn",
    "Drive mạng chưa sẵn.",
  ],
  ["drive_search", {}, {}, "Thiếu từ khoá", "drive_search bắt buộc có tu_khoa."],
  ["read_document", { id: 7 }, {}, "Thiếu id", "read_document bắt buộc có id thực thể Drive."],
  ["web_search", { tu_khoa: "giá vàng" }, {}, "search: away", "search: away"],
  ["search_knowledge", "{", {}, "thiếu câu hỏi", "search_knowledge bắt buộc có query."],
  [
    "tao_tep_office",
    { loai: "pdf" },
    {},
    "loại không hợp lệ",
    "loai phải là sheet, doc hoặc slide.",
  ],
  [
    "thu_vien_ca_nhan",
    {},
    {
      // Here the service throws instead of reporting an error. The user's line gets the prefix
      // "Lỗi:", the model's reason is the bare message.
      thuVien: async () => {
        throw new Error("EACCES");
      },
    },
    "Lỗi: EACCES",
    "EACCES",
  ],
  ["toString", {}, {}, 'Không có công cụ tên "toString"', 'Không có công cụ tên "toString".'],
])("%s %j says why it could not read", async (name, args, change, summary, reason) => {
  const result = await run(name, args, change);
  expect(result.summary).toBe(summary);
  expect(result.content).toEqual({
    doc_duoc: false,
    ly_do: reason,
    nhac: 'KHÔNG được diễn giải thành "không có dữ liệu". Nói đúng lý do này cho người dùng.',
  });
});

test("the notes tools show the model a part and count the whole", async () => {
  // 55 open tasks exceed `LIST_CAP`, so the model gets 40 of them while the totals still say 55.
  // Finished tasks are left out of the counts by state.
  const board = answering({
    Open: times(55, i => ({ title: `việc ${i}`, due_date: "2026-12-22" })),
    Working: [],
    Done: [{ title: "đã xong" }],
  });
  const tasks = await run("rilla_doc_viec", {}, board);
  expect(board.rilla).toHaveBeenCalledWith({
    method: "rilla.api.tasks.board",
    args: { scope: "mine" },
  });
  expect(tasks.summary).toBe("55 việc chưa xong");
  expect(tasks.content).toMatchObject({
    doc_duoc: true,
    hom_nay: "2026-12-21",
    thu_hom_nay: "thứ Hai",
    tong_chua_xong: 55,
    theo_trang_thai: { Open: 55, Working: 0 },
  });
  expect(tasks.content.theo_trang_thai).not.toHaveProperty("Done");
  expect(tasks.content.viec).toHaveLength(40);
  expect(tasks.content.viec[0]).toEqual({
    tieu_de: "việc 0",
    trang_thai: "Open",
    uu_tien: "",
    han: "2026-12-22",
  });

  // Trimmed, the content has 401 characters, one more than `clipText` lets through, so 400 remain
  // and an ellipsis follows.
  const notes = answering([{ title: "a", content: ` ${"x".repeat(401)} `, pinned: 1 }]);
  // Arguments written as markup are texts; only a true boolean asks for the archive.
  const inUse = await run("rilla_doc_ghi_chu", { luu_tru: "true" }, notes);
  expect(notes.rilla).toHaveBeenCalledWith({
    method: "rilla.api.notes.search",
    args: { archived: 0 },
  });
  expect(inUse.content.ghi_chu[0]).toMatchObject({ ghim: true, noi_dung: `${"x".repeat(400)}…` });
  expect((await run("rilla_doc_ghi_chu", { luu_tru: true }, notes)).summary).toBe(
    "1 ghi chú đã lưu trữ",
  );

  // 125 minutes are two hours and five minutes, with the minutes padded to two digits.
  const day = await run("rilla_diem_danh_hom_nay", {}, answering({ worked_minutes: 125 }));
  expect(day.summary).toBe("—, đã làm 2h05");
  const channel = answering([{ owner: "an", creation: "2026", content: "chào" }]);
  expect((await run("rilla_doc_tin_nhan", { kenh: "group" }, channel)).summary).toBe(
    "1 tin trong toàn tổ chức",
  );
  expect((await run("rilla_ho_so_toi", {}, answering({ user: "an@x" }))).content.dang_nhap).toBe(
    "an@x",
  );
});

test("files are found on this computer and on Drive", async () => {
  // The search text is trimmed and lowercased before it is compared. One file matches by its name
  // and one by its folder, and the one with the later `at` comes first.
  const library = await run("thu_vien_ca_nhan", { tu_khoa: " Giáo Án " });
  expect(library.summary).toBe('2 tệp khớp "giáo án"');
  expect(library.content.tep.map(({ ten }: { ten: string }) => ten)).toEqual([
    "giáo án 5A.docx",
    "cũ.docx",
  ]);
  const drive = await run("drive_search", { tu_khoa: "toán" });
  expect(drive.content).toEqual({
    doc_duoc: true,
    tong: 1,
    tu_khoa: "toán",
    tep: [{ id: "f1", ten: "toán", loai: "tep", kb: 2 }],
  });
  const document = await run("read_document", { id: "f1" });
  expect([document.summary, document.content.ly_do]).toEqual(["f1 · 2 bản", "het_quyen"]);
});

test("searches pass on what they found", async () => {
  // Seven results are one more than the tool hands on: the summary counts seven, the list holds
  // six.
  const results = times(7, i => ({ title: `${i}`, url: "u", snippet: "s" }));
  const web = await run("web_search", { query: "q" }, { timWeb: async () => ({ results }) });
  expect([web.summary, web.content.ket_qua.length]).toEqual(["7 nguồn", 6]);
  expect((await run("search_knowledge", { query: "q", k: "3" })).content.facts).toEqual([
    "default",
  ]);
});

test("a new office file takes the turn along to its own assistant", async () => {
  // A blank name is accepted. The opened document is passed on without the `ok` of the service's
  // reply, since `toEqual` would reject the extra field.
  const result = await run("tao_tep_office", { loai: "excel", ten: " " });
  expect(result.summary).toBe("đã mở /a.xlsx");
  expect(result.chuyenSangTaiLieu).toEqual({ kind: "sheets", duongDan: "/a.xlsx", tabId: "t1" });
});

test("the model is told of twelve tools, with the Drive site's name in place", () => {
  expect(TOOL_DEFINITIONS).toHaveLength(12);
  // A placeholder left unfilled, or a missing value written into a text, would show up in the
  // serialized definitions.
  expect(JSON.stringify(TOOL_DEFINITIONS)).not.toMatch(/\{driveHost\}|@|undefined/);
  expect(TOOL_DEFINITIONS[4]?.function.parameters).toMatchObject({ required: ["kenh"] });
});
