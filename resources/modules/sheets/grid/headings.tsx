/*
 * Draws the headings of one stretch of rows or columns, each placed in pixels by its axis. The
 * same code serves both directions: spanOf picks the side of a range that matters, and the box
 * swaps its sides to match.
 */
import { columnLetters } from "../../../../main/workbook/references/index.ts";
import { spanOf } from "../../../../main/workbook/references/shift.ts";
import { classNames } from "../../../../ui/index.ts";
import type { CellRange, Line } from "../workbook/model.ts";
import type { Axis } from "./axis.ts";

interface HeadingsProps {
  line: "row" | "column";
  axis: Axis;
  range: CellRange;
  /** How far they reach out from the cells. */
  depth: number;
  lines?: ReadonlyMap<number, Line>;
  selected?: CellRange;
}

/** The letters above the columns of a range, or the numbers beside its rows. */
export function Headings({ line, axis, range, depth, lines, selected }: HeadingsProps) {
  const { start, end } = spanOf(range, line);
  const marked = selected && spanOf(selected, line);
  return axis.shown(start, end).map(index => {
    const [at, size] = [axis.start(index), axis.size(index)];
    // The negative offset puts a heading just outside the cells, ending where they begin at 0.
    const box =
      line === "row"
        ? { top: at, height: size, left: -depth, width: depth }
        : { left: at, width: size, top: -depth, height: depth };
    // A line of size 0 marks the heading after it: with row index 3 hidden, index 4 gets
    // "after-hidden".
    const classes = classNames(
      `heading of-${line}`,
      marked && index >= marked.start && index <= marked.end && "is-selected",
      index > 0 && axis.size(index - 1) === 0 && "after-hidden",
      !!lines?.get(index)?.level && "is-grouped",
    );
    // The grid reads data-grip and data-index on a double click to know which line to resize.
    return (
      <div key={index} className={classes} style={box} aria-hidden>
        {line === "row" ? index + 1 : columnLetters(index)}
        <i data-grip={line} data-index={index} />
      </div>
    );
  });
}
