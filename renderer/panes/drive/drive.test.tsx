// @vitest-environment jsdom
import { act } from "react";
import { expect, test } from "vitest";
import type {
  DriveFailure,
  DriveItem,
  DriveListing,
  DriveRole,
} from "../../../bridge/records/work.ts";
import type { Answers } from "../../testing/bridge.ts";
import { showPane, t } from "../testing.tsx";
import { failureTexts } from "./dialogs/failure-texts.ts";
import { driveStorageLine, formatDriveDate, formatDriveSize, gigabyte } from "./formats.ts";
import { sortRows } from "./rows.ts";
import { DriveShell } from "./shell.tsx";
import { DriveProvider, useDrive } from "./state.tsx";

/**
 * The id equals the name unless a test sets another, which lets tests name items by their text.
 * The cast covers the fields that are left out.
 */
const item = (ten: string, more: Partial<DriveItem> = {}) =>
  ({ id: ten, ten, loai: "tep", suaLuc: 0, kichThuoc: 0, ...more }) as DriveItem;
/**
 * A listing at the top level, with tong matching the rows given.
 */
const listing = (...hang: DriveItem[]) => ({ duong: [], hang, tong: hang.length });
const usage = { tong: 0, hienHanh: 0, banCu: 0, hanMuc: 0 };
/**
 * The answer of a write that worked. As a function it can stand directly in the table of answers.
 */
const done = () => ({ ok: true, giaTri: null }) as const;

/** The pane's state, for what no control does. */
const seen = {} as { drive: ReturnType<typeof useDrive> };
/**
 * Stores the state on every render, so seen.drive is the latest one. Read it again after each act,
 * as an object kept from before holds old values. It has to stand inside DriveProvider, where
 * useDrive finds its state.
 */
function Watch() {
  seen.drive = useDrive();
  return <DriveShell />;
}

/**
 * Renders the pane with a signed-in role and an empty store. The test's answers are spread last,
 * so they replace the defaults of the same name.
 */
function showDrive(answers: Answers, vaiTro: DriveRole = "thanh-vien") {
  // The administrator test relies on two of these: 20 is the text of a button that it presses, and
  // public links must be on for it to turn them off.
  const chinhSach = {
    soBanToiDa: 20,
    thungRacGiuMs: 0,
    khoaMemHetMs: 0,
    choLinkCongKhai: true,
    quetMaDoc: false,
  };
  return showPane(
    <DriveProvider>
      <Watch />
    </DriveProvider>,
    {
      "drive:trang-thai": () => ({
        san: true,
        giaLap: false,
        truong: "",
        toi: { id: "", hoTen: "", vaiTro },
        dungLuong: usage,
        chinhSach,
      }),
      "drive:duyet": () => listing(),
      ...answers,
    },
  );
}

// 1536 bytes are 1.5 KB and round to 2. 1048575 is one byte short of a megabyte and stays in KB,
// as the unit is chosen before rounding. Gigabytes have a decimal comma, and no decimals when they
// are whole.
test.each([
  [0, "0 B"],
  [1536, "2 KB"],
  [1048575, "1024 KB"],
  [1.5 * gigabyte, "1,5 GB"],
  [10 * gigabyte, "10 GB"],
])("%d bytes are %s", (bytes, text) => {
  expect(formatDriveSize(bytes)).toBe(text);
});

// With nothing taken by older versions, that part of the line is dropped along with its separator.
test.each([
  [1536, "2 KB / 1 GB  ·  phiên bản cũ chiếm 2 KB"],
  [0, "2 KB / 1 GB"],
])("storage of which older versions take %d", (banCu, line) => {
  expect(driveStorageLine({ ...usage, tong: 1536, hanMuc: gigabyte, banCu }, t)).toBe(line);
});

test("days are the calendar's", () => {
  // Now is 3 March at 23:00, since months count from 0. 00:05 on 2 March lies almost 47 hours back
  // and still has to be yesterday, which counting in steps of 24 hours would get wrong.
  const days = [3, 2, 1].map(day =>
    formatDriveDate(+new Date(2026, 2, day, 0, 5), t, new Date(2026, 2, 3, 23)),
  );
  expect(days).toEqual(["Hôm nay 00:05", "Hôm qua 00:05", "01/03/2026"]);
});

