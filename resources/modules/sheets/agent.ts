/*
 * Gives a language model its instructions and tools for an open workbook. Sheet names, ranges and
 * values arrive as text and are resolved against the book of the moment. A view keeps what the
 * agent has seen since the question was asked: reading adds to it, and writing compares with it
 * first, so that a cell changed by somebody else is not replaced. Changes go through the session,
 * and a write is answered by reading the cells again.
 */
import { z } from "zod";
import { typedNumber } from "../../../main/common/typed-numbers.ts";
import { typedValue } from "../../../main/common/typed-values.ts";
import { StyleDelta } from "../../../main/workbook/records/cell-edits.ts";
import { ChartAddition } from "../../../main/workbook/records/object-edits.ts";
import { cellRef, compactRangeRef } from "../../../main/workbook/references/index.ts";
import { type AgentDefinition, agentTool } from "../common/index.ts";
import { describeRange } from "./agent-range.ts";
import { AgentView } from "./agent-view.ts";
import { insertChart } from "./commands/charts.ts";
import { withRoomForNumbers } from "./grid/sizes.ts";
import type { Session } from "./session.ts";
import { tavri } from "./tavri.ts";
import { texts } from "./texts.ts";
import { type Area, requireArea } from "./workbook/areas.ts";
import { holding, loadCells, mapCells, usedPart } from "./workbook/cells.ts";
import { checkedFormat } from "./workbook/input.ts";
import type { Book, Cell, CellPosition, Sheet } from "./workbook/model.ts";
import { absoluteRef, heightOf, rangeAt, startOf, widthOf } from "./workbook/ranges.ts";
import { addSheet } from "./workbook/sheets.ts";
import { formatCells, styleOf } from "./workbook/styles.ts";
import { inFontOfToday, typedCell } from "./workbook/typed-cell.ts";
import { requireValid } from "./workbook/validation.ts";
import { obstaclesIn, requireUnprotected, requireWritable } from "./workbook/writing.ts";

const MOST_READ = 2000;

const system = `The document is a workbook of sheets with cells. Call describe_workbook first, and read cells before you change them.
Name cells like B2:D9 or 'Lớp 6A'!B2:D9; without a sheet's name they lie in the sheet that the user saw when she asked.
Write formulas with English function names, commas between arguments and decimal points. Prefer a formula to a number that you worked out.
Put all changes that belong together into one call: each call is one step of the user's undo.
You cannot change hidden rows and columns, nor cells that the user has changed since you read them: read again, or tell her.
To point at cells in your answer, link to them as read_range tells: [B2](sheetnav://Sheet1!B2).`;

const reference = z.string().describe("Like B2:D9, or 'Lớp 6A'!B2:D9.");
/**
 * Null is a value of its own here, meaning an emptied cell, and differs from a position that a
 * short row does not reach.
 */
const Value = z.union([z.string(), z.number(), z.boolean(), z.null()]);

