/** How a sheet is cut into printed pages. */
import type { PdfExportRequest } from "../../../../bridge/records/sheets.ts";
import { type Span, spanOf } from "../../../../main/workbook/references/shift.ts";
import type { Axis } from "../grid/axis.ts";
import { boxOf, boxOfAnchor, geometryOf } from "../grid/geometry.ts";
import { textWidth } from "../grid/text-measure.ts";
import { boundedPart, occupiedRange, rowOf, rowsInUse } from "../workbook/cells.ts";
import type { FileSetup } from "../workbook/file-layout.ts";
import { type Book, type CellRange, layoutOf, type Sheet } from "../workbook/model.ts";
import { around, parseArea, rangeBetween } from "../workbook/ranges.ts";
import { edges, styleOf } from "../workbook/styles.ts";

const PIXELS_PER_INCH = 96;
export const HEADINGS = { width: 36, height: 20 };

/** By the file's numbers for them; in inches, upright. */
export const papers = {
  9: { name: "A4", width: 8.27, height: 11.69 },
  8: { name: "A3", width: 11.69, height: 16.54 },
  11: { name: "A5", width: 5.83, height: 8.27 },
  1: { name: "Letter", width: 8.5, height: 11 },
  5: { name: "Legal", width: 8.5, height: 14 },
  3: { name: "Tabloid", width: 11, height: 17 },
} as const;

const marginPresets = {
  normal: { left: 0.7, right: 0.7, top: 0.75, bottom: 0.75 },
  wide: { left: 1, right: 1, top: 1, bottom: 1 },
  narrow: { left: 0.25, right: 0.25, top: 0.75, bottom: 0.75 },
};

export interface Page {
  readonly range: CellRange;
  /** The rows that are repeated above it. */
  readonly titles?: CellRange;
}

export type Printing = Pick<PdfExportRequest, "landscape" | "pageSize" | "margins" | "scale"> & {
  pages: Page[];
};

export function paginate(book: Book, sheet: Sheet): Printing {
  const setup: FileSetup = layoutOf(sheet).setup;
  const geometry = geometryOf(book, sheet);
  const paper = papers[setup.paperSize as keyof typeof papers] ?? papers[9];
  const landscape = setup.orientation === "landscape";
  const given = setup.margins
    ? marginPresets[setup.margins]
    : (setup.inches ?? marginPresets.normal);
  const [left = 0, right = 0, top = 0, bottom = 0] = [
    given.left,
    given.right,
    given.top,
    given.bottom,
  ].map(inches => Math.min(2, inches));
  const width = ((landscape ? paper.height : paper.width) - left - right) * PIXELS_PER_INCH - 4;
  const height = ((landscape ? paper.width : paper.height) - top - bottom) * PIXELS_PER_INCH - 4;
  const named = setup.printArea?.split(",").flatMap(ref => parseArea(ref)?.range ?? []);
  const areas = named?.map(range => boundedPart(sheet, range)) ?? [printedRange(book, sheet)];
  const titles = parseArea(setup.printTitles ?? "")?.range;
  const headings = setup.printHeadings ? HEADINGS : { width: 0, height: 0 };
  const titleHeight = titles ? boxOf(geometry, titles).height : 0;

  const whole = boxOf(geometry, areas.reduce(around));
  const fitting = (pages = 1, room: number, repeated: number, needed: number) =>
    pages ? (pages * room * (pages > 1 ? 0.95 : 1)) / (needed + pages * repeated + 1) : 1;
  const wanted = setup.fitToPage
    ? Math.min(
        1,
        fitting(setup.fitToWidth, width, headings.width, whole.width),
        fitting(setup.fitToHeight, height, headings.height + titleHeight, whole.height),
      )
    : (setup.scale ?? 100) / 100;
  const scale = Math.max(0.1, Math.min(2, wanted));
  const breaks = (list: number[] = []) => (setup.fitToPage ? [] : list);
  const pages = areas.flatMap(area =>
    cut(
      geometry.columns,
      spanOf(area, "column"),
      width / scale - headings.width,
      breaks(setup.colBreaks),
    ).flatMap(across =>
      cut(
        geometry.rows,
        spanOf(area, "row"),
        height / scale - headings.height - titleHeight,
        breaks(setup.rowBreaks),
      ).map(down => {
        const columns = { startColumn: across.start, endColumn: across.end };
        const repeats = titles && down.start > titles.endRow;
        return {
          range: { ...columns, startRow: down.start, endRow: down.end },
          titles: repeats ? { ...titles, ...columns } : undefined,
        };
      }),
    ),
  );
  return { landscape, pageSize: paper.name, margins: { left, right, top, bottom }, scale, pages };
}

function cut(axis: Axis, { start, end }: Span, room: number, breaks: readonly number[]): Span[] {
  const pieces: Span[] = [];
  for (let first = start; first <= end; ) {
    const fitting = Math.max(first, axis.indexAt(axis.start(first) + room) - 1);
    const last = Math.min(
      end,
      fitting,
      ...breaks.filter(index => index > first).map(index => index - 1),
    );
    if (axis.end(last) > axis.start(first)) pieces.push({ start: first, end: last });
    first = last + 1;
  }
  return pieces;
}

/** From A1 to the last of what shows on paper. */
function printedRange(book: Book, sheet: Sheet): CellRange {
  const geometry = geometryOf(book, sheet);
  const { visuals, merges } = layoutOf(sheet);
  const cells = occupiedRange(
    sheet,
    cell => cell.value !== null || edges.some(edge => styleOf(book, cell)[edge]),
  );
  const corners = visuals
    .filter(visual => !visual.removed)
    .map(visual => boxOfAnchor(geometry, visual.anchor))
    .map(box => ({
      row: geometry.rows.indexAt(box.top + box.height),
      column: geometry.columns.indexAt(box.left + box.width),
    }));
  const reach = { row: 0, column: geometry.columns.indexAt(rightOfTexts(book, sheet)) };
  return [...merges, ...[...corners, reach].map(corner => rangeBetween(corner))].reduce(
    around,
    cells,
  );
}

/** How far the texts run that end a row. */
function rightOfTexts(book: Book, sheet: Sheet): number {
  const { columns } = geometryOf(book, sheet);
  let right = 0;
  for (const row of rowsInUse(sheet)) {
    const cells = rowOf(sheet, row);
    const column = cells.findLastIndex(cell => (cell?.value ?? null) !== null);
    const cell = cells[column];
    const style = cell && styleOf(book, cell);
    if (
      typeof cell?.value === "string" &&
      style &&
      !style.wrapText &&
      (style.horizontalAlignment ?? "left") === "left"
    )
      right = Math.max(right, columns.start(column) + textWidth(cell.value, style));
  }
  return right;
}
