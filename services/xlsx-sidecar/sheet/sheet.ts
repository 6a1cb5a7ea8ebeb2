import type { PackedEntry } from "../../../main/common/archive/zip-stream.ts";
import { errorMessage } from "../../../main/common/loose-values.ts";
import { firstChild } from "../../../main/common/xml/tree.ts";
import { lastRow } from "../../../main/workbook/references/a1.ts";
import type { Package, Relationship } from "../package/package.ts";
import { type Piece, piecesOf } from "../package/pieces.ts";
import { type Found, parsePart, rangeOf, wholeIn } from "../package/xml.ts";
import { SheetCells } from "./cells.ts";
import type { CellContext } from "./row-scanner.ts";
import { readSettings, type SheetSettings } from "./settings.ts";

/** A sheet as the workbook lists it. */
export interface ListedSheet {
  readonly id: string;
  readonly name: string;
  readonly hidden: boolean;
  readonly path: string | undefined;
}

/** A sheet of an open workbook: all but its cells is read. */
export interface Sheet extends ListedSheet {
  /** Its part without the rows. */
  readonly frame: Found;
  readonly relationships: readonly Relationship[];
  readonly settings: SheetSettings;
  readonly cells: SheetCells;
  readonly size: number;
  readonly rowCount: number;
  readonly columnCount: number;
}

/** A part up to this size is read in a few milliseconds. */
const smallSheet = 256 * 1024;

export async function openSheet(
  parts: Package,
  listed: ListedSheet,
  context: CellContext,
): Promise<Sheet> {
  try {
    const entry = parts.entry(listed.path);
    const { frame, finalRow } = entry ? await survey(entry) : {};
    const relationships = entry ? await parts.relationships(entry.path) : [];
    const cells = new SheetCells(entry, context);
    const size = entry?.size ?? 0;
    // Many programs declare no extent, or a wrong one.
    const declared = rangeOf(firstChild(frame, "dimension")?.attributes.ref);
    const trusted = size > smallSheet && finalRow !== undefined && declared;
    const extent = trusted && trusted.endRow >= finalRow ? trusted : undefined;
    await (extent ? cells.through(0) : cells.whole());
    return {
      ...listed,
      frame,
      relationships,
      settings: readSettings(frame, relationships, context.palette),
      cells,
      size,
      rowCount: Math.max(cells.lastRow, (extent && finalRow) ?? 0) + 1,
      columnCount: Math.max(cells.lastColumn, extent?.endColumn ?? 0) + 1,
    };
  } catch (cause) {
    throw new Error(`The sheet "${listed.name}" cannot be read: ${errorMessage(cause)}`, { cause });
  }
}

/** Merges, rules and sparklines stand behind the rows. Passing over these takes a tenth of the time of reading them. */
async function survey(entry: PackedEntry): Promise<{ frame?: Found; finalRow?: number }> {
  let xml = "";
  let finalPieces: Piece[] = [];
  for await (const piece of piecesOf(entry, "sheetData", "row")) {
    if (piece.kind === "frame") xml += piece.text();
    else finalPieces = [...finalPieces.slice(-1), piece];
  }
  const rows = finalPieces.map(piece => piece.text()).join("");
  const number = /^<row[^>]*\sr="(\d+)"/.exec(rows.slice(rows.lastIndexOf("<row")))?.[1];
  const count = wholeIn(number, 1, lastRow + 1);
  return { frame: parsePart(xml), finalRow: count && count - 1 };
}
