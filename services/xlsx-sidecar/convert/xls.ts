/** An old binary workbook as XLSX: values, formulas, number formats, merges and widths. Fonts, fills and borders are lost. */

import { readFile, writeFile } from "node:fs/promises";
import {
  type CellObject,
  CFB,
  read,
  SSF,
  set_cptable,
  utils,
  type WorkBook,
  type WorkSheet,
  write,
} from "@e965/xlsx";
import * as codePages from "@e965/xlsx/dist/cpexcel.full.mjs";
import { openCompoundFile } from "../../../main/common/compound-file.ts";
import { Failure } from "../../../main/common/failures.ts";
import { errorMessage } from "../../../main/common/loose-values.ts";
import { cellRef } from "../../../main/workbook/references/a1.ts";
import { compoundFileSignature } from "../package/package.ts";
import { wrongFormulas } from "../recalc/reproduced.ts";
import { formulaMender } from "./formulas.ts";
import { hasZerosForTexts, readsOthers, recordsIn } from "./links.ts";

// The worker shares the sidecar's standard output, which carries answers and nothing else.
console.log = console.error;
set_cptable(codePages);

const usualFormats = { ...SSF.get_table() };

/** The library keeps the formats of each file that it has read, and would write the next one's days in them. */
function forgetFormats(): void {
  const formats = SSF.get_table();
  for (const id of Object.keys(formats)) delete formats[id];
  Object.assign(formats, usualFormats);
}

// Many programs give a new workbook the old extension.
const isNew = (bytes: Buffer) => bytes.toString("latin1", 0, 4) === "PK\x03\x04";

/** A workbook to be read, whose formulas need not be right: their results stand beside them. */
export const asXlsx = (bytes: Buffer): Buffer =>
  isNew(bytes) ? bytes : packed(readWorkbook(bytes));

export async function convertXls(path: string, targetPath: string): Promise<void> {
  const bytes = await readFile(path);
  if (isNew(bytes)) return writeFile(targetPath, bytes);
  const workbook = readWorkbook(bytes);
  await writeFile(targetPath, packed(workbook));
  if (!readsOthers(bytes)) return;
  dropFormulas(workbook, await wrongFormulas(targetPath));
  await writeFile(targetPath, packed(workbook));
}

const packed = (workbook: WorkBook): Buffer =>
  write(workbook, { type: "buffer", bookType: "xlsx", bookSST: true, compression: true });

/** Keeps only the values of some formulas, where these may mean another workbook. */
function dropFormulas(workbook: WorkBook, places: Awaited<ReturnType<typeof wrongFormulas>>): void {
  const names = workbook.Workbook?.Names?.map(({ Name }) => RegExp.escape(Name)) ?? [];
  const mayBeForeign = new RegExp(["!", ...names].join("|"), "i");
  for (const { sheet, row, column } of places) {
    const cells = workbook.Sheets[workbook.SheetNames[sheet] ?? ""];
    const cell: CellObject | undefined = cells?.[cellRef(row, column)];
    if (cell?.f && mayBeForeign.test(cell.f)) withoutFormula(cell);
  }
}

/** A formula without a value is computed when it is read. */
function forgetZeros(workbook: WorkBook): void {
  for (const sheet of Object.values(workbook.Sheets))
    for (const cell of cellsOf(sheet)) if (cell.f && cell.v === 0) delete cell.v;
}

const cellsOf = (sheet: WorkSheet): CellObject[] =>
  Object.entries(sheet).flatMap(([address, cell]) => (address.startsWith("!") ? [] : cell));

function withoutFormula(cell: CellObject): void {
  delete cell.f;
  delete cell.F;
}

function readWorkbook(bytes: Buffer): WorkBook {
  // The library would take anything else for a text with commas.
  const isBareStream = bytes[0] === 0x09 && [0, 2, 4, 8].includes(bytes[1] ?? -1);
  if (!isBareStream && !bytes.subarray(0, 8).equals(compoundFileSignature))
    throw new Failure("DAMAGED", "The file is not an XLS workbook.");
  forgetFormats();
  try {
    const workbook = read(isBareStream ? bytes : soundContainer(bytes), {
      cellNF: true,
      cellStyles: true,
      cellText: false,
    });
    mend(workbook);
    if (hasZerosForTexts(bytes) && !readsOthers(bytes)) forgetZeros(workbook);
    return workbook;
  } catch (cause) {
    if (/password|encrypt/i.test(errorMessage(cause)))
      throw new Failure("WANTS_XLSX", "The workbook is protected with a password.");
    throw new Failure("DAMAGED", "The XLS workbook is damaged, or of a kind that cannot be read.");
  }
}

const streams = [
  ...["Workbook", "Book", "EncryptionInfo", "EncryptedPackage"],
  ...["\x05SummaryInformation", "\x05DocumentSummaryInformation"],
];
const themeRecord = 0x0896;
/** The version of the usual theme, which no record holds. */
const USUAL_THEME = 124226;

/** The same in a new container, without the theme: the library never comes to an end with some damaged ones. */
function soundContainer(bytes: Buffer): Buffer {
  const container = CFB.utils.cfb_new();
  const streamOf = openCompoundFile(bytes);
  for (const name of streams) {
    const content = Buffer.from(streamOf(name));
    if (name === "Workbook")
      for (const { type, content: theme } of recordsIn(content))
        if (type === themeRecord && theme.length >= 16) theme.writeUInt32LE(USUAL_THEME, 12);
    if (content.length > 0) CFB.utils.cfb_add(container, name, content);
  }
  return Buffer.from(CFB.write(container, { type: "buffer" }) as Uint8Array);
}

/** Of an XLS workbook. A damaged cell may name one far beyond. */
const MOST_COLUMNS = 256;

/** Only so far are the cells of a sheet written. What a file says of it may be less, or a million cells more. */
function extentOf(sheet: WorkSheet): string {
  const end = { r: 0, c: 0 };
  for (const address of Object.keys(sheet).filter(key => !key.startsWith("!"))) {
    const { r, c } = utils.decode_cell(address);
    if (c >= MOST_COLUMNS) continue;
    [end.r, end.c] = [Math.max(end.r, r), Math.max(end.c, c)];
  }
  return utils.encode_range({ s: { r: 0, c: 0 }, e: end });
}

/** Takes out what the library reads, but would write in a form that no program opens. */
function mend(workbook: WorkBook): void {
  const mendFormula = formulaMender(workbook.SheetNames);
  for (const sheet of Object.values(workbook.Sheets)) {
    for (const column of sheet["!cols"] ?? []) delete column?.level;
    for (const cell of cellsOf(sheet)) {
      // The formats of a note's letters are read as if they were some.
      for (const note of cell.c ?? []) note.t = note.t.replace(/\0.*/s, "");
      if (String(cell.v).includes("\0")) throw new Error("The library misread a text.");
      if (!cell.f) continue;
      cell.f = mendFormula(cell.f);
      if (!cell.f) withoutFormula(cell);
    }
    sheet["!ref"] = extentOf(sheet);
  }
  if (workbook.Workbook?.Names)
    workbook.Workbook.Names = workbook.Workbook.Names.flatMap(name => {
      const Ref = name.Ref && mendFormula(name.Ref);
      return Ref ? { ...name, Ref } : [];
    });
}
