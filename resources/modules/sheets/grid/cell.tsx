/*
 * Turns one cell's finished look and box into React elements. `drawCell` drops cells with nothing
 * to show, then takes one of two paths: a plain one-line text that fits becomes a single element,
 * and anything else gets layers for bar, icon, borders, diagonals and text. On the second path the
 * text is measured once, and that width decides whether it wraps, shrinks, spills over empty
 * neighbours or, for a number, is shortened. No state is kept here; the result follows from the
 * props and from the sheet cells that a spill looks at.
 */
import type { CSSProperties, ReactNode } from "react";
import { fontForWords, shownText } from "../../../../main/common/fonts/vietnamese-fonts.ts";
import { isError } from "../../../../main/workbook/cells/shown.ts";
import type { CellBorderMeta, RichTextRun } from "../../../../main/workbook/records/index.ts";
import { cellRef } from "../../../../main/workbook/references/index.ts";
import { classNames } from "../../../../ui/index.ts";
import { filled } from "../../common/language.ts";
import { texts } from "../texts.ts";
import { isFilled, mergeAt } from "../workbook/cells.ts";
import { formatValue, isGeneral } from "../workbook/input.ts";
import type { Look } from "../workbook/look.ts";
import type { Book, CellPosition, Sheet, Style } from "../workbook/model.ts";
import { styleAt } from "../workbook/styles.ts";
import type { Axis } from "./axis.ts";
import type { Box } from "./geometry.ts";
import {
  familyOf,
  fontOf,
  LINE_HEIGHT,
  lineHeightIn,
  PADDING,
  PIXELS_PER_POINT,
  textWidth,
} from "./text-measure.ts";

/**
 * Pixels for each indent level, so an indent of 2 takes 18 from the room for text.
 */
const INDENT = 9;
/**
 * Ends the walk over neighbours, which for `centerContinuous` has no width limit. `SPILL_REACH` in
 * cells.tsx looks equally far left for texts that run into sight; a larger value here alone would
 * let such texts vanish while scrolling.
 */
const MOST_COVERED = 30;

/**
 * For a merged area, `place` is its first cell while `box` spans the whole area. `columns` is
 * needed for the widths of neighbours that a text spills over.
 */
export interface CellProps {
  book: Book;
  sheet: Sheet;
  columns: Axis;
  place: CellPosition;
  look: Look;
  box: Box;
  isMerged: boolean;
}

/** The ground, the borders and the text of one cell. Nothing for a cell that has none of them. */
export function drawCell(props: CellProps): ReactNode {
  const { place, look, box, isMerged } = props;
  const { style, text, bar, icon } = look;
  const borders = bordersOf(style);
  // Grid lines are drawn straight through merged areas, so one without a fill gets a white ground
  // to cover them.
  const background = style.fillColor ?? (isMerged ? "#fff" : undefined);
  if (!text && !borders && !background && !bar && !icon) return null;
  // Most cells of a long sheet are a bare text: one element each, which is what scrolling pays for.
  const bare = !borders && !background && !bar && !icon ? bareText(props) : undefined;
  // A cell can have a style and no content, hence the empty fallback.
  const { formula, computed, uncomputed } = look.cell ?? {};
  return (
    // biome-ignore lint/a11y/useSemanticElements: a table cannot draw only a part of itself
    // biome-ignore lint/a11y/useFocusableInteractive: one field takes the keyboard for all cells
    <div
      key={place.column}
      role="gridcell"
      aria-colindex={place.column + 1}
      className={classNames("cell", bare && "bare", (formula ?? computed) && "result")}
      data-uncomputed={uncomputed}
      title={uncomputed && filled(texts[uncomputed], cellRef(place.row, place.column))}
      style={{ ...box, background, ...bare }}
    >
      {bar && <RuleBar {...bar} />}
      {icon && <RuleIcon {...icon} />}
      {borders && <i className="cell-borders" style={borders} />}
      {style.borderDiagonal && <Diagonals style={style} />}
      {bare ? text : text && drawText(props)}
    </div>
  );
}

