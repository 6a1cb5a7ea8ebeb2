/*
 * Builds small workbook packages as maps from path to text, runs edits on them and gives back the
 * package that results. The builders nest: cells become sheet data, sheet data and other children
 * become a worksheet, and `book` adds the content types, workbook and relationships around them.
 * `planOf` serves such a map through a reader, and `save` lays the plan over the source. The
 * result has the same shape as the input, so saves can be chained.
 */
import { xmlElement } from "../../common/xml/patch.ts";
import { type ArchiveSourceReader, applyWorkbookEdits, type SavePlan } from "../index.ts";
import { namespaces, withoutRootPrefix } from "../package/namespaces.ts";
import type {
  CellEdit,
  CellRange,
  CellValue,
  DrawingAnchor,
  WorkbookEdits,
} from "../records/index.ts";
import { parseCellRef, parseRangeRef } from "../references/a1.ts";
import { readSheetList } from "../sheets/sheet-list.ts";

/** A package as texts by path. In these builders a sheet's id is its name. */
export type Book = Readonly<Record<string, string>>;

/**
 * Sheets are numbered by their position in `book`, so these are the first and second sheet
 * whatever their names.
 */
export const sheet1 = "xl/worksheets/sheet1.xml";
export const sheet2 = "xl/worksheets/sheet2.xml";
export const rels1 = "xl/worksheets/_rels/sheet1.xml.rels";

const declared = { xmlns: namespaces.main, "xmlns:r": namespaces.r };

/** A worksheet of some children; one without `sheetData` gets an empty one in front. */
export function worksheet(children = ""): string {
  // The test is on the text, so children that bring their own `sheetData` must also put it in the
  // right place among them.
  return xmlElement(
    "worksheet",
    declared,
    children.includes("<sheetData") ? children : `<sheetData/>${children}`,
  );
}

/** The `sheetData` of some cells, given in order: "=" begins a formula, "<" the content of the cell. */
export function cells(values: Readonly<Record<string, string | number>>): string {
  // Nothing is escaped here. A formula only loses its equals sign and gets no stored result; any
  // other string becomes the content of the cell as it stands.
  const contentOf = (value: string | number) =>
    typeof value === "number"
      ? `<v>${value}</v>`
      : value.startsWith("=")
        ? `<f>${value.slice(1)}</f>`
        : value;
  // Rows are grouped by the digits of the reference: A1 and B1 both fall under "1". A Map keeps
  // the order of first appearance and nothing sorts later, so cells given out of order stay out of
  // order.
  const rows = Map.groupBy(Object.entries(values), ([ref]) => ref.replace(/\D/g, ""));
  const xml = [...rows].map(([r, row]) =>
    xmlElement(
      "row",
      { r },
      row.map(([ref, value]) => xmlElement("c", { r: ref }, contentOf(value))).join(""),
    ),
  );
  return xmlElement("sheetData", {}, xml.join(""));
}

/** A relationships part; the ids count from rId1. */
export function relationships(...entries: (readonly [kind: string, target: string])[]): string {
  // Only a hyperlink points outside the package. `faultsOf` follows just the entries without a
  // `TargetMode`.
  const xml = entries.map(([kind, Target], i) =>
    xmlElement("Relationship", {
      Id: `rId${i + 1}`,
      Type: `${namespaces.r}/${kind}`,
      Target,
      TargetMode: kind === "hyperlink" ? "External" : null,
    }),
  );
  return xmlElement("Relationships", { xmlns: namespaces.relationships }, xml.join(""));
}

