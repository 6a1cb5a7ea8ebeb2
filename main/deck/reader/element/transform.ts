/*
 * Turns a transform's attribute strings into numbers and flags, with a fallback for each one that
 * is absent.
 */
import { firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import type { ElementTransform } from "../../model/index.ts";
import { isTrue, parseIntOr } from "../values.ts";

/** Reads a:xfrm or p:xfrm; all zero without one. */
export function parseXfrm(xfrm: XmlElement | undefined): ElementTransform {
  // Position and extent are looked up apart, so one of them can be missing without losing the
  // other.
  const off = firstChild(xfrm, "a:off")?.attributes;
  const ext = firstChild(xfrm, "a:ext")?.attributes;
  return {
    offset: {
      x: parseIntOr(off?.x, 0),
      y: parseIntOr(off?.y, 0),
      cx: parseIntOr(ext?.cx, 0),
      cy: parseIntOr(ext?.cy, 0),
    },
    rot: parseIntOr(xfrm?.attributes.rot, 0),
    flipH: isTrue(xfrm?.attributes.flipH),
    flipV: isTrue(xfrm?.attributes.flipV),
  };
}
