/** The formats of cells: the file's, with the user's changes and the chosen theme laid over them. */

import { hexColor } from "../../../../main/common/hex-color.ts";
import { type BorderLineStyle, StyleDelta } from "../../../../main/workbook/records/cell-edits.ts";
import { boundedPart, cellAt, formatAt, mapShown, usedPart } from "./cells.ts";
import { changeLines } from "./lines.ts";
import type { Book, Cell, CellPosition, CellRange, Formatted, Sheet, Style } from "./model.ts";
import { isWholeColumns } from "./ranges.ts";

/**
 * The names matter beyond being keys: drawBorders matches a single side against their endings, as
 * "bordertop" ends with "top".
 */
export const edges = ["borderTop", "borderBottom", "borderLeft", "borderRight"] as const;

export const plain: Style = {
  bold: false,
  italic: false,
  underline: false,
  strikethrough: false,
  wrapText: false,
  diagonalUp: false,
  diagonalDown: false,
};

/**
 * Lays three layers over each other: the style of the file, the colours and fonts of the chosen
 * theme, then the cell's delta. The delta comes last, so a colour that the user picked survives a
 * change of theme. An index without a stored style counts as plain.
 */
export function styleOf(book: Book, { styleIndex = 0, delta }: Formatted): Style {
  const stored = book.file.styles[styleIndex] ?? plain;
  const style = book.theme ? themed(stored, book) : stored;
  if (!delta) return style;
  const { protectionLocked, ...rest } = delta;
  // A null in a delta takes a property away. As undefined it still stands in the spread below and
  // so covers the stored value.
  const changes = Object.entries(rest).map(([key, value]) => [key, value ?? undefined]);
  const unlocked = protectionLocked === undefined ? style.unlocked : !protectionLocked;
  return { ...style, ...Object.fromEntries(changes), unlocked };
}

export const styleAt = (book: Book, sheet: Sheet, place: CellPosition) =>
  styleOf(book, formatAt(sheet, place));

function themed(style: Style, { theme }: Book): Style {
  // Without a theme slot the default of -1 finds nothing, and the style keeps its own colour. The
  // sign of the tint picks black or white and its size the share: -0.25 on "#4472C4" takes red
  // from 68 to 51.
  const colour = (slot = -1, tint = 0) => {
    const base = theme?.colors?.values[slot];
    return base && mixed(base, tint < 0 ? "#000000" : "#ffffff", Math.abs(tint));
  };
  return {
    ...style,
    fontColor: colour(style.fontColorTheme, style.fontColorTint) ?? style.fontColor,
    fillColor: colour(style.fillColorTheme, style.fillColorTint) ?? style.fillColor,
    fontFamily: (style.fontScheme && theme?.fonts?.[style.fontScheme]) ?? style.fontFamily,
  };
}

/** The colour at a share of the way from one to another. */
export function mixed(from: string, to: string, share: number): string {
  const channel = (colour: string, at: number) => Number.parseInt(colour.slice(at, at + 2), 16);
  const channels = [1, 3, 5].map(at => channel(from, at) * (1 - share) + channel(to, at) * share);
  return hexColor(channels);
}

/** The six colours of the theme that charts and tables take. */
export function accentsOf({ theme, file }: Book): string[] {
  // Slots 4 to 9 of the palette. A shorter palette gives fewer than six, so whoever picks one by
  // number needs a fallback.
  const usual = ["#4472C4", "#ED7D31", "#A5A5A5", "#FFC000", "#5B9BD5", "#70AD47"];
  return (theme?.colors?.values ?? file.themeColors)?.slice(4, 10) ?? usual;
}

export const restyled = (cell: Cell, delta: StyleDelta): Cell => ({
  ...cell,
  delta: { ...cell.delta, ...delta },
});

/** Whole columns take the format for the cells still to come too. */
export function formatCells(sheet: Sheet, range: CellRange, delta: StyleDelta): Sheet {
  if (!isWholeColumns(range))
    return mapShown(sheet, boundedPart(sheet, range), cell => restyled(cell, delta));
  // Places without a cell are passed over here; the column style set below covers them, so no
  // cells have to be made for them.
  const formatted = mapShown(sheet, usedPart(sheet, range), (cell, place) =>
    cellAt(sheet, place) ? restyled(cell, delta) : undefined,
  );
  const span = { start: range.startColumn, end: range.endColumn };
  return changeLines(formatted, { kind: "set-col-style", ...span, style: delta });
}

