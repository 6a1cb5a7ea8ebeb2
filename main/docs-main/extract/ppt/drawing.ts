/*
 * Turns the shape records of a slide's drawing into elements of the deck model. elementsIn walks
 * groups recursively: single shapes go through shapeOf, while a nested group becomes a group or,
 * if its own shape has the table mark, a table rebuilt from the positions of its cells. Text comes
 * from a shape's box or, by index, from the outline in SlideParts, and bodyOf gives both the same
 * form.
 */
import type { SlideElement, TableCell, TextBody } from "../../../deck/model/index.ts";
import { childrenOf, find, type PptRecord, types } from "./records.ts";
import { type PptText, paragraphsOf, type TextParts, textsIn } from "./text.ts";

/** What the shapes of a slide refer to. */
export interface SlideParts extends TextParts {
  /** The texts of its placeholders, which lie beside the slide. */
  readonly outline: readonly (PptText & { readonly numbers?: Buffer })[];
  /** The embedded objects that are equations. */
  readonly formulas: ReadonlySet<number>;
}

const pictureKind = 75;
const lineKind = 20;
const isTableProperty = 0x039f;

/** The shapes of a drawing, as those of any other slide. */
export function elementsIn(group: PptRecord, parts: SlideParts): SlideElement[] {
  return childrenOf(group).flatMap(child => {
    // A shape with groupSpace describes the group that holds it. It is read as `own` one level up,
    // and without this test the group would also list itself as a child.
    if (child.type === types.shape && !find(child, types.groupSpace)) return shapeOf(child, parts);
    if (child.type !== types.group) return [];
    const [own] = childrenOf(child);
    const children = elementsIn(child, parts);
    const place = placeOf(own ?? child);
    if (own && isTable(own)) return tableOf(children, place);
    return { ...place, type: "group", children } as const;
  });
}

export function textElement(text: PptText, parts: SlideParts, numbers?: Buffer): SlideElement {
  return { ...elementAt(0, 0, 0, 0), type: "text", text: bodyOf(text, parts, numbers) };
}

function shapeOf(shape: PptRecord, parts: SlideParts): SlideElement[] {
  const place = placeOf(shape);
  const kind = find(shape, types.shapeKind)?.instance;
  const object = find(shape, types.objectLink)?.body.readUInt32LE();
  // Tested before the picture kind, so an equation drawn as a picture still counts as a formula.
  if (object !== undefined && parts.formulas.has(object))
    return [{ ...place, type: "passthrough", kind: "ole", formula: true }];
  if (kind === pictureKind) return [{ ...place, type: "picture", mediaRef: "" }];
  // Lines give no element, so those inside a table add no rows or columns in tableOf.
  if (kind === lineKind) return [];
  const box = find(shape, types.textBox);
  const reference = box && find(box, types.textReference)?.body.readUInt32LE();
  const outlined = reference === undefined ? undefined : parts.outline[reference];
  // An outline entry wins over the box. An index beyond the outline falls back to the box, of
  // which only the first text is used.
  const [text] = outlined ? [outlined] : box ? textsIn(box) : [];
  const numbers = outlined?.numbers ?? find(shape, types.textNumbers)?.body;
  return [{ ...place, type: "text", ...(text && { text: bodyOf(text, parts, numbers) }) }];
}

function bodyOf(text: PptText, parts: SlideParts, numbers?: Buffer): TextBody {
  const insets = { l: 0, t: 0, r: 0, b: 0 };
  return { paragraphs: paragraphsOf(text, parts, numbers), insets, autofit: "none", wrap: true };
}

/** Rows and columns are where cells begin; a cell that is missing lies under one that was merged. */
function tableOf(
  cells: readonly SlideElement[],
  place: ReturnType<typeof elementAt>,
): SlideElement {
  const startsOf = (side: "x" | "y") =>
    [...new Set(cells.map(({ transform }) => transform.offset[side]))].sort((a, b) => a - b);
  // Cells at (0,0), (100,0) and (0,50) give columns 0 and 100 and rows 0 and 50. None begins at
  // (100,50), so that place is filled as merged.
  const rows = startsOf("y").map(y =>
    startsOf("x").map((x): TableCell => {
      const cell = cells.find(({ transform: { offset } }) => offset.x === x && offset.y === y);
      if (!cell) return { merged: true };
      return cell.type === "text" && cell.text ? { text: cell.text } : {};
    }),
  );
  const styleFlags = { firstRow: false, bandRow: false };
  return { ...place, type: "table", rows, colWidths: [], rowHeights: [], styleFlags };
}

function isTable(shape: PptRecord): boolean {
  const properties = find(shape, types.moreProperties);
  const count = properties?.instance ?? 0;
  // Each entry is six bytes, a two-byte id and a four-byte value, and the record's instance counts
  // them. Without the record the count is 0 and the result false.
  return Array.from({ length: count }, (_, i) => 6 * i).some(
    at =>
      properties?.body.readUInt16LE(at) === isTableProperty &&
      properties.body.readUInt32LE(at + 2) & 1,
  );
}

function placeOf(shape: PptRecord) {
  const inGroup = find(shape, types.childAnchor)?.body;
  if (inGroup) {
    const [x = 0, y = 0, right = 0, bottom = 0] = [0, 4, 8, 12].map(at => inGroup.readInt32LE(at));
    return elementAt(x, y, right, bottom);
  }
  const anchor = find(shape, types.anchor)?.body;
  // Sixteen bytes or more hold 32-bit sides, fewer hold 16-bit ones, and no anchor gives zeros.
  // Top comes first, unlike in childAnchor: 10, 20, 110, 60 become x 20, y 10, cx 90, cy 50.
  const sides = [0, 1, 2, 3].map(i =>
    anchor && anchor.length >= 16 ? anchor.readInt32LE(4 * i) : (anchor?.readInt16LE(2 * i) ?? 0),
  );
  const [top = 0, left = 0, right = 0, bottom = 0] = sides;
  return elementAt(left, top, right, bottom);
}

function elementAt(x: number, y: number, right: number, bottom: number) {
  return {
    id: "",
    anchor: { spIndex: -1, originalXml: "", range: [0, 0] as [number, number] },
    transform: {
      offset: { x, y, cx: right - x, cy: bottom - y },
      rot: 0,
      flipH: false,
      flipV: false,
    },
  };
}