test("folders come first, and names go by the Vietnamese alphabet", () => {
  const rows = [
    item("Em"),
    item("Đào", { kichThuoc: 9 }),
    item("Dung"),
    item("Xoài", { loai: "thu-muc" }),
  ];
  // Đ stands between D and E in this alphabet; by character codes "Đào" would come after "Em".
  expect(sortRows(rows, "ten").map(({ ten }) => ten)).toEqual(["Xoài", "Dung", "Đào", "Em"]);
  // The largest file comes first. "Em" and "Dung" are both 0 and keep the order in which they were
  // given, and the folder leads although its size is 0 too.
  expect(sortRows(rows, "dung-luong").map(({ ten }) => ten)).toEqual(["Xoài", "Đào", "Em", "Dung"]);
});

// Figures of 0 stand for what the site did not give. Their line is then empty, which the joined
// text shows as a space at the end for the lock and as two spaces after the title for the full
// store. A lock that ended at 2 is long over and has 0 minutes left.
test.each<[DriveFailure, RegExp]>([
  [
    { ma: 409, nguoiGiuBan: "Minh", banTrenMay: 3, banTrongKho: 4 },
    /Minh đã ghi bản 4.*dựa trên bản 3.*thành bản 5/,
  ],
  [{ ma: 423, nguoiGiu: "Minh", giuTu: 0, hetLuc: 0 }, /chưa ghi vào được\. $/],
  [{ ma: 423, nguoiGiu: "Minh", giuTu: 1, hetLuc: 2 }, /tự hết sau 0 phút/],
  [{ ma: 507, nhomId: null, canThem: 0, conLai: 0 }, /^Hết dung lượng {2}Hạn mức của cả workspace/],
  [{ ma: 403, viSao: "khong-du-quyen" }, /^Không đủ quyền/],
])("the failure %j", (loi, text) => {
  // No ten is passed, so the texts fall back on the name of the person who holds the file or wrote
  // the version.
  expect(failureTexts({ loi, mucId: "" }, t).join(" ")).toMatch(text);
});

test("the answer to an older search never wins", async () => {
  // Holds each request open under its search text, so the test can answer them in an order of its
  // own.
  const waiting = new Map<string, (rows: DriveListing) => void>();
  const { type } = await showDrive({
    "drive:duyet": ({ tim }) => new Promise(answer => waiting.set(tim, answer)),
  });
  for (const text of ["a", "ab"]) await type("[type=search]", text);
  // Answers the newer search first and the older one last, which is when the older rows could
  // replace the newer ones.
  for (const text of ["ab", "a"]) await act(async () => waiting.get(text)?.(listing(item(text))));
  expect(seen.drive.hang).toEqual([item("ab")]);
});

test("a folder opened while another still loads is not put below that one", async () => {
  // The top level answers at once and a folder never does, so both folders are opened while the
  // rows of the top still count.
  const [a, b] = [item("a"), item("b")];
  await showDrive({
    "drive:duyet": ({ thuMucId }) => (thuMucId ? new Promise(() => {}) : listing(a, b)),
  });
  for (const folder of [a, b]) await act(async () => seen.drive.moThuMuc(folder));
  // The path must be b alone. Adding to the path of the folder still loading would give a, then b.
  expect(seen.drive.duong).toEqual([{ id: "b", ten: "b" }]);
});

test("an address that stands in the field is shared when the user is done, and a bare name refused", async () => {
  const { press, type, bridge } = await showDrive({
    "drive:chi-tiet": () => null,
    "drive:chia-se": done,
  });
  await act(async () => seen.drive.moHopThoai({ loai: "chia-se", mucId: "a" }));
  await type("dialog input", "minh");
  await press("Xong");
  // The bare name has sent nothing, and the dialog is still open for the same item.
  expect([seen.drive.hopThoai, bridge.calls("drive:chia-se")]).toMatchObject([{ mucId: "a" }, []]);
  await type("dialog input", "minh@truong.example");
  await press("Xong");
  // The button closes the dialog itself once the address has been accepted.
  expect(seen.drive.hopThoai).toBeNull();
  expect(bridge.calls("drive:chia-se")).toMatchObject([[{ id: "minh@truong.example" }]]);
});

test("a folder that Drive refuses because it is there already shows in the list", async () => {
  // Shared by both answers: the refused request still adds the folder, as if it had been there
  // before. It can reach the list only if the list is read again after the refusal.
  const rows: DriveItem[] = [];
  await showDrive({
    "drive:duyet": () => listing(...rows),
    "drive:tao-thu-muc": ({ ten }) => {
      rows.push(item(ten));
      return { ok: false, loi: { ma: 403, viSao: "loi-khac" } };
    },
  });
  // The result is dropped with void because act expects a callback that resolves to nothing.
  await act(async () => void (await seen.drive.taoThuMuc("Tuần 18")));
  expect(seen.drive.hang).toEqual(rows);
});

