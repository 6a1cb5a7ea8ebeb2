import { mkdir, readFile } from "node:fs/promises";
import { basename } from "node:path";
import { writeUnique } from "../../common/new-file.ts";
import { resolveDefaultSaveDir } from "../../common/save-locations.ts";
import { moduleFor } from "../../modules.ts";
import { untitledFolder } from "../../sheets/views.ts";
import { blankTemplate } from "./templates.ts";

const forbiddenInNames = /[\\/:*?"<>|]/g;

/** Makes a new document from a template, in the save folder and under the first free name, and gives its path. */
export async function createFromTemplate(template: string, name = basename(template)) {
  return copyAsNew(template, await resolveDefaultSaveDir(), name);
}

/** Makes the blank PDF that stands behind a new PDF tab; its first save may rename it. */
export async function createBlankPdf(): Promise<string> {
  const path = await createFromTemplate(blankTemplate("pdf"), "PDF không tên.pdf");
  moduleFor("pdf")?.onUntitledFile?.(path);
  return path;
}

/** Makes a blank workbook that the user has not given a place yet. */
export async function createUntitledWorkbook(name: string): Promise<string> {
  const folder = untitledFolder();
  await mkdir(folder, { recursive: true });
  const path = await copyAsNew(blankTemplate("sheets"), folder, workbookFileName(name));
  moduleFor("sheets")?.onUntitledFile?.(path);
  return path;
}

/** The name that a user or a page gave a new document, as a file name. */
export function documentFileName(name: string, extension: string): string {
  const cleaned = name.replace(forbiddenInNames, " ").replace(/\s+/g, " ").trim();
  return `${[...cleaned].slice(0, 80).join("").trim() || "Tài liệu mới"}.${extension}`;
}

function workbookFileName(name: string): string {
  const cleaned = name.trim().replace(forbiddenInNames, "-").replace(/-+/g, "-");
  const bare = cleaned.replace(/^-|-$/g, "") || "Bảng tính mới";
  return /\.xlsx$/i.test(bare) ? bare : `${bare}.xlsx`;
}

/** Copies the content alone: a template that is write-protected or old must not give such a document. */
async function copyAsNew(template: string, folder: string, name: string): Promise<string> {
  return writeUnique(folder, name, await readFile(template));
}