/** A workbook of sheets, given by name with their children; `after` follows its list of sheets. */
export function book(sheets: Readonly<Record<string, string>>, parts: Book = {}, after = ""): Book {
  // The position of a name ties everything together: the second sheet has sheetId 2, rId2 and
  // sheet2.xml. `relationships` counts its ids in the same order. A name that is a whole number
  // would move to the front, as such object keys are listed first.
  const names = Object.keys(sheets);
  const pathOf = (i: number) => `worksheets/sheet${i + 1}.xml`;
  const list = names
    .map((name, i) => xmlElement("sheet", { name, sheetId: i + 1, "r:id": `rId${i + 1}` }))
    .join("");
  const override = (path: string, type: string) =>
    `<Override PartName="/xl/${path}" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.${type}+xml"/>`;
  // `parts` is spread last, so an entry with the path of a built part replaces it. Additional
  // parts get no content type here; a test that needs one has to pass its own
  // `[Content_Types].xml`.
  return {
    "[Content_Types].xml":
      '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">' +
      '<Override PartName="/_rels/.rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
      '<Override PartName="/xl/_rels/workbook.xml.rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
      `${override("workbook.xml", "sheet.main")}${names.map((_, i) => override(pathOf(i), "worksheet")).join("")}</Types>`,
    "_rels/.rels": relationships(["officeDocument", "xl/workbook.xml"]),
    "xl/workbook.xml": xmlElement(
      "workbook",
      declared,
      `<bookViews><workbookView/></bookViews><sheets>${list}</sheets>${after}`,
    ),
    "xl/_rels/workbook.xml.rels": relationships(
      ...names.map((_, i) => ["worksheet", pathOf(i)] as const),
    ),
    ...Object.fromEntries(
      Object.values(sheets).map((children, i) => [`xl/${pathOf(i)}`, worksheet(children)]),
    ),
    ...parts,
  };
}

/** The plan of a save; the parts in `tooLarge` can only be searched. */
export function planOf(
  source: Book,
  edits: WorkbookEdits,
  tooLarge: readonly string[] = [],
): Promise<SavePlan> {
  // Reading a part listed in `tooLarge` rejects, so code that reads without asking `canPatch`
  // first makes the test fail. Searching still works on the full text.
  const reader: ArchiveSourceReader = {
    paths: async () => Object.keys(source),
    readText: async path =>
      tooLarge.includes(path)
        ? Promise.reject(new Error(`${path} is too large`))
        : (source[path] as string),
    canPatch: async path => !tooLarge.includes(path),
    containsText: async (path, needle) => source[path]?.includes(needle) ?? false,
  };
  // The map from sheet ids to names pairs each name with itself, which is why edits in tests can
  // use "S" as a `sheetId`.
  const sheets = readSheetList(withoutRootPrefix(source["xl/workbook.xml"] as string));
  return applyWorkbookEdits(reader, edits, new Map(sheets.map(({ name }) => [name, name])));
}

/** A book after a save; a new binary part reads as Base64. */
export async function save(
  source: Book,
  edits: WorkbookEdits,
  tooLarge?: readonly string[],
): Promise<Book> {
  const plan = await planOf(source, edits, tooLarge);
  const kept = Object.entries(source).filter(([path]) => !plan.removedEntries.includes(path));
  const binaries = [...plan.addedBinary].map(([path, bytes]) => [
    path,
    Buffer.from(bytes).toString("base64"),
  ]);
  // For a path that occurs twice the later entry wins, so replaced texts must follow the kept
  // ones.
  return Object.fromEntries([...kept, ...plan.replaced, ...plan.added, ...binaries]);
}

/**
 * The cast drops the failed result that other callers of `parseRangeRef` check for, so the
 * reference must be a readable one.
 */
export const range = (ref: string) => parseRangeRef(ref) as CellRange;

/** The place of a cell of the sheet "S". */
export const at = (ref: string) => ({ sheetId: "S", row: 0, column: 0, ...parseCellRef(ref) });

/**
 * `more` comes last and can override any field, the value and the place included.
 */
export function write(ref: string, value: CellValue, more: Partial<CellEdit> = {}): CellEdit {
  return { ...at(ref), writeValue: true, value, ...more };
}

/**
 * With offsets of zero the end marker lies at the upper left corner of the last cell. Over A1:C3
 * the drawing thus covers A1:B2 and stops where C3 begins.
 */
export function anchorOver(ref: string): DrawingAnchor {
  const { startRow, startColumn, endRow, endColumn } = range(ref);
  return {
    fromRow: startRow,
    fromColumn: startColumn,
    fromRowOffset: 0,
    fromColumnOffset: 0,
    toRow: endRow,
    toColumn: endColumn,
    toRowOffset: 0,
    toColumnOffset: 0,
  };
}
