/** What EMF+ records draw with. Each reader gives nothing for data that is too short or counts too much. */
import type { Fields } from "../../fields.ts";
import { type BrushObject, parseEmfPlusBrushObject } from "./brush.ts";
import { type ImageObject, parseEmfPlusImageObject } from "./image.ts";
import { type PathObject, parseEmfPlusPathObject } from "./path.ts";
import { type PenObject, parseEmfPlusPenObject } from "./pen.ts";
import { parseEmfPlusRegionObject, type RegionObject } from "./region.ts";

export type { ImageObject };

export interface FontObject {
  readonly kind: "plus-font";
  readonly emSize: number;
  readonly bold: boolean;
  readonly italic: boolean;
  readonly family: string;
}

/**
 * The `kind` is what objectOf compares, so an id that holds another kind of object counts as
 * absent.
 */
export type EmfPlusObject =
  | BrushObject
  | PenObject
  | PathObject
  | RegionObject
  | ImageObject
  | FontObject
  | { readonly kind: "plus-stringformat"; readonly alignment: number }
  | { readonly kind: "plus-imageattributes" };

/**
 * By the object type, which object-records.ts takes from bits 8 to 14 of the record's flags.
 */
const readers: Readonly<Record<number, (data: Fields) => EmfPlusObject | undefined>> = {
  1: parseEmfPlusBrushObject,
  2: parseEmfPlusPenObject,
  3: parseEmfPlusPathObject,
  4: parseEmfPlusRegionObject,
  5: parseEmfPlusImageObject,
  6: parseEmfPlusFontObject,
  7: data => (data.size < 20 ? undefined : { kind: "plus-stringformat", alignment: data.u32(12) }),
  // Nothing in it is read, but an object must come back for the id to give up what it held before.
  8: () => ({ kind: "plus-imageattributes" }),
};

/**
 * An unknown type gives undefined, as unreadable data does, and the id then keeps its old object.
 */
export function parseEmfPlusObject(type: number, data: Fields): EmfPlusObject | undefined {
  return readers[type]?.(data);
}

function parseEmfPlusFontObject(data: Fields): FontObject | undefined {
  if (data.size < 28) return undefined;
  // The low two bits of the style are bold and italic, so 3 is both. The length counts UTF-16
  // units: a name of 5 needs 10 bytes from 24 on, and one that is empty or does not fit becomes
  // sans-serif.
  const [style, length] = [data.u32(12), data.u32(20)];
  return {
    kind: "plus-font",
    emSize: data.f32(4) || 12,
    bold: (style & 1) !== 0,
    italic: (style & 2) !== 0,
    family: (data.has(24, 2 * length) && data.readUtf16String(24, length)) || "sans-serif",
  };
}