/** The look of a text that is one line at the foot of its cell, and fits into it; nothing for any other. */
function bareText({ sheet, look, box }: CellProps): CSSProperties | undefined {
  const { style, cell, text } = look;
  // Whatever moves the text away from the plain bottom line needs the inner elements of
  // `drawText`.
  const isPlaced =
    sheet.file.meta.rightToLeft ||
    style.indent ||
    style.textRotation ||
    style.horizontalAlignment === "centerContinuous" ||
    (style.verticalAlignment ?? "bottom") !== "bottom";
  // The cheap tests come first, so a text with line breaks or too tall a font is not measured. A
  // number that is too wide fails here as well and reaches `fittedNumber` by way of `drawText`.
  const fits =
    !text.includes("\n") &&
    (style.fontSize ?? 11) * PIXELS_PER_POINT < box.height &&
    textWidth(text, style) <= box.width - 2 * PADDING;
  if (isPlaced || cell?.rich || !fits) return undefined;
  return { ...inkOf(style, lineHeightIn(box.height, style)), textAlign: sideOf(look) };
}

function inkOf(style: Style, lineHeight: number): CSSProperties {
  return {
    font: fontOf(style, lineHeight),
    color: style.fontColor,
    textDecoration: decorationOf(style),
  };
}

function drawText(props: CellProps): ReactNode {
  const { book, sheet, look, box, isMerged } = props;
  const { style, cell } = look;
  // Settled before the indent and the spill, since both depend on the side that the text finally
  // stands on.
  const side = sheet.file.meta.rightToLeft ? mirroredSideOf(look) : sideOf(look);
  const indent = (style.indent ?? 0) * INDENT;
  const room = box.width - 2 * PADDING - indent;
  const isNumber = typeof cell?.value === "number";
  // Numbers do not wrap, whatever their style says; they are fitted instead.
  const wraps =
    !isNumber && (style.wrapText || /justify|distributed/.test(style.horizontalAlignment ?? ""));
  const width = textWidth(look.text, style);
  // Zero for wrapped or turned text, which keeps it from being shrunk, spilled or replaced by "#".
  // Negative when there is room to spare.
  const excess = wraps || style.textRotation ? 0 : width - room;
  // A wrapping text that fits into the room still counts as one line and gets the line height of
  // its box.
  const isLine = !look.text.includes("\n") && !style.textRotation && !(wraps && width > room);
  const lineHeight = isLine ? lineHeightIn(box.height, style) : LINE_HEIGHT;
  const shrinks = excess > 0 && style.shrinkToFit;
  // `centerContinuous` spills even without excess, because it centres over the cells beside it and
  // not within its own. A merged area stays inside its box.
  const spills =
    !isNumber &&
    !isMerged &&
    !shrinks &&
    (excess > 0 || style.horizontalAlignment === "centerContinuous");
  // `room + excess` is the measured width, so 11 points with a room of 60 and an excess of 20
  // shrink to 8.25. A centred text takes its indent on the left.
  const css: CSSProperties = {
    ...inkOf(
      shrinks ? { ...style, fontSize: ((style.fontSize ?? 11) * room) / (room + excess) } : style,
      lineHeight,
    ),
    ...(indent ? { [side === "right" ? "paddingRight" : "paddingLeft"]: PADDING + indent } : {}),
    ...(spills ? spillOf(props, side, excess) : {}),
  };
  // Up to 2 pixels of excess are tolerated before a number is shortened.
  const text = isNumber && excess > 2 && !shrinks ? fittedNumber(book, look, room) : look.text;
  const isLow = lineHeight < LINE_HEIGHT;
  // In a row too low for a normal line, the vertical alignment is ignored and the text stays at
  // the bottom.
  const level = (!isLow && style.verticalAlignment) || "bottom";
  // Its paper covers the lines between the cells that it runs over, but not those above them.
  const paper = {
    background: "var(--paper)",
    paddingTop: isLow ? `calc(${box.height - 1}px - ${lineHeight}em)` : undefined,
  };
  // A turn takes precedence over the paper, and a fill or bar rules the paper out, as it would
  // hide them. Rich runs are used when the shown text equals the cell's value; otherwise they
  // would show something else than the formatted text.
  return (
    <div
      className={`cell-text ${side} level-${level}${wraps && !isLine ? " wraps" : ""}`}
      style={css}
    >
      <span
        style={
          turnOf(style.textRotation) ??
          (spills && !style.fillColor && !look.bar ? paper : undefined)
        }
      >
        {cell?.rich?.length && text === cell.value
          ? cell.rich.map((run, i) => drawRun(run, i, style))
          : text}
      </span>
    </div>
  );
}

