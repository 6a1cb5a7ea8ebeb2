/*
 * Gives the model two tools that work on the user's own computer: one lists the files of the
 * personal library, the other creates an Office file and opens it in a tab. Both act through the
 * functions of the environment passed to `run`, so neither touches the disk by itself. What they
 * return pairs a short summary with data for the model, and the creating tool adds the opened tab
 * as a separate field.
 */
import { officeKindOf } from "../../shell/tabs/office-kind.ts";
import { weekdayDateTime } from "../local-time.ts";
import { type AssistantTool, failed, givenText, LIST_CAP, read, textOf } from "./tool.ts";

export const personalLibrary: AssistantTool = {
  name: "thu_vien_ca_nhan",
  label: "Đọc thư viện tài liệu trên máy",
  description:
    'Tài liệu trong thư mục lưu mặc định trên MÁY của người dùng (không cần máy chủ). Dùng cho "tôi có tệp nào về…", "tệp nào mới sửa gần đây". Chỉ trả tên/loại/kích thước/ngày sửa — KHÔNG đọc nội dung bên trong tệp.',
  properties: {
    tu_khoa: {
      type: "string",
      description: "Lọc theo tên tệp hoặc tên thư mục, không phân biệt hoa thường.",
    },
  },
  async run(args, { thuVien }) {
    // The keyword and the file names go through the same `comparable`, so "ĐỀ" finds "Đề toán.md".
    // An empty filter is part of every name and lets all files through.
    const filter = comparable(givenText(args.tu_khoa));
    const files = (await thuVien())
      .filter(({ name, folder }) => comparable(`${name} ${folder}`).includes(filter))
      .sort((a, b) => b.at - a.at);
    // `tong` counts every match, while `tep` stops at `LIST_CAP`; because the newest come first,
    // the cut drops the oldest. Sizes are rounded to whole kilobytes: 1536 bytes show as 2, 500
    // bytes as 0.
    return read(`${files.length} tệp${filter ? ` khớp "${filter}"` : ""}`, {
      tong: files.length,
      tu_khoa: filter || null,
      nhac: "Chỉ là danh mục tệp; nội dung bên trong CHƯA được đọc.",
      tep: files.slice(0, LIST_CAP).map(({ name, folder, kind, size, at }) => ({
        ten: name,
        thu_muc: folder,
        loai: kind,
        kb: Math.round(size / 1024),
        sua_luc: weekdayDateTime(at),
      })),
    });
  },
};

/** Some systems store the accents of a name as letters of their own. */
const comparable = (text: string) => text.normalize("NFC").toLowerCase();

export const createOfficeFile: AssistantTool = {
  name: "tao_tep_office",
  label: "Đang tạo tệp Office",
  description:
    "Tạo tệp Office (bảng tính / văn bản / trình chiếu) rồi mở tab Telvo. Bắt buộc khi người dùng nhờ viết vào file sheet, tạo bảng tính, tạo file docx/pptx. Tự lưu mặc định vào Tài liệu trên KORVO Drive. Không dùng để sửa Rilla. Sau khi gọi, agent của tệp sẽ ghi nội dung — đừng viết bảng markdown thay thế.",
  properties: {
    loai: {
      type: "string",
      enum: ["sheet", "doc", "slide"],
      description: "sheet = bảng tính .xlsx; doc = văn bản .docx; slide = trình chiếu .pptx.",
    },
    ten: { type: "string", description: "Tên tệp, không cần đuôi. Bỏ trống thì đặt tên mặc định." },
  },
  required: ["loai"],
  async run(args, { taoTepOffice }) {
    const loai = textOf(args.loai);
    // The `enum` above only informs the model, and `runTool` passes arguments on without comparing
    // them to it, so the kind has to be checked here before anything is created.
    if (!officeKindOf(loai))
      return failed("loại không hợp lệ", "loai phải là sheet, doc hoặc slide.");
    const ten = givenText(args.ten);
    // An empty name is left out altogether, so that the callee's own default applies.
    const opened = await taoTepOffice({ loai, ...(ten ? { ten } : {}) });
    if (!opened.ok) return failed(opened.loi);
    const { kind, duongDan, tabId } = opened;
    const opening = read(`đã mở ${duongDan || kind}`, {
      chuyen_sang_tai_lieu: true,
      kind,
      duong_dan: duongDan,
      tab_id: tabId,
      nhac: "Đã mở tab. Agent tài liệu sẽ ghi nội dung. Đừng viết bảng markdown thay thế.",
    });
    // The outcome carries the tab beside the model's data, and `runTool` spreads it into its
    // result, so the caller gets path and tab id without parsing the content.
    return { ...opening, chuyenSangTaiLieu: { kind, duongDan, tabId } };
  },
};
