import {
  editElements,
  elementSpans,
  ownAttribute,
  sliceOf,
  withAttributes,
} from "../../common/xml/patch.ts";
import type { CellWrites } from "../cells/writes.ts";
import { Refusal } from "../errors.ts";
import { numberAttribute } from "../package/elements.ts";
import { type PackageOverlay, workbookPath } from "../package/overlay.ts";
import { usualPaths } from "../package/parts.ts";
import { relatedParts } from "../package/relationships.ts";
import type { CellEdit } from "../records/cell-edits.ts";
import type { CellValue } from "../records/shared.ts";
import { parseRangeRef } from "../references/a1.ts";
import { brackets, nameCharacter, quotedName, stringLiteral } from "../references/formula.ts";
import { fromStoredText, toStoredText } from "../worksheet/cell-text.ts";
import { editFormulas } from "../worksheet/formulas.ts";

// A table stores the text of each header cell a second time, as the name of its column. The two must
// agree, and the names must be texts, filled and distinct, or the table is thrown out on opening.

/** An attribute would turn a line break into a blank. */
export const storedColumnName = (name: string) =>
  toStoredText(name).replaceAll("\n", "_x000a_").replaceAll("\t", "_x0009_");

/** The columns of a table that were renamed, from the old name in lower case to the new. */
export interface ColumnRenames {
  readonly table: string;
  /** The sheet with no other table: some programs leave out its name in the formulas there. */
  readonly home: string | undefined;
  readonly names: ReadonlyMap<string, string>;
}

/** Names the columns of a sheet's tables after their new header cells, and says which of those cells need another text. */
export async function renameTableColumns(
  overlay: PackageOverlay,
  sheetPath: string,
  writes: CellWrites,
): Promise<{ corrections: CellEdit[]; renames: ColumnRenames[] }> {
  const corrections: CellEdit[] = [];
  const renames: ColumnRenames[] = [];
  const paths = await relatedParts(overlay, sheetPath, "table");
  const home = paths.length === 1 ? sheetPath : undefined;
  for (const path of paths)
    await overlay.edit(path, xml => {
      const range = parseRangeRef(ownAttribute(xml, "ref") ?? "");
      if (!range || numberAttribute(xml, "headerRowCount", 1) === 0) return xml;
      const row = range.startRow;
      const old = elementSpans(xml, "tableColumn").map(span =>
        fromStoredText(ownAttribute(sliceOf(xml, span), "name") ?? ""),
      );
      const written = writtenInRow(
        writes,
        row,
        old.map((_, i) => range.startColumn + i),
      );
      const taken = new Set(old.filter((_, i) => !written[i]).map(name => name.toLowerCase()));
      const names = new Map<string, string>();
      const renamed = editElements(xml, "tableColumn", (column, i) => {
        const write = written[i];
        if (!write) return column;
        const name = claimName(headerText(write.value) || `Column${i + 1}`, taken);
        if (name !== write.value || write.formula)
          corrections.push({
            sheetId: write.sheetId,
            row,
            column: range.startColumn + i,
            writeValue: true,
            value: name,
          });
        if (name !== old[i]) names.set((old[i] as string).toLowerCase(), name);
        return withAttributes(column, { name: storedColumnName(name) });
      });
      if (names.size > 0)
        renames.push({ table: ownAttribute(xml, "displayName") ?? "", home, names });
      return renamed;
    });
  return { corrections, renames };
}

/** The last write into each of some cells of a row. */
function writtenInRow({ fills, edits }: CellWrites, row: number, columns: readonly number[]) {
  const inRow = edits.filter(edit => edit.row === row && edit.writeValue);
  return columns.map(
    (column): Pick<CellEdit, "sheetId" | "value" | "formula"> | undefined =>
      inRow.findLast(edit => edit.column === column) ??
      fills.findLast(
        fill =>
          fill.startRow <= row &&
          row <= fill.endRow &&
          fill.startColumn <= column &&
          column <= fill.endColumn,
      ),
  );
}

function headerText(value: CellValue): string {
  return typeof value === "boolean"
    ? String(value).toUpperCase()
    : String(value ?? "").slice(0, 255);
}

function claimName(wanted: string, taken: Set<string>): string {
  let name = wanted;
  for (let n = 2; taken.has(name.toLowerCase()); n++) name = wanted + n;
  taken.add(name.toLowerCase());
  return name;
}

/** What stands right before a sheet's name is no table, but another workbook. */
const tableReference = new RegExp(
  `${stringLiteral}|${quotedName}|(?<!${nameCharacter}|!)(${nameCharacter}*)(${brackets})(?!${nameCharacter}|['!])`,
  "gu",
);
const columnReference = /\[((?:'.|[^[\]'])*)\]/gs;

/** Gives every formula that names a renamed column its new name. */
export async function renameColumnReferences(
  overlay: PackageOverlay,
  { table, home, names }: ColumnRenames,
): Promise<void> {
  const renameColumn = (whole: string, written: string) => {
    const name = names.get(fromStoredText(written.replace(/'(.)/g, "$1")).toLowerCase());
    return name === undefined || written.startsWith("#")
      ? whole
      : `[${name.replace(/[[\]#'@]/g, "'$&")}]`;
  };
  const renameIn = (path: string) => (formula: string) =>
    formula.replace(tableReference, (whole, name?: string, columns = "") =>
      name?.toLowerCase() === table.toLowerCase() || (name === "" && path === home)
        ? name + columns.replace(columnReference, renameColumn)
        : whole,
    );
  for (const path of [
    ...overlay.paths(usualPaths.worksheet),
    ...overlay.paths(usualPaths.table),
    workbookPath,
  ]) {
    if (await overlay.canPatch(path))
      await overlay.edit(path, xml =>
        xml.includes("[") ? editFormulas(xml, renameIn(path)) : xml,
      );
    else if (await overlay.containsText(path, [`${table}[`]))
      throw new Refusal(
        `${path} uses table "${table}" but is too large to rewrite — renaming its columns cannot be saved.`,
        "TOO_LARGE",
      );
  }
}