function sideOf({ style, cell }: Look): "left" | "center" | "right" {
  // An explicit alignment wins over the kind of value. `centerContinuous` and `distributed` count
  // as centre, and other named ones such as `justify` as left.
  const given = style.horizontalAlignment ?? "";
  if (given === "right") return given;
  if (/^center|distributed/.test(given)) return "center";
  if (given && given !== "general") return "left";
  if (typeof cell?.value === "boolean" || isError(cell?.value ?? null)) return "center";
  // Under the text format "@" a number stands left like a text.
  return typeof cell?.value === "number" && style.numberFormat !== "@" ? "right" : "left";
}

/** A right-to-left sheet is drawn as its mirror image, in which a plain text still begins where its cell does. */
function mirroredSideOf(look: Look): "left" | "center" | "right" {
  const side = sideOf(look);
  if (side === "center") return side;
  // Apart from centred content, an explicit left becomes right and everything else goes left,
  // numbers included.
  return look.style.horizontalAlignment === "left" ? "right" : "left";
}

/** A long text runs on over the empty cells beside its own. */
function spillOf(
  { book, sheet, columns, place, look }: CellProps,
  side: string,
  excess: number,
): CSSProperties {
  // Adds up whole columns until `wanted` is reached, so the result may exceed it: 70 wanted over
  // columns of 50 gives 100. The sheet's left edge, a filled cell or a merged area ends the walk.
  const free = (step: number, wanted: number, sameFormat = false) => {
    let width = 0;
    for (let i = 1; width < wanted && i <= MOST_COVERED; i++) {
      const next = { row: place.row, column: place.column + i * step };
      if (next.column < 0 || isFilled(sheet, next) || mergeAt(sheet, next)) break;
      // Centring across cells goes on just as long as the neighbours carry the same alignment.
      if (sameFormat && styleAt(book, sheet, next).horizontalAlignment !== "centerContinuous")
        break;
      width += columns.size(next.column);
    }
    return width;
  };
  if (look.style.horizontalAlignment === "centerContinuous")
    return { right: -free(1, Number.POSITIVE_INFINITY, true) };
  if (side !== "center")
    return side === "left" ? { right: -free(1, excess) } : { left: -free(-1, excess) };
  // Both sides grow by the smaller amount, or the text would leave its centre. With a filled cell
  // on one side, neither side grows.
  const each = Math.min(free(-1, excess / 2), free(1, excess / 2));
  return { left: -each, right: -each };
}

/** A number is never cut off: it loses decimals where its format leaves them open, else it gives way to "#". */
function fittedNumber(book: Book, { cell, style }: Look, room: number): string {
  const value = Number(cell?.value);
  if (isGeneral(style)) {
    // Tried from most to fewest decimals. Results of zero are dropped, so 0.0004 is not shown as 0
    // but goes on to the scientific form if it does not fit.
    const rounded = [8, 7, 6, 5, 4, 3, 2, 1, 0]
      .map(digits => Number(value.toFixed(digits)))
      .filter(Boolean);
    const texts = [
      ...rounded.map(one => formatValue(book, one)),
      formatValue(book, value, "0.00E+00"),
    ];
    const fitting = texts.find(text => textWidth(text, style) <= room);
    if (fitting) return fitting;
  }
  // A room of 50 with a "#" of 8 gives six signs; there is at least one even in the narrowest
  // cell.
  return "#".repeat(Math.max(1, Math.floor(room / textWidth("#", style))));
}

function decorationOf({ underline, strikethrough }: Pick<Style, "underline" | "strikethrough">) {
  return (
    [underline && "underline", strikethrough && "line-through"].filter(Boolean).join(" ") ||
    undefined
  );
}

function turnOf(rotation = 0): CSSProperties | undefined {
  // Undefined lets the caller fall back to the paper style.
  if (!rotation) return undefined;
  if (rotation === 255) return { writingMode: "vertical-lr", textOrientation: "upright" };
  if (rotation % 90 === 0)
    return { writingMode: "vertical-rl", rotate: rotation === 90 ? "180deg" : undefined };
  // CSS turns clockwise for positive angles: 45 becomes -45deg and rises, while 135 becomes 45deg
  // and falls.
  return { rotate: `${rotation > 90 ? rotation - 90 : -rotation}deg`, alignSelf: "center" };
}

