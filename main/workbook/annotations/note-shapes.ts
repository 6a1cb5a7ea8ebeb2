import { ownAttribute, withAttributes } from "../../common/xml/patch.ts";
import { highestNumber } from "../package/elements.ts";
import type { NoteEntry } from "../records/sheet-states.ts";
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

export const holdsShapes = (vml: string) =>
  /<(?:\w+:)?(?:shape|rect|oval|line|roundrect|group)[\s>]/.test(vml);

/** A drawing whose note boxes are those of these notes, numbered above its other shapes. */
export function withNoteShapes(vml: string, notes: readonly NoteEntry[]): string {
  const missing = Object.entries(vmlNamespaces).filter(([name]) => !ownAttribute(vml, name));
  const others = editNoteShapes(withAttributes(vml, Object.fromEntries(missing), "last"), () => "");
  const firstNumber = Math.max(1024, highestNumber(others, /_x0000_s(\d+)/g)) + 1;
  const shapes = notes.map((note, i) => buildNoteShapeXml(note, firstNumber + i, i + 1)).join("");
  const end = others.lastIndexOf("</xml>");
  return (
    others.slice(0, end) +
    (others.includes('id="_x0000_t202"') ? "" : shapeType) +
    shapes +
    others.slice(end)
  );
}

function buildNoteShapeXml(
  { row, column }: NoteEntry,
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
