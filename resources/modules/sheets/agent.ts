import { z } from "zod";
import { StyleDelta } from "../../../main/workbook/records/cell-edits.ts";
import { ChartAddition } from "../../../main/workbook/records/object-edits.ts";
import { cellRef, compactRangeRef } from "../../../main/workbook/references/index.ts";
import { type AgentDefinition, agentTool } from "../common/index.ts";
import { insertChart } from "./commands/charts.ts";
import { withRoomForNumbers } from "./grid/sizes.ts";
import type { Session } from "./session.ts";
import { tavri } from "./tavri.ts";
import { texts } from "./texts.ts";
import { type Area, requireArea } from "./workbook/areas.ts";
import { cellAt, holding, isFilled, loadCells, mapCells, usedPart } from "./workbook/cells.ts";
import { checkedFormat } from "./workbook/input.ts";
import { textAt } from "./workbook/look.ts";
import type { Book, Sheet } from "./workbook/model.ts";
import { absoluteRef, heightOf, placesIn, rangeAt, startOf, widthOf } from "./workbook/ranges.ts";
import { addSheet } from "./workbook/sheets.ts";
import { formatCells } from "./workbook/styles.ts";
import {
  requireUnprotected,
  requireValid,
  requireWritable,
  typedCell,
} from "./workbook/writing.ts";

const MOST_READ = 2000;

const system = `The document is a workbook of sheets with cells. Call describe_workbook first, and read cells before you change them.
Name cells like B2:D9 or 'Lớp 6A'!B2:D9; without a sheet's name they lie in the sheet that the user sees.
Write formulas with English function names, commas between arguments and decimal points. Prefer a formula to a number that you worked out.
Put all changes that belong together into one call: each call is one step of the user's undo.
To point at cells in your answer, link to them as read_range tells: [B2](sheetnav://Sheet1!B2).`;

const reference = z.string().describe("Like B2:D9, or 'Lớp 6A'!B2:D9.");
const Value = z.union([z.string(), z.number(), z.boolean(), z.null()]);

/** The agent of an open workbook. */
export function workbookAgent(session: Session): AgentDefinition {
  const area = (text: string) => requireArea(session.book, session.sheet, text);
  const tools = [
    agentTool({
      name: "describe_workbook",
      label: texts.agentReads,
      description:
        "Lists the sheets with their sizes, the named ranges, and what the user has selected.",
      input: z.object({}),
      run: () => describe(session),
    }),
    agentTool({
      name: "read_range",
      label: texts.agentReads,
      description: `Reads the filled cells of a range, at most ${MOST_READ} cells at a time, with their formulas.`,
      input: z.object({ range: reference }),
      run: ({ range }) => read(session, range),
    }),
    agentTool({
      name: "write_cells",
      label: texts.agentWrites,
      description:
        "Writes blocks of rows, each from its first cell, and answers with what the cells then show. A text that begins with = is a formula, a date is written 2025-09-05, and null empties a cell. If one cell cannot be written, nothing changes.",
      input: z.object({
        blocks: z
          .array(z.object({ start: reference, rows: z.array(z.array(Value)).min(1) }))
          .min(1),
      }),
      async run({ blocks }) {
        const written: string[] = [];
        await session.change(async (before, home) => {
          let book = before;
          for (const { start, rows } of blocks) {
            const { sheet, range: first } = requireArea(
              book,
              book.sheets.find(({ id }) => id === home.id) ?? home,
              start,
            );
            const range = rangeAt(
              startOf(first),
              rows.length,
              Math.max(1, ...rows.map(row => row.length)),
            );
            await loadCells(sheet, range);
            book = withRoomForNumbers(book, write(book, { sheet, range }, rows), range);
            written.push(absoluteRef(sheet.name, range));
          }
          return book;
        });
        return Promise.all(written.slice(0, 10).map(range => read(session, range)));
      },
    }),
    agentTool({
      name: "format_cells",
      label: texts.agentFormats,
      description: "Changes the format of a range. Colours are written #RRGGBB.",
      input: z.object({ range: reference, format: StyleDelta }),
      run({ range: text, format }) {
        const { sheet, range } = area(text);
        if (format.numberFormat) checkedFormat(format.numberFormat);
        requireUnprotected(sheet);
        return session.changeCells(sheet => formatCells(sheet, range, format), range, sheet.id);
      },
    }),
    agentTool({
      name: "add_sheet",
      label: texts.agentWrites,
      description: "Adds an empty sheet behind the others.",
      input: z.object({ name: z.string() }),
      run: ({ name }) => session.change(book => addSheet(book, name)),
    }),
    agentTool({
      name: "add_chart",
      label: texts.agentWrites,
      description: "Adds a chart of a range whose first row names its columns.",
      input: z.object({
        range: reference,
        type: ChartAddition.shape.chartType,
        title: z.string().default(""),
      }),
      run: ({ range, type, title }) => insertChart(session, range, type, title),
    }),
    agentTool({
      name: "name_workbook",
      label: texts.agentWrites,
      description: "Gives a new workbook that has no name yet one that says what it holds.",
      input: z.object({ name: z.string().min(1).max(40) }),
      run: ({ name }) =>
        session.store.inTurn(() => tavri.workbook.autoRename(session.book.file.sessionId, name)),
    }),
  ];
  const navigate = (target: number | string) =>
    typeof target === "string" && session.goTo(target.replace("sheetnav://", ""));
  return { system, tools, navigate };
}

