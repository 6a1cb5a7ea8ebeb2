/*
 * Gives the model tools that read the network Drive: two that list files and one that reads a
 * single document. Each asks `notReady` before any other Drive call and returns its refusal as the
 * outcome. The two listing tools share `browse` and differ only in whether a keyword is required.
 * Errors thrown by the Drive bridge are not caught here; `runTool` turns them into a failed
 * result.
 */
import { brand } from "../../common/brand.ts";
import {
  type AssistantTool,
  failed,
  givenText,
  LIST_CAP,
  read,
  type ToolArgs,
  type ToolEnvironment,
  type ToolOutcome,
} from "./tool.ts";

/**
 * Worked out once during load for the description of `list_library`; an address that `URL` cannot
 * parse would stop this module from loading.
 */
const driveHost = new URL(brand.driveSite).host;

/** The reason why Drive cannot be read now, or nothing. */
async function notReady({ drive }: ToolEnvironment): Promise<ToolOutcome | undefined> {
  // Drive's own message serves both as the summary and as the reason for the model; the fixed
  // words step in only when it is empty.
  const state = await drive.san();
  if (state.san) return undefined;
  return failed(state.thongDiep || "Drive chưa sẵn", state.thongDiep || "Drive mạng chưa sẵn.");
}

async function browse(
  args: ToolArgs,
  environment: ToolEnvironment,
  needsKeyword: boolean,
): Promise<ToolOutcome> {
  // Readiness comes before the keyword check, so a user who is not signed in hears about that
  // first, even when the keyword is missing too.
  const refusal = await notReady(environment);
  if (refusal) return refusal;
  const tim = givenText(args.tu_khoa);
  if (needsKeyword && !tim) return failed("Thiếu từ khoá", "drive_search bắt buộc có tu_khoa.");
  // Nothing is filtered on this side: the keyword travels with the request, and what comes back
  // counts as the matches.
  const { hang } = await environment.drive.duyet({ tab: "kho", thuMucId: null, tim });
  // An unknown size stays null instead of turning into 0 KB.
  return read(`${hang.length} mục trên Drive`, {
    tong: hang.length,
    tu_khoa: tim || null,
    tep: hang.slice(0, LIST_CAP).map(({ id, ten, loai, kichThuoc }) => ({
      id,
      ten,
      loai,
      kb: kichThuoc == null ? null : Math.round(kichThuoc / 1024),
    })),
  });
}

export const listLibrary: AssistantTool = {
  name: "list_library",
  label: "Đọc danh sách Drive mạng",
  description: `Liệt kê tệp trên KORVO Drive mạng (${driveHost}), không phải thư mục trên đĩa. Dùng khi hỏi "Drive có gì", "tài liệu trên Drive của trường".`,
  properties: {
    tu_khoa: { type: "string", description: "Lọc theo tên tệp, không phân biệt hoa thường." },
  },
  run: (args, environment) => browse(args, environment, false),
};

export const driveSearch: AssistantTool = {
  name: "drive_search",
  label: "Tìm trên Drive mạng",
  description:
    "Tìm tệp trên KORVO Drive mạng theo từ khoá. Khác thu_vien_ca_nhan: đây là máy chủ trường, không phải đĩa máy.",
  properties: { tu_khoa: { type: "string", description: "Từ khoá tên tệp." } },
  required: ["tu_khoa"],
  // `required` only tells the model; the `true` makes `browse` refuse a call that still comes
  // without a keyword.
  run: (args, environment) => browse(args, environment, true),
};

export const readDocument: AssistantTool = {
  name: "read_document",
  label: "Đọc tệp Drive mạng",
  description:
    "Đọc siêu dữ liệu, phiên bản, và chữ của MỘT tệp Drive (id thực thể Frappe). Không suy quan hệ với kho cũ.",
  properties: { id: { type: "string", description: "Id thực thể Drive (Frappe)." } },
  required: ["id"],
  async run(args, environment) {
    const id = givenText(args.id);
    if (!id) return failed("Thiếu id", "read_document bắt buộc có id thực thể Drive.");
    const refusal = await notReady(environment);
    if (refusal) return refusal;
    const { phienBan } = await environment.drive.chiTiet(id);
    // A text that cannot be had comes back as a reason in `lyDo`, as when the gateway is out of
    // reach, so the versions read before it still get to the model.
    const { text, lyDo } = await environment.drive.docChu(id);
    return read(`${id} · ${phienBan.length} bản`, {
      id,
      so_ban: phienBan.length,
      phien_ban: phienBan.slice(0, LIST_CAP),
      text: text ?? null,
      ly_do: lyDo ?? null,
    });
  },
};
