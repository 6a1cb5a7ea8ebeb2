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
          <path
            d={pathOf(
              line,
              (valuesOf(book, sheet, line.sourceRef) ?? []).map(value => Number(value) || 0),
            )}
            {...(line.type === "line"
              ? { stroke: line.color ?? "#376092", fill: "none" }
              : { fill: line.color ?? "#376092" })}
          />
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

function pathOf({ type }: Sparkline, given: readonly number[]): string {
  const values = type === "stacked" ? given.map(Math.sign) : given;
  const bounds = [...values, ...(type === "line" ? [] : [0])];
  const [least, most] = [Math.min(...bounds), Math.max(...bounds)];
  const y = (value: number) => (most === least ? 0.5 : (most - value) / (most - least));
  const step = 1 / values.length;
  return values
    .map((value, i) =>
      type === "line"
        ? `${i ? "L" : "M"}${(i + 0.5) * step} ${y(value)}`
        : `M${(i + 0.1) * step} ${y(0)}V${y(value)}h${0.8 * step}V${y(0)}z`,
    )
    .join("");
}
