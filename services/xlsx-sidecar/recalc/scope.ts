import { childrenNamed, firstChild, textContent } from "../../../main/common/xml/tree.ts";
import type {
  CellRange,
  CellValue,
  DefinedNameMeta,
  TableMeta,
} from "../../../main/workbook/records/index.ts";
import type { Book } from "../book/book.ts";
import { relationshipOf } from "../package/package.ts";
import { descendants, type Found, listOf, rangeOf } from "../package/xml.ts";
import { readTables } from "../sheet/tables.ts";
import { type Key, keyOf } from "./places.ts";

/** What a workbook remembers of a sheet of another one. */
export interface LinkedSheet {
  readonly values: ReadonlyMap<Key, CellValue>;
  readonly extent: Pick<CellRange, "endRow" | "endColumn">;
}

/** All that a formula of a workbook can name. Names are kept in capitals. */
export interface Scope {
  /** As the engine calls the sheets: it refuses some names that other programs write. */
  readonly sheetNames: readonly string[];
  readonly sheetIndexes: ReadonlyMap<string, number>;
  readonly names: ReadonlyMap<string, readonly DefinedNameMeta[]>;
  readonly tables: readonly (TableMeta & { readonly sheet: number })[];
  /** By the number of the other workbook and the sheet's name, as in "1 SHEET1". */
  readonly linked: ReadonlyMap<string, LinkedSheet>;
  /** For each sheet, whether a filter may be what hides its rows. */
  readonly filtered: readonly boolean[];
  readonly date1904: boolean;
}

export async function readScope(book: Book): Promise<Scope> {
  const sheetNames = book.sheets.map(({ name }) => name);
  const tables = await Promise.all(book.sheets.map(sheet => readTables(book, sheet)));
  return {
    sheetNames: sheetNames.map((name, i) =>
      /^[^\\/?*[\]:]{1,31}$/.test(name) ? name : `${i} 7f3a9c`,
    ),
    sheetIndexes: new Map(sheetNames.map((name, index) => [name.toUpperCase(), index])),
    names: Map.groupBy(book.names, ({ name }) => name.toUpperCase()),
    tables: tables.flatMap((own, sheet) => own.map(table => ({ ...table, sheet }))),
    linked: await readLinks(book),
    filtered: book.sheets.map(
      ({ frame }, i) => !!firstChild(frame, "autoFilter", "filterColumn") || !!tables[i]?.length,
    ),
    date1904: book.date1904,
  };
}

async function readLinks({ workbook, parts, relationships }: Book) {
  const linked = new Map<string, LinkedSheet>();
  for (const [i, link] of listOf(workbook, "externalReferences").entries()) {
    const part = await parts.xml(relationshipOf(relationships, link)?.path);
    const other = firstChild(part, "externalBook");
    const names = listOf(other, "sheetNames").map(name => name.attributes.val?.toUpperCase());
    for (const data of childrenNamed(firstChild(other, "sheetDataSet"), "sheetData"))
      linked.set(`${i + 1} ${names[Number(data.attributes.sheetId)]}`, readLinkedSheet(data));
  }
  return linked;
}

function readLinkedSheet(data: Found): LinkedSheet {
  const values = new Map<Key, CellValue>();
  const extent = { endRow: 0, endColumn: 0 };
  for (const cell of descendants(data, "cell")) {
    const place = rangeOf(cell.attributes.r);
    if (!place) continue;
    const [type = "n", text] = [cell.attributes.t, textContent(firstChild(cell, "v"))];
    const value = type === "n" ? Number(text) : type === "b" ? text === "1" : text;
    values.set(keyOf(0, place.startRow, place.startColumn), value);
    extent.endRow = Math.max(extent.endRow, place.startRow);
    extent.endColumn = Math.max(extent.endColumn, place.startColumn);
  }
  return { values, extent };
}
