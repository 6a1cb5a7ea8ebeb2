import type { Fields } from "../../fields.ts";
import { isEmfPlusVersion, opaqueBlack, parseEmfPlusBrushObject } from "./brush.ts";

export interface PenObject {
  readonly kind: "plus-pen";
  readonly color: string;
  readonly width: number;
  readonly dashStyle: number;
}

/**
 * What may stand between a pen's width and its brush, one field for each bit of its flags from the lowest on: the
 * size of the field, or of each of the items that its first word counts.
 */
// biome-ignore format: a table
const optionalFields = [24, 4, 4, 4, 4, 4, 4, 4, { each: 4 }, 4, { each: 4 }, { each: 1 }, { each: 1 }];
const lineStyleBit = 5;

export function parseEmfPlusPenObject(data: Fields): PenObject | undefined {
  if (data.size < 20) return undefined;
  const flags = data.u32(isEmfPlusVersion(data.u32(0)) ? 8 : 4);
  let [at, dashStyle] = [20, 0];
  for (const [bit, field] of optionalFields.entries()) {
    if (!(flags & (1 << bit)) || !data.has(at, 4)) continue;
    if (bit === lineStyleBit) dashStyle = data.i32(at);
    at += typeof field === "number" ? field : 4 + field.each * data.u32(at);
  }
  const color = parseEmfPlusBrushObject(data.from(at))?.color ?? opaqueBlack;
  return { kind: "plus-pen", color, width: data.f32(16) || 1, dashStyle };
}
