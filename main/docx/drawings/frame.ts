import { toDegrees } from "../model/index.ts";
import { attributesOf, firstChild, type Maybe } from "../xml/nodes.ts";
import { ifSet, integerOf, isTrue } from "../xml/values.ts";

/** The `a:xfrm` of a shape's or a group's properties, in EMU. The `child` values are the units inside a group. */
export function readFrame(properties: Maybe) {
  const transform = firstChild(properties, "a:xfrm");
  const number = (child: string, name: string) => integerOf(attributesOf(transform, child)[name]);
  return {
    x: number("a:off", "x"),
    y: number("a:off", "y"),
    cx: number("a:ext", "cx") ?? 0,
    cy: number("a:ext", "cy") ?? 0,
    childX: number("a:chOff", "x") ?? 0,
    childY: number("a:chOff", "y") ?? 0,
    childCx: number("a:chExt", "cx"),
    childCy: number("a:chExt", "cy"),
    rotDeg: ifSet(integerOf(transform?.attributes.rot) || undefined, toDegrees),
    flipH: isTrue(transform?.attributes.flipH),
    flipV: isTrue(transform?.attributes.flipV),
  };
}

/** Maps a place in a group to one in the drawing: x to `tx + sx * x`. */
export interface GroupTransform {
  readonly sx: number;
  readonly sy: number;
  readonly tx: number;
  readonly ty: number;
}

const IDENTITY_TRANSFORM: GroupTransform = { sx: 1, sy: 1, tx: 0, ty: 0 };

/** The transform inside a group; nothing for a group that has no frame. Its rotation and flips do not count. */
export function composeGroupTransform(
  properties: Maybe,
  parent = IDENTITY_TRANSFORM,
): GroupTransform | undefined {
  if (!firstChild(properties, "a:xfrm")) return undefined;
  const { x = 0, y = 0, cx, cy, childX, childY, childCx = 0, childCy = 0 } = readFrame(properties);
  const gx = cx > 0 && childCx > 0 ? cx / childCx : 1;
  const gy = cy > 0 && childCy > 0 ? cy / childCy : 1;
  return {
    sx: parent.sx * gx,
    sy: parent.sy * gy,
    tx: parent.tx + parent.sx * (x - childX * gx),
    ty: parent.ty + parent.sy * (y - childY * gy),
  };
}
