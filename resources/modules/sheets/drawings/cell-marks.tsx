/*
 * Draws the sparklines and pictures whose cells lie in the given range, each placed by the box of
 * its cell. A sparkline is drawn in a unit square that is stretched to that box, so drawSparkline
 * works in fractions from 0 to 1 and needs no sizes. Source values that are not numbers count as
 * 0.
 */
import type { ReactNode } from "react";
import { boxOf, geometryOf } from "../grid/geometry.ts";
import { valuesOf } from "../workbook/areas.ts";
import {
  type Book,
  type CellPosition,
  type CellRange,
  layoutOf,
  type Sheet,
  type Sparkline,
} from "../workbook/model.ts";
import { contains, rangeBetween } from "../workbook/ranges.ts";
import { pictureOf } from "./pictures.ts";

/** The sparklines and pictures that stand in the cells of a range. */
export function CellMarks({ book, sheet, range }: { book: Book; sheet: Sheet; range: CellRange }) {
  const { sparklines, cellImages } = layoutOf(sheet);
  const boxAt = (place: CellPosition) => boxOf(geometryOf(book, sheet), rangeBetween(place));
  const within = <T extends CellPosition>(marks: readonly T[]) =>
    marks.filter(mark => contains(range, mark));
  return (
    <>
      {within(sparklines).map(line => (
        <svg
          key={`${line.row}:${line.column}`}
          className="sparkline"
          style={boxAt(line)}
          viewBox="0 0 1 1"
          preserveAspectRatio="none"
          aria-hidden
        >
          {drawSparkline(
            line,
            (valuesOf(book, sheet, line.sourceRef) ?? []).map(value => Number(value) || 0),
          )}
        </svg>
      ))}
      {within(cellImages).map(image => (
        <img
          key={image.id}
          className="cell-image"
          style={boxAt(image)}
          src={pictureOf(book, image.id)}
          alt=""
        />
      ))}
    </>
  );
}

function drawSparkline(line: Sparkline, given: readonly number[]): ReactNode {
  const { type, color = "#376092", negativeColor = color } = line;
  // Stacked marks tell only the sign: 5, -2 and 0 become 1, -1 and 0, so the columns are equally
  // tall.
  const values = type === "stacked" ? given.map(Math.sign) : given;
  // Columns need 0 in their bounds because they stand on it; a line uses the full height for its
  // own values.
  const bounds = [...values, ...(type === "line" ? [] : [0])];
  const [least, most] = [Math.min(...bounds), Math.max(...bounds)];
  // SVG counts downwards, so the largest value gets 0 and the smallest 1. Equal bounds would
  // divide by zero and are put at mid-height.
  const y = (value: number) => (most === least ? 0.5 : (most - value) / (most - least));
  // With no values this is Infinity, but then no point or column is drawn from it.
  const step = 1 / values.length;
  if (type === "line") {
    const points = values.map((value, i) => `${i ? "L" : "M"}${(i + 0.5) * step} ${y(value)}`);
    return <path d={points.join("")} stroke={color} fill="none" />;
  }
  // Each column fills the middle 0.8 of its step, leaving a tenth free on either side.
  const column = (value: number, i: number) =>
    `M${(i + 0.1) * step} ${y(0)}V${y(value)}h${0.8 * step}V${y(0)}z`;
  // One path for each sign, so that negatives can have their own colour; zeros appear in neither.
  const columns = (sign: number) =>
    values.map((value, i) => (Math.sign(value) === sign ? column(value, i) : "")).join("");
  return (
    <>
      <path d={columns(1)} fill={color} />
      <path d={columns(-1)} fill={negativeColor} />
    </>
  );
}
