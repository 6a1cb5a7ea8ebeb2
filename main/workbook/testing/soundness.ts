/*
 * Checks the parts of a saved book against each other and yields one sentence per inconsistency.
 * The targets of all internal relationships are gathered first, because a part can only be called
 * unreachable once every relationships part has been read. Each part is then checked for its type
 * and its references, and workbook, sheets and tables go on to generators of their own. The work
 * runs only as far as the caller iterates, so the result has to be consumed in full to see every
 * fault.
 */
import { posix } from "node:path";
import {
  childSpans,
  childXmls,
  elementSpans,
  ownAttribute,
  sliceOf,
} from "../../common/xml/patch.ts";
import { parseXml } from "../../common/xml/tree.ts";
import { workbookOrder } from "../package/elements.ts";
import { usualPaths } from "../package/parts.ts";
import { partPathOfRels, relsPathFor } from "../package/relationships.ts";
import { parseCellRef, rangeRef, rangesOverlap } from "../references/a1.ts";
import { worksheetOrder } from "../worksheet/frame.ts";
import { type Book, range } from "./books.ts";

const all = (xml: string, name: string) => elementSpans(xml, name).map(span => sliceOf(xml, span));
const found = (xml: string, pattern: RegExp) => xml.match(pattern) ?? [];
/**
 * The rise is strict, so duplicates fail as well: 1, 2, 2 does not pass. An empty list or a single
 * number does.
 */
const rises = (numbers: number[]) =>
  numbers.every((number, i) => i === 0 || number > (numbers[i - 1] as number));

/** What would make a spreadsheet program repair a package, as far as its parts can be checked against each other. */
export function* faultsOf(book: Book): Generator<string> {
  const types = book["[Content_Types].xml"] as string;
  const related = new Set<string>();
  // A target is relative to the folder of the part that owns the relationships, not to `_rels`.
  // From a sheet in xl/worksheets, ../tables/table1.xml resolves to /xl/tables/table1.xml, and the
  // slice drops the leading slash to match the keys of the book.
  for (const [path, xml] of Object.entries(book).filter(([path]) => path.endsWith(".rels")))
    for (const entry of childXmls(xml).filter(entry => !ownAttribute(entry, "TargetMode")))
      related.add(
        posix
          .resolve("/", posix.dirname(partPathOfRels(path)), ownAttribute(entry, "Target") ?? "")
          .slice(1),
      );
  for (const path of [...related, ...found(types, /(?<=PartName="\/)[^"]+/g)])
    if (!(path in book)) yield `${path} is missing`;

  for (const [path, xml] of Object.entries(book)) {
    // Pictures are held as Base64 and would not parse. For other parts the result is discarded;
    // parsing matters only for the error it throws on broken XML.
    if (!path.endsWith(".png")) parseXml(xml);
    if (!path.startsWith("xl/")) continue;
    if (!related.has(path) && !path.endsWith(".rels")) yield `nothing leads to ${path}`;
    // A type may come from an override for the very path or from a default for its extension.
    if (
      !types.includes(`"/${path}"`) &&
      !types.includes(`Extension="${posix.extname(path).slice(1)}"`)
    )
      yield `${path} has no type`;
    // The match keeps the quotes around the id, so that "rId1" is not found inside "rId10". A part
    // without a relationships part lacks every id it uses.
    for (const id of found(xml, /(?<= r:(?:id|embed)=)"[^"]+"/g))
      if (!book[relsPathFor(path)]?.includes(id)) yield `${path} lacks ${id}`;
    if (path === "xl/workbook.xml") yield* workbookFaults(xml);
    if (usualPaths.worksheet.test(path)) yield* worksheetFaults(xml, book);
    if (usualPaths.table.test(path)) yield* tableFaults(xml);
  }
}

/**
 * Neighbouring `conditionalFormatting` elements count as one, since a sheet may hold several in a
 * row and the strict rise would refuse them. A name missing from the order gets -1 and fails
 * unless it comes first.
 */
function inOrder(xml: string, order: readonly string[]): boolean {
  const names = childSpans(xml).map(({ name }) => name);
  return rises(
    names
      .filter((name, i) => name !== "conditionalFormatting" || names[i - 1] !== name)
      .map(name => order.indexOf(name)),
  );
}

function* workbookFaults(xml: string): Generator<string> {
  const names = all(xml, "sheet").map(sheet => ownAttribute(sheet, "name")?.toLowerCase());
  if (!inOrder(xml, workbookOrder)) yield "the workbook is out of order";
  if (new Set(names).size < names.length) yield "two sheets have one name";
  // These indexes count from 0, so with two sheets 2 is the first that names none.
  if (
    found(xml, /(?<=(?:localSheetId|activeTab)=")\d+/g).some(index => Number(index) >= names.length)
  )
    yield "an index names no sheet";
}

function* tableFaults(xml: string): Generator<string> {
  const { endRow, ...area } = range(ownAttribute(xml, "ref") ?? "");
  // The filter of a table leaves out its totals rows: A1:C10 with one of them must be filtered
  // over A1:C9.
  const filtered = { ...area, endRow: endRow - Number(ownAttribute(xml, "totalsRowCount") ?? 0) };
  for (const filter of all(xml, "autoFilter"))
    if (ownAttribute(filter, "ref") !== rangeRef(filtered)) yield "a table's filter has other rows";
}

function* worksheetFaults(xml: string, book: Book): Generator<string> {
  if (!inOrder(xml, worksheetOrder)) yield "a sheet is out of order";
  if (
    /<(cols|mergeCells|hyperlinks|dataValidations|protectedRanges|extLst)\b[^>]*(?:\/>|><\/\1>)/.test(
      xml,
    )
  )
    yield "a list is empty";
  const rows = all(xml, "row");
  if (!rises(rows.map(row => Number(ownAttribute(row, "r"))))) yield "rows are out of order";
  for (const row of rows) {
    const places = childXmls(row).map(cell => parseCellRef(ownAttribute(cell, "r") ?? ""));
    // Parsed rows count from 0, the `r` attribute from 1.
    if (places.some(place => place?.row !== Number(ownAttribute(row, "r")) - 1))
      yield "a cell is in the wrong row";
    if (!rises(places.map(place => place?.column ?? 0))) yield "cells are out of order";
  }
  // The half lets a range of one column rise. Ranges 1-3 and 4-4 give 1, 3.5, 4, 4.5 and pass,
  // while 1-3 and 3-5 give 3.5 before 3 and fail.
  if (
    !rises(
      all(xml, "col").flatMap(col => [
        Number(ownAttribute(col, "min")),
        Number(ownAttribute(col, "max")) + 0.5,
      ]),
    )
  )
    yield "columns overlap";
  // Without a styles part one format is assumed, so only index 0 passes.
  const formats = Number(/<cellXfs count="(\d+)/.exec(book["xl/styles.xml"] ?? "")?.[1] ?? 1);
  if (found(xml, /(?<= (?:s|style)=")\d+/g).some(index => Number(index) >= formats))
    yield "a format is missing";
  // A self-closed formula only refers to a shared one. Some element with the same `si` must have
  // content, which shows as the id followed directly by ">".
  for (const id of found(xml, / si="\d+"(?=\/>)/g))
    if (!xml.includes(`${id}>`)) yield "a shared formula is lost";
  const merges = all(xml, "mergeCell").map(merge => range(ownAttribute(merge, "ref") ?? ""));
  if (merges.some((a, i) => merges.slice(i + 1).some(b => rangesOverlap(a, b))))
    yield "merges overlap";
}
