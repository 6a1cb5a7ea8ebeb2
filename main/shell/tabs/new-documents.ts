import { existsSync } from "node:fs";
import type { DocumentKind } from "../../../bridge/records/documents.ts";
import { isAwaited } from "../../common/documents/index.ts";
import { fileTypeOf } from "../../common/file-types.ts";
import { errorMessage } from "../../common/loose-values.ts";
import { shell } from "../../common/shell/state.ts";
import {
  createBlankPdf,
  createFromTemplate,
  createUntitledWorkbook,
  documentFileName,
} from "../files/new-files.ts";
import { blankTemplate, findTemplate } from "../files/templates.ts";
import { bringForward } from "./bring-forward.ts";
import { showFailure } from "./notices.ts";
import { officeKindOf } from "./office-kind.ts";
import { canOpen, openDocument, sidecarMissing } from "./open-document.ts";

/** Opens a blank document that has no name yet. A PDF has a file from the start: its editor needs one. */
export async function openBlank(kind: DocumentKind): Promise<string | null> {
  if (kind !== "pdf") return openDocument(kind);
  return openNewFile(kind, "Không tạo được PDF", "Không ghi được tệp PDF trắng", createBlankPdf);
}

/** Makes and opens a blank document with a name; an empty name gives a stopgap. */
export async function openNamed(kind: DocumentKind, name = ""): Promise<string | null> {
  const extension = fileTypeOf(kind)?.blank;
  if (!extension || !shell.tabs) return null;
  const template = blankTemplate(kind);
  if (!existsSync(template)) return canOpen(kind, true) ? openDocument(kind) : null;
  return openNewFile(kind, "Không tạo được tài liệu", "Không tạo được tệp trắng", () =>
    createFromTemplate(template, documentFileName(name, extension)),
  );
}

/** Makes and opens a document from one of the listed templates; null for any other path. */
export async function openFromTemplate(kind: DocumentKind, path: string): Promise<string | null> {
  return openNewFile(kind, "Không tạo được tài liệu", "Không chép được tệp mẫu", async () => {
    const template = await findTemplate(kind, path);
    return template && createFromTemplate(template.path);
  });
}

/** Nothing is made when the kind cannot be opened: the file would only lie about. */
async function openNewFile(
  kind: DocumentKind,
  title: string,
  message: string,
  create: () => Promise<string | undefined>,
): Promise<string | null> {
  if (!canOpen(kind, true)) return null;
  try {
    const path = await create();
    return path ? openDocument(kind, path) : null;
  } catch (error) {
    showFailure(title, message, error);
    return null;
  }
}

export type NewOfficeFile =
  { ok: true; kind: DocumentKind; duongDan: string; tabId: string } | { ok: false; loi: string };

/**
 * Opens a new office document for the assistant, in front of a user who has waited for it since she asked. Only a
 * workbook has a file, and so a name, at once.
 */
export async function createOfficeFileForAssistant(
  loai: string,
  ten: string,
  askedAt: number,
): Promise<NewOfficeFile> {
  const kind = officeKindOf(loai);
  if (!kind) return { ok: false, loi: "loai phải là sheet, doc hoặc slide." };
  if (!shell.tabs) return { ok: false, loi: "Cửa sổ tài liệu chưa sẵn." };
  try {
    const withFile = kind === "sheets" && !sidecarMissing();
    const path = withFile ? await createUntitledWorkbook(ten) : undefined;
    const behind = !isAwaited(askedAt);
    const tabId = shell.tabs.open(kind, path, { behind });
    if (!tabId) return { ok: false, loi: "Không mở được tab tài liệu." };
    const page = shell.tabs.pageOf(tabId);
    if (page && !behind) bringForward(page);
    return { ok: true, kind, duongDan: path ?? "", tabId };
  } catch (error) {
    return { ok: false, loi: errorMessage(error) };
  }
}
