/** The page makes the CSV text; the host warns of what it loses, chooses the file and writes it. */
import { z } from "zod";
import { writeFileAtomic } from "../../common/atomic-write.ts";
import { askForPath } from "../../common/documents/index.ts";
import { filledText, filledTextUpTo, flag, textUpTo } from "../../workbook/records/fields.ts";
import { MAX_CSV_CONTENT_CHARS } from "../../workbook/records/index.ts";
import { chooseWay } from "../dialogs.ts";
import { sheetsText } from "../messages/index.ts";
import { requireOwnFile } from "../save/own-file.ts";
import { type SheetsChannels, type SheetsView, views } from "../views.ts";

const CsvExportRequest = z.strictObject({
  fileName: filledTextUpTo(255),
  content: textUpTo(MAX_CSV_CONTENT_CHARS),
  hasFormulas: flag,
  activeSheetName: textUpTo(255).optional(),
  targetPath: filledText.optional(),
});

export const csvChannels = {
  async "workbook:export-csv"(view, sent) {
    const request = CsvExportRequest.parse(sent);
    const way = request.hasFormulas ? await warnOfFormulas(view) : "csv";
    if (way === "xlsx") return { canceled: true, saveAsXlsxInstead: true };
    const path = way === "csv" && (await exportTarget(view, request));
    if (!path) return { canceled: true };
    await writeCsv(view, path, request.content);
    return { canceled: false, path };
  },

  "workbook:csv-save-confirm": ({ page }) =>
    chooseWay(
      page,
      { message: sheetsText("csvKeepFormatMsg"), detail: sheetsText("csvKeepFormatDetail") },
      { csv: sheetsText("csvContinueBtn"), xlsx: sheetsText("csvKeepXlsxBtn") },
    ),
} satisfies SheetsChannels;

/** In UTF-8, with the mark by which other programs tell that. Over the view's own CSV file it counts as a save. */
export async function writeCsv(view: SheetsView, path: string, content: string): Promise<void> {
  await writeFileAtomic(path, `\ufeff${content}`);
  if (!isOwnCsv(view, path)) return;
  await view.guard.recordContent(path);
  await views.hooks?.saved(view.page, path);
}

function isOwnCsv({ sessions }: SheetsView, path: string): boolean {
  return sessions.values().some(({ csvSourcePath }) => csvSourcePath === path);
}

function warnOfFormulas({ page }: SheetsView) {
  return chooseWay(
    page,
    { message: sheetsText("csvFormulaLossMsg"), detail: sheetsText("csvFormulaLossDetail") },
    { xlsx: sheetsText("csvKeepXlsxBtn"), csv: sheetsText("csvContinueBtn") },
  );
}

/** A page may name only the file that the user has just chosen, or the one that it shows. */
async function exportTarget(
  view: SheetsView,
  { targetPath, fileName, activeSheetName: name }: z.infer<typeof CsvExportRequest>,
): Promise<string | undefined> {
  if (targetPath && view.grantedPaths.delete(targetPath)) return targetPath;
  if (targetPath && isOwnCsv(view, targetPath)) {
    await requireOwnFile(view, targetPath);
    return targetPath;
  }
  const notice = sheetsText("csvActiveSheetOnlyNotice", { name });
  return askForPath(view.page, {
    defaultPath: fileName,
    filters: [{ name: sheetsText("filterCsv"), extensions: ["csv"] }],
    ...(name && { title: notice, message: notice }),
  });
}
