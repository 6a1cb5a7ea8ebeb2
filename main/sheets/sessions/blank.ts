import { existsSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import { writeUnique } from "../../common/new-file.ts";
import { buildSingleSheetWorkbook } from "../csv/workbook.ts";
import { resolveSidecarPath } from "../sidecar/path.ts";
import { type SheetsChannels, untitledFolder, views } from "../views.ts";

export const blankChannels = {
  /** Without the sidecar no file could be read: the page then shows an empty grid of its own. */
  async "sheets:consume-new-blank"(view) {
    if (!view.wantsBlank || !existsSync(resolveSidecarPath())) return false;
    view.wantsBlank = false;
    view.queuedPath = await createBlankWorkbookFile().catch(error => {
      view.wantsBlank = true;
      throw error;
    });
    return true;
  },
} satisfies SheetsChannels;

/** Makes an untitled workbook with one empty sheet, under the first free name, and gives its path. */
async function createBlankWorkbookFile(): Promise<string> {
  const folder = untitledFolder();
  await mkdir(folder, { recursive: true });
  const bytes = await buildSingleSheetWorkbook([]);
  const path = await writeUnique(folder, "Không tên.xlsx", bytes);
  views.untitled.add(path);
  return path;
}
