import {
  childXml,
  childXmls,
  editChildren,
  nameOf,
  putChild,
  xmlElement,
} from "../../../common/xml/patch.ts";
import type { Box, ElementTransform } from "../../model/index.ts";
import { SHAPE_PROPERTY_ORDER } from "../paint/fill.ts";

const FRAME_ORDER = ["p:nvGraphicFramePr", "p:xfrm", "a:graphic", "p:extLst"];

/** A box as it stands: neither turned nor flipped. */
export function uprightTransform(box: Box): ElementTransform {
  return { offset: { ...box }, rot: 0, flipH: false, flipV: false };
}

export type Point = Pick<Box, "x" | "y">;

export function centreOf({ x, y, cx, cy }: Box): Point {
  return { x: x + cx / 2, y: y + cy / 2 };
}

/** A point turned clockwise about another, by 60000ths of a degree. */
export function turnedAbout(centre: Point, rot: number, point: Point): Point {
  const angle = (rot / 60_000 / 180) * Math.PI;
  const [dx, dy] = [point.x - centre.x, point.y - centre.y];
  return {
    x: centre.x + dx * Math.cos(angle) - dy * Math.sin(angle),
    y: centre.y + dx * Math.sin(angle) + dy * Math.cos(angle),
  };
}

/** A transform as an element; `more` follows its box. */
export function xfrmXml(transform: ElementTransform, name = "a:xfrm", more = ""): string {
  const { offset, rot, flipH, flipV } = transform;
  return xmlElement(
    name,
    { rot: rot || undefined, flipH: flipH ? 1 : undefined, flipV: flipV ? 1 : undefined },
    xmlElement("a:off", { x: offset.x, y: offset.y }) +
      xmlElement("a:ext", { cx: offset.cx, cy: offset.cy }) +
      more,
  );
}

/** The element that says where an element stands: its own, never that of a child. */
export function ownXfrm(xml: string): string | undefined {
  return (
    childXml(xml, ["p:xfrm", "p14:xfrm"]) ??
    childXml(childXml(xml, ["p:spPr", "p:grpSpPr"]), "a:xfrm")
  );
}

/** Writes where an element stands. A group keeps the space of its children, so that they follow it. */
export function setTransformXml(transform: ElementTransform, xml: string): string {
  switch (nameOf(xml)) {
    case "p:graphicFrame":
      return putChild(xml, xfrmXml(transform, "p:xfrm"), FRAME_ORDER);
    case "p:contentPart":
      return editChildren(xml, "p14:xfrm", () => xfrmXml(transform, "p14:xfrm"));
    default:
      return editChildren(xml, ["p:spPr", "p:grpSpPr"], properties => {
        const old = childXml(properties, "a:xfrm") ?? "";
        const childSpace = childXmls(old, ["a:chOff", "a:chExt"]).join("");
        return putChild(properties, xfrmXml(transform, "a:xfrm", childSpace), SHAPE_PROPERTY_ORDER);
      });
  }
}