test("an upload that fails after the pane was left is still told", async () => {
  // Stays pending until the pane is gone, so the failure arrives with no queue left on screen to
  // show it.
  const upload = Promise.withResolvers<{ ok: false; loi: DriveFailure }>();
  const { press, leave, bridge } = await showDrive({
    "drive:chon-tep": () => [{ ten: "a", soByte: 1, duongDan: "/a" }],
    "drive:tai-len": () => upload.promise,
    "notify:toast": () => {},
  });
  await press("Tải lên");
  // The order matters: the upload must have begun before leaving, and may fail only afterwards.
  leave();
  await act(async () => upload.resolve({ ok: false, loi: { ma: 403, viSao: "mat-mang" } }));
  expect(bridge.calls("notify:toast")).toMatchObject([[{ body: "1 tệp tải lên thất bại" }]]);
});

test("a public link still shows as on when the dialog is opened again, so that it can be ended", async () => {
  const { press, bridge } = await showDrive({ "drive:chi-tiet": () => null, "drive:link": done });
  // The switch is there only once the state of the link is known. Before that the dialog has two
  // buttons instead.
  const toggle = () =>
    act(async () => document.querySelector<HTMLElement>("[type=checkbox]")?.click());
  // The site does not tell whether it is on: whoever wants to be sure turns it off.
  for (const click of [() => press("Tắt"), toggle, toggle]) {
    // The confirmed shares and links outlive a dialog and also a test, so this item has an id that
    // the sharing test does not use.
    await act(async () => seen.drive.moHopThoai({ loai: "chia-se", mucId: "e" }));
    await click();
    await press("Xong");
  }
  // The first round turns the unknown link off by button. The second finds it remembered as off
  // and turns it on, and the third finds it on and turns it off. If it were forgotten on closing,
  // the second and third rounds would find no switch and send nothing.
  expect(bridge.calls("drive:link").flat()).toMatchObject([
    { bat: false },
    { bat: true },
    { bat: false },
  ]);
});

test("an item goes to the trash once, however often it is sent there meanwhile", async () => {
  const { bridge } = await showDrive({ "drive:vao-thung-rac": done });
  // All three are sent within one act, so the second "a" comes while the first is still under way.
  await act(() => Promise.all(["a", "a", "b"].map(seen.drive.vaoThungRac)));
  expect(bridge.calls("drive:vao-thung-rac")).toEqual([["a"], ["b"]]);
});

test("a conflict is written over on request, and a lock without a tab is given back", async () => {
  // Restoring a version is just the means to raise a conflict here. The null from doctabs:open
  // stands for a file that got no tab.
  const { press, text, bridge } = await showDrive({
    "drive:khoi-phuc-ban": () => ({
      ok: false,
      loi: { ma: 409, nguoiGiuBan: "Minh", banTrenMay: 1, banTrongKho: 1 },
    }),
    "drive:ghi-ban": done,
    "drive:mo-tep": () => ({ ok: true, giaTri: { path: "/a.XLSM", fileModified: null } }),
    "doctabs:open": () => null,
  });
  await act(() => seen.drive.khoiPhucBan("e", 1));
  await press("Ghi đè");
  // Overwriting goes to the item that the failure names, without the user choosing it again.
  expect(bridge.calls("drive:ghi-ban")).toEqual([[{ mucId: "e" }]]);
  expect(text()).not.toContain("Xung đột");
  await act(() => seen.drive.moTep(item("a.XLSM")));
  // The capital extension still leads to the sheets. As no tab came of it, the lock is given back
  // by the item's id.
  expect([bridge.calls("doctabs:open"), bridge.calls("drive:nho-khoa")]).toEqual([
    [["sheets", "/a.XLSM"]],
    [["a.XLSM"]],
  ]);
});

test("a file that a colleague has open can be read", async () => {
  // Refuses unless the file is asked for with the intent "read", so the path below can only come
  // from the second attempt.
  const { press, text, bridge } = await showDrive({
    "drive:mo-tep": (_, intent) =>
      intent === "read"
        ? { ok: true, giaTri: { path: "/a.xlsx", fileModified: null } }
        : { ok: false, loi: { ma: 423, nguoiGiu: "Minh", giuTu: 0, hetLuc: 0 } },
    "doctabs:open": () => "t",
  });
  await act(() => seen.drive.moTep(item("a.xlsx")));
  await press("Mở để xem");
  expect(bridge.calls("doctabs:open")).toEqual([["sheets", "/a.xlsx"]]);
  // Opening the file for reading has to clear the failure as well, or its dialog would stay in
  // front.
  expect(text()).not.toContain("khoá");
});

