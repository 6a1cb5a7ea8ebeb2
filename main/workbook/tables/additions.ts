/*
 * Turns a range of a worksheet into a table. The request is first checked by itself, then against
 * the package: the name against the tables and defined names of the workbook, the area against
 * what its own sheet already holds. These checks come before the first write, so a refused table
 * changes nothing. The sheet is split into a frame and its rows, and only the frame gains an
 * entry, which points by relationship id to the new table part.
 */
import { childXml, childXmls, ownAttribute, xmlElement } from "../../common/xml/patch.ts";
import { TableAdditionError } from "../errors.ts";
import { appendToList, countedList, numberAttribute } from "../package/elements.ts";
import { ensureRelationshipsNamespace, namespaces, partXml } from "../package/namespaces.ts";
import { type PackageOverlay, workbookPath } from "../package/overlay.ts";
import { addPart, usualPaths } from "../package/parts.ts";
import { relatedParts } from "../package/relationships.ts";
import type { TableAddition } from "../records/object-edits.ts";
import { parseRangeRef, rangeRef, rangesOverlap } from "../references/a1.ts";
import { isValidName } from "../references/formula.ts";
import { definedNamesOf } from "../sheets/sheet-list.ts";
import { joinWorksheet, splitWorksheet, worksheetOrder } from "../worksheet/frame.ts";
import { storedColumnName } from "./headers.ts";

/** Makes a range of a sheet a table. Fails when its name or its cells are taken. */
export async function addTable(
  overlay: PackageOverlay,
  sheetPath: string,
  table: TableAddition,
): Promise<void> {
  validateTableAddition(table);
  const readAll = (paths: string[]) => Promise.all(paths.map(path => overlay.readText(path)));
  const tables = await readAll(overlay.paths(usualPaths.table));
  checkName(table.name, tables, definedNamesOf(await overlay.readText(workbookPath)));
  const { frame, rows } = splitWorksheet(await overlay.readText(sheetPath));
  checkArea(table, await readAll(await relatedParts(overlay, sheetPath, "table")), frame);

  // Ids are counted over the workbook, not the sheet. Ids 1 and 4 give 5, so gaps are not
  // refilled, and the 0 makes the first table of a workbook number 1.
  const tableId = Math.max(0, ...tables.map(xml => numberAttribute(xml, "id"))) + 1;
  // The part has to be added before the list entry is built, because adding it yields the
  // relationship id that the entry carries.
  const { id } = await addPart(overlay, sheetPath, "table", tablePartXml(tableId, table));
  const listed = appendToList(
    ensureRelationshipsNamespace(frame),
    "tableParts",
    worksheetOrder,
    xmlElement("tablePart", { "r:id": id }),
  );
  // The rows go back as they were split off: header cells are not filled from `columnNames` here.
  overlay.write(sheetPath, joinWorksheet({ frame: listed, rows }));
}

function validateTableAddition({ name, area, columnNames }: TableAddition): void {
  const refuse = (why: string) => new TableAdditionError(`Table "${name}" ${why}.`);
  // Both ends of an area are inclusive, so A5:B6 is two columns wide and A5:C5 has a header but no
  // data row.
  const width = area.endColumn - area.startColumn + 1;
  if (area.endRow <= area.startRow) throw refuse("needs a header row plus at least one data row");
  if (width !== columnNames.length)
    throw refuse(`spans ${width} columns but has ${columnNames.length} column names`);
  const seen = new Set<string>();
  // Names are compared trimmed and in lower case, so "Name" and "name " clash. The message quotes
  // the name as it was given.
  for (const column of columnNames) {
    const key = column.trim().toLowerCase();
    if (key === "") throw refuse("has a blank column name");
    if (seen.has(key)) throw refuse(`has duplicate column name "${column}"`);
    seen.add(key);
  }
}

function checkName(name: string, tables: readonly string[], definedNames: readonly string[]): void {
  const refuse = (why: string) => new TableAdditionError(`Table name "${name}" ${why}.`);
  // Serves tables and defined names alike. A defined name has no `displayName`, and the undefined
  // result equals no name. Case is ignored, so "SALES" is taken by "Sales".
  const takenBy = (xml: string) =>
    ["name", "displayName"].some(
      key => ownAttribute(xml, key)?.toLowerCase() === name.toLowerCase(),
    );
  if (tables.some(takenBy)) throw refuse("is already taken in this workbook");
  if (definedNames.some(takenBy)) throw refuse("collides with a defined name in the workbook");
  if (!isValidName(name))
    throw refuse(
      "is not valid — begin with a letter, leave out spaces, and do not name it like a cell",
    );
}

function checkArea({ name, area }: TableAddition, tables: readonly string[], frame: string): void {
  // Pairs the elements that may block the area with the words for them. Their order decides which
  // obstacle is reported when the area meets several.
  const obstacles: [elements: readonly string[], describe: (ref: string) => string][] = [
    [tables, ref => `an existing table (${ref})`],
    [childXmls(frame, "autoFilter"), ref => `the sheet auto-filter (${ref}) — clear it first`],
    [
      childXmls(childXml(frame, "mergeCells") ?? ""),
      ref => `merged cells (${ref}) — unmerge them first`,
    ],
  ];
  // An element without a `ref` yields an empty array, which `flatMap` drops.
  for (const [elements, describe] of obstacles)
    for (const ref of elements.flatMap(xml => ownAttribute(xml, "ref") ?? [])) {
      const range = parseRangeRef(ref);
      // A reference that cannot be read stops the addition, since an overlap could not be ruled
      // out.
      if (!range)
        throw new TableAdditionError(`Unsupported range reference "${ref}" in the workbook.`);
      // One shared cell is enough: C3:E4 meets A1:C3 in C3 alone.
      if (rangesOverlap(range, area))
        throw new TableAdditionError(`Table "${name}" overlaps ${describe(ref)}.`);
    }
}

function tablePartXml(
  id: number,
  { name, area, columnNames, style, bandedRows }: TableAddition,
): string {
  const ref = rangeRef(area);
  // Column ids count from 1 in the order of the names, and a line break in a name is stored as
  // `_x000a_`.
  const columns = columnNames.map((column, i) =>
    xmlElement("tableColumn", { id: i + 1, name: storedColumnName(column) }),
  );
  const look = xmlElement("tableStyleInfo", {
    name: style ?? "TableStyleMedium2",
    showFirstColumn: 0,
    showLastColumn: 0,
    showRowStripes: Number(bandedRows),
    showColumnStripes: 0,
  });
  const attributes = {
    xmlns: namespaces.main,
    id,
    name,
    displayName: name,
    ref,
    totalsRowShown: 0,
  };
  // The format fixes this order of children: filter, columns, style. The filter spans the whole
  // table, header included, because no totals row is written.
  return partXml(
    xmlElement(
      "table",
      attributes,
      xmlElement("autoFilter", { ref }) + countedList("tableColumns", columns) + look,
    ),
  );
}
