/** The WMF records that draw nothing: the window, colours and modes, and the objects. */
import type { Fields, Handler, Handlers } from "../fields.ts";
import { colorRefToHex } from "../gdi/colours.ts";
import { averageDibColor } from "../gdi/dib.ts";
import {
  type Device,
  defaultFont,
  type EmfPlaybackState,
  type GdiObject,
  type MappedArea,
  setColour,
  setMode,
} from "../gdi/state.ts";
import { META, readYX } from "./records.ts";

export interface WmfReplay extends Device {
  /**
   * Only the reference is fixed: the window records overwrite origin and extent inside this
   * object, where the matrix reads them.
   */
  readonly window: MappedArea;
  /** A new object takes the lowest free place. */
  readonly objects: (GdiObject | undefined)[];
  /**
   * A stack of shallow copies. That is enough, since selecting an object puts a new pen, brush or
   * font in the state and leaves the old one untouched.
   */
  readonly saved: EmfPlaybackState[];
}

/** Not drawn with, but it takes its place among the objects. */
const placeholder = create(0, () => ({}));

/**
 * The state is changed in place. Restoring with nothing saved, or selecting an empty place,
 * assigns undefined and so changes nothing. Deleting leaves a gap and never shortens the list, so
 * the numbers of the other objects stay valid.
 */
export const stateRecords: Handlers<WmfReplay> = {
  [META.SETWINDOWORG]: [
    4,
    ({ window }, data) => Object.assign(window, { origin: readYX(data, 0) }),
  ],
  [META.SETWINDOWEXT]: [
    4,
    ({ window }, data) => Object.assign(window, { extent: readYX(data, 0) }),
  ],
  [META.SAVEDC]: [0, ({ saved, state }) => saved.push({ ...state })],
  [META.RESTOREDC]: [0, ({ saved, state }) => Object.assign(state, saved.pop())],
  [META.SETTEXTCOLOR]: setColour("textColor"),
  [META.SETBKCOLOR]: setColour("bkColor"),
  [META.SETBKMODE]: setMode("bkMode", 2),
  [META.SETROP2]: setMode("rop2", 2),
  [META.SETPOLYFILLMODE]: setMode("polyFillMode", 2),
  [META.SETTEXTALIGN]: setMode("textAlign", 2),

  [META.CREATEPENINDIRECT]: create(10, data => ({
    pen: { style: data.u8(0), width: data.i16(2), color: colorRefToHex(data, 6) },
  })),
  [META.CREATEBRUSHINDIRECT]: create(8, data => ({
    brush: { style: data.u16(0), color: colorRefToHex(data, 2) },
  })),
  [META.DIBCREATEPATTERNBRUSH]: create(0, data => ({
    brush: { style: 0, color: averageDibColor(data.from(4)) },
  })),
  [META.CREATEFONTINDIRECT]: create(18, readFont),
  [META.CREATEPATTERNBRUSH]: placeholder,
  [META.CREATEPALETTE]: placeholder,
  [META.CREATEREGION]: placeholder,
  [META.SELECTOBJECT]: [
    2,
    ({ state, objects }, data) => Object.assign(state, objects[data.u16(0)]),
  ],
  [META.DELETEOBJECT]: [
    2,
    ({ objects }, data) => objects.fill(undefined, data.u16(0), data.u16(0) + 1),
  ],
};

/**
 * Has to stay a function declaration: it is hoisted, and the constants above call it while the
 * module loads.
 */
function create(least: number, read: (data: Fields) => GdiObject): Handler<WmfReplay> {
  const add = ({ objects }: WmfReplay, data: Fields) => {
    // With places 0, 1 and 2 taken and 1 deleted, the next object goes to 1. Later records name
    // objects by these numbers.
    const free = objects.indexOf(undefined);
    objects[free < 0 ? objects.length : free] = read(data);
  };
  return [least, add];
}

/**
 * The sign of the height is dropped, so -12 and 12 both give 12. An empty family name falls back
 * to the default font's.
 */
function readFont(data: Fields): GdiObject {
  return {
    font: {
      height: Math.abs(data.i16(0)),
      escapement: data.i16(4),
      weight: data.i16(8),
      italic: data.u8(10) !== 0,
      underline: data.u8(11) !== 0,
      strikeOut: data.u8(12) !== 0,
      family: data.readLatin1String(18, 32) || defaultFont.family,
    },
  };
}