test("an administrator reads the tables and changes quota, policy and people", async () => {
  // 8 of 10 GB is enough to be marked as nearly full, and 1200 files show how thousands are
  // grouped.
  const group = {
    id: "g",
    ten: "Tổ Toán",
    soNguoi: 2,
    dungLuong: 8 * gigabyte,
    hanMuc: 10 * gigabyte,
    soTep: 1200,
  };
  const { press, type, button, text, bridge } = await showDrive(
    {
      "drive:danh-ba": () => ({
        nguoi: [
          {
            id: "l",
            hoTen: "Lan",
            email: "lan@a.vn",
            vaiTro: "chi-xem",
            tenNhom: [],
            trangThai: "da-khoa",
          },
        ],
        nhom: [group],
      }),
      "drive:luu-tru": () => ({
        dungLuong: { ...usage, tong: 8, banCu: 2 },
        soTep: 0,
        themMoi30Ngay: 0,
        soNhomCoDuLieu: 0,
        soNhom: 0,
        chiemNhieu: [],
      }),
      "drive:nhat-ky": () =>
        ["doi-ten", "viec-la"].map(hanhDong => ({
          luc: 0,
          nguoi: "",
          hanhDong,
          doiTuong: "",
          chiTiet: "",
        })),
      "drive:dat-han-muc": done,
      "drive:chinh-sach": done,
    },
    "quan-tri",
  );
  await act(async () => seen.drive.datTab("quan-tri"));
  // The text of the cells runs together. The dash stands for the empty list of groups.
  expect(text()).toContain("Lanlan@a.vnChỉ xem—đã khoá");
  await press("Thêm người");
  // The leading space and the capitals must not hide that this address is taken.
  await type("[type=email]", " LAN@a.vn");
  expect(text()).toContain("Email này đã có");
  await press("Huỷ");

  await press("Nhóm");
  expect(text()).toContain("10 GB — sắp đầySửa1.200");
  // "1,5" is read with a decimal comma as 1.5 GB, and 0 takes the limit away, which is sent as
  // null.
  for (const value of ["1,5", "0"]) {
    await press("Sửa");
    await type("dialog input", value);
    await press("Lưu");
  }
  expect(bridge.calls("drive:dat-han-muc").flat()).toEqual([
    { nhomId: "g", hanMuc: 1.5 * gigabyte },
    { nhomId: "g", hanMuc: null },
  ]);

  await press("Chính sách");
  await press("20 bản");
  // Keeping 0 versions is no valid policy, so the button for saving stays disabled.
  await type("dialog input", "0");
  expect(button("Lưu").disabled).toBe(true);
  await press("Huỷ");
  await press("Bật");
  await press("Tắt link công khai");
  // Exactly one call: the cancelled number sent nothing, and the links were ended after the
  // confirmation.
  expect(bridge.calls("drive:chinh-sach")).toEqual([[{ choLinkCongKhai: false }]]);
  await press("Lưu trữ");
  // Older versions take 2 of the 8 bytes in use, which is 25%.
  expect(text()).toContain("phiên bản cũ chiếm 25%");
  await press("Nhật ký");
  // An action with no text of its own is shown by its raw name instead of being left out.
  expect(text()).toMatch(/Đổi tên.*viec-la/);
});

test("the picker saves over the file of that name, in the folder that it shows", async () => {
  // The file's id differs from its name, so the test tells which of the two is sent. The top level
  // holds the folder alone, so the file is found only after entering it.
  const { press, bridge } = await showDrive({
    "drive:duyet": ({ thuMucId }) =>
      listing(thuMucId ? item("a.md", { id: "e" }) : item("Đề", { loai: "thu-muc" })),
    "drive:ghi-ban": done,
  });
  await act(async () =>
    seen.drive.moHopThoai({ loai: "chon-tep", che: "luu", ten: "a.md", soByte: 1 }),
  );
  // Entering the folder must keep the name that the dialog was opened with, as nothing is typed
  // before saving.
  await press("Đề");
  await press("Lưu");
  expect([bridge.calls("drive:ghi-ban"), seen.drive.hopThoai]).toEqual([[[{ mucId: "e" }]], null]);
});