export function clearFormats(sheet: Sheet, range: CellRange): Sheet {
  return mapShown(sheet, usedPart(sheet, range), cell =>
    cell.styleIndex || cell.delta
      ? { ...cell, styleIndex: 0, delta: undefined, reset: true }
      : undefined,
  );
}

/** A cell in another format, as far as a save can name it. */
export function inFormat(book: Book, cell: Cell, format: Formatted): Cell {
  // Deltas are compared as objects, not by content. Getting the very same cell back is how
  // inFormatWithinBorders sees that nothing differs.
  if ((cell.styleIndex ?? 0) === (format.styleIndex ?? 0) && cell.delta === format.delta)
    return cell;
  // The style index is folded into the delta, so the cell stands on style 0 with everything else
  // spelled out as changes.
  return { ...cell, styleIndex: 0, reset: true, delta: deltaOf(book, format) };
}

/** A cell in another format, if it has none of its own. */
export const inFormatIfPlain = (book: Book, cell: Cell, format: Formatted = {}): Cell =>
  cell.styleIndex || cell.delta || !(format.styleIndex || format.delta)
    ? cell
    : inFormat(book, cell, format);

/** A cell in another format, but with the borders that it has: those belong to the place. */
export function inFormatWithinBorders(book: Book, cell: Cell, format: Formatted): Cell {
  if (inFormat(book, cell, format) === cell) return cell;
  const own = deltaOf(book, cell);
  // An edge that the cell lacks is listed as undefined on purpose: in the spread below it keeps
  // out the border of the other format.
  const borders = Object.fromEntries(edges.map(edge => [edge, own[edge]]));
  const delta = { ...deltaOf(book, format), ...borders };
  // Compares by content: undefined entries are dropped and the rest sorted, so neither they nor
  // the order of keys make two deltas differ.
  const words = (one: StyleDelta) =>
    JSON.stringify(
      Object.entries(one)
        .filter(([, value]) => value !== undefined)
        .sort(),
    );
  return words(delta) === words(own) ? cell : { ...cell, styleIndex: 0, reset: true, delta };
}

/**
 * Keyed by the style object, so that many cells of one style share one comparison, and held
 * weakly, so that entries can go when the styles do.
 */
const deltas = new WeakMap<Style, StyleDelta>();

/** What turns the workbook's default format into the given one. */
export function deltaOf(book: Book, { styleIndex = 0, delta }: Formatted): StyleDelta {
  // Reads the stored styles and not styleOf, so theme colours are never written into a delta as if
  // the user had chosen them.
  const [base, style] = [book.file.styles[0] ?? plain, book.file.styles[styleIndex] ?? plain];
  const stored = deltas.get(style) ?? difference(base, style);
  deltas.set(style, stored);
  // Without a delta of its own the cell gets the cached object itself, so callers must copy it and
  // not change it.
  return delta ? { ...stored, ...delta } : stored;
}

function difference(base: Style, style: Style): StyleDelta {
  // Goes by the keys of the schema, so a property that a delta cannot hold, or a value that it
  // would not accept, is left out.
  const entries = Object.entries(StyleDelta.shape).flatMap(([key, schema]) => {
    const [from, to] = [base[key as keyof Style], style[key as keyof Style]];
    return from !== to && to !== undefined && schema.safeParse(to).success ? [[key, to]] : [];
  });
  return { ...Object.fromEntries(entries), ...(style.unlocked ? { protectionLocked: false } : {}) };
}

export type BorderSides = "all" | "outer" | "top" | "bottom" | "left" | "right" | "none";

export function drawBorders(
  sheet: Sheet,
  selected: CellRange,
  sides: BorderSides,
  line: { style: BorderLineStyle; color: string },
): Sheet {
  // The range is cut before its rims are compared, so the bottom line of a large selection falls
  // on the last row that is really drawn.
  const range = boundedPart(sheet, selected);
  return mapShown(sheet, range, (cell, { row, column }) => {
    const outer = {
      borderTop: row === range.startRow,
      borderBottom: row === range.endRow,
      borderLeft: column === range.startColumn,
      borderRight: column === range.endColumn,
    };
    // "all" and "none" take the four edges of each cell, the others only edges on the rim. For
    // B2:C3, "outer" gives B2 its top and left, while "top" touches just B2 and C2.
    const drawn = edges.filter(
      edge =>
        sides === "all" ||
        sides === "none" ||
        (outer[edge] && (sides === "outer" || edge.toLowerCase().endsWith(sides))),
    );
    const delta = Object.fromEntries(drawn.map(edge => [edge, sides === "none" ? null : line]));
    return drawn.length ? restyled(cell, delta) : undefined;
  });
}
