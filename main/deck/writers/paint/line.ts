import {
  type ChildOrder,
  childXml,
  putChild,
  removeChildren,
  withAttributes,
  xmlElement,
} from "../../../common/xml/patch.ts";
import type { Color, GradientStop, Stroke } from "../../model/index.ts";
import { FILL_ELEMENTS, fillXml, putShapeProperty } from "./fill.ts";

/** An outline as an edit gives it. What it leaves out stays as the file has it. */
export interface StrokePatch {
  readonly color: Color;
  readonly widthEmu: number;
  /** "solid" removes a dash. */
  readonly dash?: string;
  readonly cap?: "flat" | "rnd" | "sq";
  readonly join?: Stroke["join"];
  /** "sng" makes it a single line again. */
  readonly compound?: Stroke["compound"] | "sng";
  /** In the place of the colour; the angle in 60000ths of a degree. */
  readonly gradient?: { readonly stops: readonly GradientStop[]; readonly angle: number };
}

const DASH_ELEMENTS = ["a:prstDash", "a:custDash"];
const LINE_JOIN_XML = {
  round: "<a:round/>",
  bevel: "<a:bevel/>",
  miter: `<a:miter lim="800000"/>`,
};
const LINE_ORDER: ChildOrder = [
  FILL_ELEMENTS,
  DASH_ELEMENTS,
  ["a:round", "a:bevel", "a:miter"],
  "a:headEnd",
  "a:tailEnd",
  "a:extLst",
];

/** Writes the outline of a shape or picture. Null hides it and keeps its width, dash and ends. */
export function setShapeLine(xml: string, patch: StrokePatch | null): string {
  const old = childXml(childXml(xml, "p:spPr"), "a:ln");
  const line = patch
    ? patchLineXml(old, patch)
    : putChild(old ?? "<a:ln/>", fillXml("none"), LINE_ORDER);
  return putShapeProperty(xml, line);
}

function patchLineXml(old: string | undefined, patch: StrokePatch): string {
  const { widthEmu: w, cap, compound, dash, join } = patch;
  const attributes = { w, cap, cmpd: compound === "sng" ? null : compound };
  let line = old ? withAttributes(old, attributes) : xmlElement("a:ln", attributes);
  line = putChild(line, fillXml(patch.gradient ?? patch.color), LINE_ORDER);
  if (dash === "solid") line = removeChildren(line, "a:prstDash");
  else if (dash) line = putChild(line, xmlElement("a:prstDash", { val: dash }), LINE_ORDER);
  return join ? putChild(line, LINE_JOIN_XML[join], LINE_ORDER) : line;
}
