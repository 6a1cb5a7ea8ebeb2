/** From the file that the user names to the package that a session reads. */
import { stat } from "node:fs/promises";
import { basename, join } from "node:path";
import type { RecoveryPromptPayload } from "../../../bridge/records/sheets.ts";
import { isZipBytes } from "../../common/archive/zip.ts";
import { withFileSource } from "../../common/byte-source.ts";
import type { CsvSeparator } from "../../common/delimited.ts";
import {
  documentText,
  hasExtension,
  PageReply,
  type RecoveryChoice,
} from "../../common/documents/index.ts";
import { isCompoundFile } from "../../common/office-crypto/index.ts";
import { currentLanguage } from "../../common/translator.ts";
import { sheetsText } from "../messages/index.ts";
import { sidecar } from "../sidecar/shared.ts";
import type { SheetsView } from "../views.ts";
import { sheetsWorker } from "../worker/index.ts";
import { recoveryCopies, type WorkbookOrigin } from "./session.ts";
import { makeImportFolder, removeQuietly } from "./temporary.ts";

/** The longest that a timer can wait, some weeks. */
const noLimitMs = 2 ** 31 - 1;

export const asXlsx = (path: string) => path.replace(/\.[^.]*$/, ".xlsx");

/** Imports a CSV or XLS file, and offers a workbook's recovery copy when that is newer than the file. */
export async function prepareOpenPath(view: SheetsView, path: string): Promise<WorkbookOrigin> {
  if (hasExtension(path, "csv")) {
    await view.guard.recordContent(path);
    let csvSeparator: CsvSeparator | undefined;
    const imported = await importAs(path, async target => {
      csvSeparator = await sheetsWorker("importCsv", path, target, currentLanguage());
    });
    return { ...imported, csvSourcePath: path, csvSeparator };
  }
  if (hasExtension(path, "xls")) {
    const imported = await importAs(path, targetPath =>
      sidecar().convertWorkbook({ path, targetPath }),
    );
    // Many programs give a new workbook the old extension.
    const lostFormats = !isZipBytes(await beginningOf(path));
    return { ...imported, suggestSaveAs: asXlsx(path), lostFormats };
  }
  const beginning = await beginningOf(path);
  const isDamaged = !isZipBytes(beginning) && !isCompoundFile(beginning);
  const copy = await recoveryCopies.toOffer(path, isDamaged);
  if (!copy) return { path };
  const choice = await offerRecovery(view, path, copy);
  if (choice === "discard") await recoveryCopies.refuse(path);
  if (choice !== "restore") return { path };
  await view.guard.recordContent(path);
  return { path: copy, restoreTarget: path };
}

/** Enough to tell the format; less, or nothing, of a file that is shorter or cannot be read. */
async function beginningOf(path: string): Promise<Uint8Array> {
  const beginning = new Uint8Array(8);
  await withFileSource(path, source => source.read(beginning.subarray(0, source.size), 0)).catch(
    () => {},
  );
  return beginning;
}

async function importAs(
  source: string,
  convert: (target: string) => Promise<void>,
): Promise<WorkbookOrigin> {
  const importTempDir = await makeImportFolder();
  const path = join(importTempDir, asXlsx(basename(source)));
  await convert(path).catch(async error => {
    await removeQuietly(importTempDir);
    throw error;
  });
  return { path, importTempDir };
}

async function offerRecovery(
  view: SheetsView,
  path: string,
  copy: string,
): Promise<RecoveryChoice> {
  const status = await stat(copy).catch(() => undefined);
  view.recoveryPrompt ??= new PageReply<RecoveryChoice>(view.page, "workbook:recovery-prompt", {
    limitMs: noLimitMs,
    silent: "dismissed",
    gone: "dismissed",
  });
  return view.recoveryPrompt.ask({
    title: documentText("autosaveFoundTitle"),
    body: sheetsText("autosaveFoundBody"),
    restoreLabel: documentText("autosaveRestore"),
    discardLabel: documentText("autosaveDiscard"),
    fileName: basename(path),
    savedAtMs: status?.mtimeMs ?? Date.now(),
  } satisfies RecoveryPromptPayload);
}
