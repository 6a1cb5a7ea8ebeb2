import type { Fields } from "../fields.ts";
import { type Coordinates, pointSize, type Rectangle, readPoint } from "../geometry.ts";

/** The types of the EMF+ records that are known here. */
// biome-ignore format: a table
export const Plus = {
  Header: 0x4001, EndOfFile: 0x4002, GetDC: 0x4004, Object: 0x4008, FillRects: 0x400a, DrawRects: 0x400b,
  FillPolygon: 0x400c, DrawLines: 0x400d, FillEllipse: 0x400e, DrawEllipse: 0x400f, FillPie: 0x4010,
  DrawPie: 0x4011, DrawArc: 0x4012, FillPath: 0x4014, DrawPath: 0x4015, DrawImage: 0x401a,
  DrawImagePoints: 0x401b, DrawString: 0x401c, SetAntiAliasMode: 0x401e, SetTextRenderingHint: 0x401f,
  SetInterpolationMode: 0x4021, SetPixelOffsetMode: 0x4022, SetCompositingQuality: 0x4024, Save: 0x4025,
  Restore: 0x4026, BeginContainerNoParams: 0x4028, EndContainer: 0x4029, SetWorldTransform: 0x402a,
  ResetWorldTransform: 0x402b, MultiplyWorldTransform: 0x402c, TranslateWorldTransform: 0x402d,
  ScaleWorldTransform: 0x402e, RotateWorldTransform: 0x402f, SetPageTransform: 0x4030, ResetClip: 0x4031,
  SetClipRect: 0x4032, SetClipPath: 0x4033, SetClipRegion: 0x4034, OffsetClip: 0x4035,
  DrawDriverString: 0x4036,
} as const;

/** The flags of a record or a path say how it writes its coordinates. */
export function formOf(flags: number): Coordinates {
  return flags & 0x4000 ? "i16" : "f32";
}

/** Nothing when the data ends before it does. */
export function readEmfPlusRect(
  data: Fields,
  at: number,
  form: Coordinates,
): Rectangle | undefined {
  const size = pointSize(form);
  if (!data.has(at, 2 * size)) return undefined;
  return [...readPoint(data, at, form), ...readPoint(data, at + size, form)];
}
