import { ownAttribute, withAttributes } from "../../common/xml/patch.ts";
import { highestNumber } from "../package/elements.ts";
import type { CellPosition } from "../references/a1.ts";
import type { Axis } from "../references/reference.ts";
import type { Span } from "../references/shift.ts";

// The box of a note is a shape in a drawing of the old kind (VML). Such a drawing is not always well-formed
// XML, and it may hold buttons and other controls, which stay.

const vmlNamespaces = {
  "xmlns:v": "urn:schemas-microsoft-com:vml",
  "xmlns:o": "urn:schemas-microsoft-com:office:office",
  "xmlns:x": "urn:schemas-microsoft-com:office:excel",
};

export const emptyVmlDrawing = `<xml><o:shapelayout v:ext="edit"><o:idmap v:ext="edit" data="1"/></o:shapelayout></xml>`;

const shapeType =
  `<v:shapetype id="_x0000_t202" coordsize="21600,21600" o:spt="202" path="m,l,21600r21600,l21600,xe">` +
  `<v:stroke joinstyle="miter"/><v:path gradientshapeok="t" o:connecttype="rect"/></v:shapetype>`;

const shapePattern = /<((?:\w+:)?shape)\s[^>]*?(?:\/>|>.*?<\/\1>)/gs;

const isNote = (shape: string) => /ObjectType=["']Note["']/.test(shape);

/** A drawing with each note box changed. */
export function editNoteShapes(vml: string, change: (shape: string) => string): string {
  return vml.replace(shapePattern, shape => (isNote(shape) ? change(shape) : shape));
}

/** A drawing with each of its other shapes changed: controls and embedded objects. */
export function editControlShapes(vml: string, change: (shape: string) => string): string {
  return vml.replace(shapePattern, shape => (isNote(shape) ? shape : change(shape)));
}

/** A shape with the rows or the columns of its box changed. Each of the four is followed by an offset in pixels. */
export function editBox(shape: string, axis: Axis, change: (box: Span) => Span): string {
  const [from, to] = axis === "row" ? [2, 6] : [0, 4];
  return shape.replace(/(?<=:Anchor>)[^<]*\d[^<]*/, text => {
    const numbers = text.split(",").map(Number);
    const old = { start: numbers[from] ?? 0, end: numbers[to] ?? 0 };
    const { start, end } = change(old);
    if (numbers.length !== 8 || (start === old.start && end === old.end)) return text;
    return numbers.with(from, start).with(to, end).join(",");
  });
}

/** Where a note's box names its cell. */
const cellPatterns = { row: /(?<=:Row>)\s*\d+/, column: /(?<=:Column>)\s*\d+/ };

/** The row or column of the cell to which a note's box belongs; NaN for a box that does not say. */
export const placeOfNote = (shape: string, axis: Axis) =>
  Number(cellPatterns[axis].exec(shape)?.[0] ?? Number.NaN);

/** A note's box that goes along when its cell goes to another row or column. */
export function moveNoteShape(shape: string, axis: Axis, to: number): string {
  const by = to - placeOfNote(shape, axis);
  if (!by) return shape;
  const along = (index: number) => Math.max(0, index + by);
  return editBox(shape.replace(cellPatterns[axis], String(to)), axis, ({ start, end }) => ({
    start: along(start),
    end: along(end),
  }));
}

export const holdsShapes = (vml: string) =>
  /<(?:\w+:)?(?:shape|rect|oval|line|roundrect|group)[\s>]/.test(vml);

/**
 * A drawing with one box for each noted cell. `follow` says where the cell of an old box is now, or that its note is gone;
 * new boxes are numbered above all others.
 */
export function withNoteShapes(
  vml: string,
  cells: readonly CellPosition[],
  follow: (old: CellPosition) => CellPosition | undefined,
): string {
  const missing = Object.entries(vmlNamespaces).filter(([name]) => !ownAttribute(vml, name));
  const lacking = new Set(cells);
  const kept = editNoteShapes(withAttributes(vml, Object.fromEntries(missing), "last"), shape => {
    const cell = follow({ row: placeOfNote(shape, "row"), column: placeOfNote(shape, "column") });
    if (!cell || !lacking.delete(cell)) return "";
    return moveNoteShape(moveNoteShape(shape, "row", cell.row), "column", cell.column);
  });
  const firstNumber = Math.max(1024, highestNumber(kept, /_x0000_s(\d+)/g)) + 1;
  const firstLayer = cells.length - lacking.size + 1;
  const shapes = [...lacking]
    .map((cell, i) => buildNoteShapeXml(cell, firstNumber + i, firstLayer + i))
    .join("");
  const end = kept.lastIndexOf("</xml>");
  return (
    kept.slice(0, end) +
    (shapes === "" || kept.includes('id="_x0000_t202"') ? "" : shapeType) +
    shapes +
    kept.slice(end)
  );
}

function buildNoteShapeXml(
  { row, column }: CellPosition,
  shapeNumber: number,
  zIndex: number,
): string {
  const anchor = [column + 1, 15, row, 2, column + 4, 15, row + 4, 2].join(",");
  return (
    `<v:shape id="_x0000_s${shapeNumber}" type="#_x0000_t202" ` +
    `style="position:absolute;margin-left:80pt;` +
    `margin-top:2pt;width:108pt;height:60pt;z-index:${zIndex};visibility:hidden" ` +
    `fillcolor="#ffffe1" o:insetmode="auto">` +
    `<v:fill color2="#ffffe1"/><v:shadow on="t" color="black" obscured="t"/>` +
    `<v:path o:connecttype="none"/>` +
    `<v:textbox style="mso-direction-alt:auto"><div style="text-align:left"></div></v:textbox>` +
    `<x:ClientData ObjectType="Note"><x:MoveWithCells/><x:SizeWithCells/>` +
    `<x:Anchor>${anchor}</x:Anchor><x:AutoFill>False</x:AutoFill>` +
    `<x:Row>${row}</x:Row><x:Column>${column}</x:Column></x:ClientData></v:shape>`
  );
}