function drawRun(run: RichTextRun, index: number, { fontFamily }: Style): ReactNode {
  const family = run.family ?? fontFamily;
  // A run with its own size but no bold is set to normal, so it does not inherit the cell's bold;
  // a run with neither inherits. Raised or lowered text takes 0.7em in place of its own size, and
  // "superscript" is cut to the CSS word "super".
  const css = {
    fontWeight: run.bold ? "bold" : run.size ? "normal" : undefined,
    fontStyle: run.italic ? "italic" : undefined,
    fontFamily: family && familyOf(fontForWords(family)?.font ?? family),
    fontSize: run.vertAlign ? "0.7em" : run.size && `${run.size}pt`,
    verticalAlign: run.vertAlign?.replace("script", ""),
    color: run.color,
    textDecoration: decorationOf(run),
  };
  return (
    <span key={index} style={css}>
      {shownText(run.text, family)}
    </span>
  );
}

function lineOf(border?: CellBorderMeta): string | undefined {
  if (!border) return undefined;
  const { style, color = "#000" } = border;
  // `mediumDashDot` gives 2px dashed, `hair` 1px dotted. A double line needs 3 pixels to show two
  // strokes and a gap.
  const width = /thick|double/.test(style) ? 3 : /medium|slant/.test(style) ? 2 : 1;
  const kind =
    style === "double"
      ? style
      : /dotted|hair/.test(style)
        ? "dotted"
        : /dash/i.test(style)
          ? "dashed"
          : "solid";
  return `${width}px ${kind} ${color}`;
}

function bordersOf({
  borderTop,
  borderBottom,
  borderLeft,
  borderRight,
  borderDiagonal,
}: Style): CSSProperties | undefined {
  // A diagonal alone also yields an object, though with four empty sides; that keeps `drawCell`
  // from dropping the cell or drawing it bare.
  if (!(borderTop ?? borderBottom ?? borderLeft ?? borderRight ?? borderDiagonal)) return undefined;
  return {
    borderTop: lineOf(borderTop),
    borderBottom: lineOf(borderBottom),
    borderLeft: lineOf(borderLeft),
    borderRight: lineOf(borderRight),
  };
}

function Diagonals({ style }: { style: Style }) {
  // Drawn in a unit square that is stretched over the cell; the non-scaling stroke keeps the
  // line's thickness even.
  const path = (style.diagonalDown ? "M0 0 1 1" : "") + (style.diagonalUp ? "M0 1 1 0" : "");
  return (
    <svg className="cell-cover" viewBox="0 0 1 1" preserveAspectRatio="none" aria-hidden>
      <path
        d={path}
        stroke={style.borderDiagonal?.color ?? "#000"}
        vectorEffect="non-scaling-stroke"
      />
    </svg>
  );
}

function RuleBar({ start, share, color, isSolid }: NonNullable<Look["bar"]>) {
  // Both are fractions of the cell's width: a start of 0.25 and a share of 0.5 give 25% and 50%.
  const place = { marginLeft: `${100 * start}%`, width: `${100 * share}%` };
  return (
    <i className="cell-bar" style={{ ...place, color, background: isSolid ? color : undefined }} />
  );
}

function RuleIcon({ set, rank }: { set: string; rank: number }) {
  // Five signs from lowest to highest, picked by a rank from 0 to 1. Three steps of 0, 0.5 and 1
  // take the first, third and fifth.
  const signs = /Arrows/.test(set)
    ? "↓↘→↗↑"
    : /Symbols/.test(set)
      ? "✕✕!✓✓"
      : /Quarters|Rating/.test(set)
        ? "○◔◑◕●"
        : /Flags/.test(set)
          ? "⚑⚑⚑⚑⚑"
          : "●●●●●";
  const isGrey = /Gray|Quarters|Rating/.test(set);
  // The two ends are matched exactly, so any rank between 0 and 1 is amber.
  const color = isGrey ? "#5f6673" : rank === 0 ? "#d0342c" : rank === 1 ? "#2e9b57" : "#e0a010";
  return (
    <i className="cell-icon" style={{ color }}>
      {signs[Math.round(4 * rank)]}
    </i>
  );
}
