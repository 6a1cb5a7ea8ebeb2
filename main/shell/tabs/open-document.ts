import { existsSync } from "node:fs";
import type { DocumentKind } from "../../../bridge/records/documents.ts";
import { kindOfFile } from "../../common/file-types.ts";
import type { DocumentTabs } from "../../common/shell/document-tabs.ts";
import { shell } from "../../common/shell/state.ts";
import { resolveSidecarPath } from "../../sheets/sidecar/path.ts";
import { showNotice } from "./notices.ts";

/** Opens a document, or a blank one, in the main window and gives its tab; tells the user when that cannot be. */
export function openDocument(
  kind: DocumentKind,
  path?: string,
  options?: Parameters<DocumentTabs["open"]>[2],
): string | null {
  if (!canOpen(kind, path !== undefined)) return null;
  return shell.tabs?.open(kind, path, options) ?? null;
}

/** Opens a file in the tab of its kind. False when its extension is unknown or it cannot be opened. */
export function openPathInTab(
  path: string,
  options?: Parameters<DocumentTabs["open"]>[2],
): boolean {
  const kind = kindOfFile(path);
  return kind !== undefined && openDocument(kind, path, options) !== null;
}

/** Whether this build opens documents of the kind. The user is told when it does not. */
export function canOpen(kind: DocumentKind, withFile: boolean): boolean {
  if (kind === "sheets" && withFile && sidecarMissing()) {
    showSidecarMissing();
    return false;
  }
  return true;
}

/** Whether the program that reads and writes workbooks is missing. */
export function sidecarMissing(): boolean {
  return !existsSync(resolveSidecarPath());
}

function showSidecarMissing(): void {
  showNotice({
    kind: "warning",
    title: "Chưa mở được bảng tính",
    message: "Bản dựng này thiếu xlsx-sidecar.exe",
    detail: `Phần bảng tính đọc và ghi tệp .xlsx qua một chương trình phụ mà bản dựng này không có. Bảng tính trắng vẫn dùng được; chỉ chưa mở được tệp .xlsx có sẵn.\n\nĐã tìm ở: ${resolveSidecarPath()}`,
    button: "Đã hiểu",
  });
}
