/** The pens, brushes and fonts that a file makes, selects and deletes. */
import type { Fields, Handler, Handlers } from "../fields.ts";
import { colorRefToHex } from "../gdi/colours.ts";
import { defaultFont, type GdiObject, nullBrush, nullPen } from "../gdi/state.ts";
import type { EmfReplayContext } from "./context.ts";
import { EMR } from "./records.ts";

/**
 * Numbers from here up name stock objects: 0x80000007 is entry 7, the black pen.
 */
const stockObjectFlag = 0x80000000;
const monospace = { font: { ...defaultFont, family: "monospace" } };

/** What a file may select without making it. */
const stockObjects: Readonly<Record<number, GdiObject>> = {
  0: { brush: { style: 0, color: "#ffffff" } },
  1: { brush: { style: 0, color: "#c0c0c0" } },
  2: { brush: { style: 0, color: "#808080" } },
  3: { brush: { style: 0, color: "#404040" } },
  4: { brush: { style: 0, color: "#000000" } },
  5: { brush: { style: nullBrush, color: "#000000" } },
  6: { pen: { style: 0, width: 1, color: "#ffffff" } },
  7: { pen: { style: 0, width: 1, color: "#000000" } },
  8: { pen: { style: nullPen, width: 0, color: "#000000" } },
  10: monospace,
  11: monospace,
  12: { font: defaultFont },
  13: { font: defaultFont },
  14: { font: defaultFont },
  17: { font: defaultFont },
};

/**
 * Objects that a file makes are kept under the number in the first four bytes of their record, and
 * the same number selects or deletes them.
 */
export const objectRecords: Handlers<EmfReplayContext> = {
  [EMR.CREATEPEN]: create(20, data => readPen(data.from(4))),
  [EMR.EXTCREATEPEN]: create(44, data => readPen(data.from(20))),
  [EMR.CREATEBRUSHINDIRECT]: create(16, data => ({
    brush: { style: data.u32(4), color: colorRefToHex(data, 8) },
  })),
  [EMR.EXTCREATEFONTINDIRECTW]: create(324, data => readFont(data.from(4))),
  [EMR.SELECTOBJECT]: [4, select],
  [EMR.DELETEOBJECT]: [4, ({ objectTable }, data) => objectTable.delete(data.u32(0))],
};

/**
 * Making an object does not select it. A number that is used again replaces the older object in
 * the table, while the state keeps what was selected from it.
 */
function create(least: number, read: (data: Fields) => GdiObject): Handler<EmfReplayContext> {
  return [least, ({ objectTable }, data) => objectTable.set(data.u32(0), read(data))];
}

function select({ state, objectTable }: EmfReplayContext, data: Fields): void {
  const index = data.u32(0);
  const isStock = index >= stockObjectFlag;
  // An object holds its pen, brush or font under that key, so the assignment changes this part of
  // the state and leaves the others. A number that is not in the table gives undefined, which
  // Object.assign skips.
  Object.assign(state, isStock ? stockObjects[index - stockObjectFlag] : objectTable.get(index));
}

/**
 * Both pen records lay out these fields alike but start them at different places, so the callers
 * pass data that begins at the style. Only the low byte of the style is kept.
 */
function readPen(pen: Fields): GdiObject {
  return { pen: { style: pen.u8(0), width: pen.i32(4), color: colorRefToHex(pen, 12) } };
}

/**
 * The sign of the height is dropped, so -16 and 16 both give 16. The name is at most 32 UTF-16
 * units long, and an empty one falls back to the default family.
 */
function readFont(font: Fields): GdiObject {
  return {
    font: {
      height: Math.abs(font.i32(0)),
      escapement: font.i32(8),
      weight: font.i32(16),
      italic: font.u8(20) !== 0,
      underline: font.u8(21) !== 0,
      strikeOut: font.u8(22) !== 0,
      family: font.readUtf16String(28, 32) || defaultFont.family,
    },
  };
}