/** The agent of an open workbook. */
export function workbookAgent(session: Session): AgentDefinition {
  // The tools look this variable up when they run, so replacing it in `begin` reaches all of them
  // at once.
  let view = new AgentView(session);
  // Falls back to the sheet in sight if the one from the time of the question is no longer in the
  // book.
  const homeIn = (book: Book) => book.sheets.find(({ id }) => id === view.sheetId) ?? session.sheet;
  const area = (text: string) => requireArea(session.book, homeIn(session.book), text);
  const read = async (range: string) => {
    // Waits for the calculation in the store's turn, so that formulas are told, and remembered,
    // with their results. The area is resolved only afterwards, from the book as it is by then.
    await session.store.inTurn(() => session.calculated());
    const known = partOf(area(range));
    // The cells must be there before the description, which reads them without waiting.
    await loadCells(known.sheet, known.range);
    view.know(known);
    // The range is passed once more in full, since `known` may have been cut short. From the
    // difference `describeRange` tells at which row to read on.
    return describeRange(session.book, known, area(range).range);
  };
  const tools = [
    agentTool({
      name: "describe_workbook",
      label: texts.agentReads,
      description:
        "Lists the sheets with their sizes, the named ranges, and what the user has selected.",
      input: z.object({}),
      run: () => describe(session, homeIn(session.book), view.selected),
    }),
    agentTool({
      name: "read_range",
      label: texts.agentReads,
      description: `Reads the filled cells of a range, at most ${MOST_READ} cells at a time, with their formulas, notes and pictures.`,
      input: z.object({ range: reference }),
      run: ({ range }) => read(range),
    }),
    agentTool({
      name: "write_cells",
      label: texts.agentWrites,
      description:
        "Writes blocks of rows, each from its first cell, and answers with what the cells then show. A text that begins with = is a formula, a date is written 2025-09-05, a number has a decimal point and no other marks, and null empties a cell. If one cell cannot be written, nothing changes.",
      input: z.object({
        blocks: z
          .array(z.object({ start: reference, rows: z.array(z.array(Value)).min(1) }))
          .min(1),
      }),
      // Works through the blocks within a single change. A throw in any of them leaves the
      // callback before it returns a book, so the blocks before it are not applied either.
      async run({ blocks }) {
        const written: string[] = [];
        await session.change(async before => {
          // Carries the result of each block to the next, so a later block builds on the earlier
          // ones.
          let book = before;
          for (const { start, rows } of blocks) {
            const { sheet, range: first } = requireArea(book, homeIn(book), start);
            // Only the first cell of `start` counts; the size comes from the rows. Rows of 3 and 1
            // values make a range of 2 by 3, and the 1 keeps a column even if all rows are empty.
            const range = rangeAt(
              startOf(first),
              rows.length,
              Math.max(1, ...rows.map(row => row.length)),
            );
            await loadCells(sheet, range);
            // Has to be asked before the block is written, as the agent's own values would
            // otherwise count as a change by somebody else.
            const changed = view.changedIn({ sheet, range });
            if (changed)
              throw new Error(
                `${cellRef(changed.row, changed.column)} has changed since you read it. Read it again.`,
              );
            book = withRoomForNumbers(book, write(book, { sheet, range }, rows), range);
            // Resolved again because `sheet` is still the one from before the write. Remembering
            // that one would make the agent's next write to these cells look like a clash with the
            // user.
            view.know(requireArea(book, homeIn(book), absoluteRef(sheet.name, range)));
            written.push(absoluteRef(sheet.name, range));
          }
          return book;
        });
        // Reads back the first ten blocks at most, which keeps the answer short. It happens after
        // the change, so formulas come with their results.
        return Promise.all(written.slice(0, 10).map(read));
      },
    }),
    agentTool({
      name: "format_cells",
      label: texts.agentFormats,
      description: "Changes the format of a range. Colours are written #RRGGBB.",
      input: z.object({ range: reference, format: StyleDelta }),
      run({ range: text, format }) {
        const { sheet, range } = area(text);
        // Called for its refusal alone, as the result is not used; a bad format thus stops the
        // tool before a change has begun.
        if (format.numberFormat) checkedFormat(format.numberFormat);
        requireUnprotected(sheet);
        // The id sends the change to the agent's sheet, which need not be the one in sight. The
        // inner `sheet` is the one handed over when the change runs, not the one resolved above.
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
      run: ({ range, type, title }) =>
        insertChart(session, range, type, title, homeIn(session.book)),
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
  // Starts each question with nothing read: until then the cells are compared with the book as it
  // was at this moment.
  const begin = () => {
    view = new AgentView(session);
  };
  return { system, tools, begin, navigate };
}

function describe({ book, fileName }: Session, sheet: Sheet, selected: string) {
  // The used range starts at A1 whatever the first filled cell is, so an extent of 40 rows and 5
  // columns is told as A1:E40.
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
    selected,
  };
}

/** As much of an area as is read at once. */
function partOf({ sheet, range: asked }: Area): Area {
  const used = usedPart(sheet, asked);
  // Cuts by whole rows: 26 columns leave room for 76 of them. A range wider than the limit still
  // gives one row, so that reading always gets on.
  const rows = Math.min(heightOf(used), Math.max(1, Math.floor(MOST_READ / widthOf(used))));
  return { sheet, range: rangeAt(startOf(used), rows, widthOf(used)) };
}

/**
 * Builds the new sheet for one block. Each cell is checked in its new state, and the first one
 * that may not be written ends the whole block with an error.
 */
function write(
  book: Book,
  { sheet, range }: Area,
  rows: readonly (readonly z.infer<typeof Value>[])[],
): Sheet {
  requireWritable(book, sheet, range);
  const obstacleAt = obstaclesIn(sheet, range);
  return mapCells(sheet, range, (old, place) => {
    const value = rows[place.row - range.startRow]?.[place.column - range.startColumn];
    // A row shorter than the widest one ends up here: nothing was given for this place, which is
    // not the same as null.
    if (value === undefined) return undefined;
    // Typed texts take the first way. Numbers, booleans, null and texts that are no number take
    // the second, which puts the value itself into the old cell.
    const cell =
      writtenCell(book, sheet, place, value) ??
      inFontOfToday(holding(old, { value }), styleOf(book, old));
    // The new cell is passed along with the place, so this can only be asked once the cell has
    // been made.
    const obstacle = obstacleAt(place, cell);
    if (obstacle) throw obstacle;
    requireValid(book, sheet, place, cell);
    return cell;
  });
}

/**
 * A cell as it would be if the user had typed the text; nothing for what is stored as it comes. Some models send every
 * number as a text.
 */
function writtenCell(
  book: Book,
  sheet: Sheet,
  place: CellPosition,
  value: z.infer<typeof Value>,
): Cell | undefined {
  if (typeof value !== "string") return undefined;
  // Formulas and ISO dates are settled first and with a decimal point, so the check for two
  // readings further down never sees them.
  if (/^(=|\d{4}-\d\d-\d\d$)/.test(value)) return typedCell(book, sheet, place, value, ".");
  // Digits after a leading zero are a code, so 0912 stays a text, while 0 and 0.5 may still be
  // numbers. A percent sign is taken off for this question only; the cell is made from the full
  // text.
  const isNumber = !/^0\d+$/.test(value) && typedNumber(value.replace(/%$/, "")) !== undefined;
  const cell = isNumber ? typedCell(book, sheet, place, value) : undefined;
  if (typeof cell?.value !== "number") return undefined;
  // Both readings must agree. 7.125 is refused, because with a decimal comma it would be 7125; a
  // fourth digit, as in 1.2340, rules out a group of thousands.
  if (typedValue(value, ",")?.value !== typedValue(value, ".")?.value)
    throw new Error(`${value} may be read in two ways. Write 1234.5 or 1234 or 1.2340 instead.`);
  return cell;
}