function describe({ book, sheet, selection, fileName }: Session) {
  const sheets = book.sheets.map(({ name, hidden, extent }) => ({
    name,
    used: compactRangeRef(rangeAt({ row: 0, column: 0 }, extent.rows, extent.columns)),
    hidden: hidden || undefined,
  }));
  const names = book.names.map(({ name, formula }) => ({ name, formula }));
  return {
    file: fileName,
    untitled: book.file.untitled && fileName === book.file.name,
    sheets,
    names,
    shown: sheet.name,
    selected: compactRangeRef(selection.range),
  };
}

async function read(session: Session, text: string) {
  await session.store.inTurn(() => session.calculated());
  const { book } = session;
  const { sheet, range: asked } = requireArea(book, session.sheet, text);
  const used = usedPart(sheet, asked);
  const rows = Math.min(heightOf(used), Math.max(1, Math.floor(MOST_READ / widthOf(used))));
  const range = rangeAt(startOf(used), rows, widthOf(used));
  await loadCells(sheet, range);
  const cells = placesIn(range)
    .filter(place => isFilled(sheet, place))
    .map(place => {
      const { value = null, formula } = cellAt(sheet, place) ?? {};
      const shown = textAt(book, sheet, place);
      const isPlain =
        !formula && (typeof value !== "number" || shown.replace(",", ".") === String(value));
      return [
        cellRef(place.row, place.column),
        isPlain ? value : { value, shown, formula: formula && `=${formula}` },
      ];
    });
  return {
    link: `sheetnav://${encodeURI(absoluteRef(sheet.name, range)).replaceAll("(", "%28").replaceAll(")", "%29")}`,
    cells: Object.fromEntries(cells),
    readOnFromRow: range.endRow < used.endRow ? range.endRow + 2 : undefined,
  };
}

function write(
  book: Book,
  { sheet, range }: Area,
  rows: readonly (readonly z.infer<typeof Value>[])[],
): Sheet {
  requireWritable(book, sheet, range);
  return mapCells(sheet, range, (old, place) => {
    const value = rows[place.row - range.startRow]?.[place.column - range.startColumn];
    if (value === undefined) return undefined;
    const isTyped = typeof value === "string" && /^(=|\d{4}-\d\d-\d\d$)/.test(value);
    const cell = isTyped ? typedCell(book, old, value) : holding(old, { value });
    requireValid(book, sheet, place, cell);
    return cell;
  });
}
