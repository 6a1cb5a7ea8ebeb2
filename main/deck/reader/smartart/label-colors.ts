import {
  childrenNamed,
  elementsOf,
  firstChild,
  type XmlElement,
} from "../../../common/xml/tree.ts";
import type { Color } from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { resolveContextColor } from "../theme/color.ts";
import { element } from "./elements.ts";

/** The text colours that a diagram's colour definition gives to its shapes, by the id of each shape's point. */
export function readStyleLabelTextColors(
  data: XmlElement | undefined,
  colors: XmlElement | undefined,
  ctx: SlideReadContext,
): ReadonlyMap<string, Color> {
  const byLabel = new Map<string, Color>();
  for (const label of childrenNamed(colors, "dgm:styleLbl")) {
    const [first] = plainColors(firstChild(label, "dgm:txFillClrLst"), ctx);
    if (first !== undefined) byLabel.set(label.attributes.name ?? "", first);
  }
  const byPoint = new Map<string, Color>();
  for (const point of childrenNamed(firstChild(data, "dgm:ptLst"), "dgm:pt")) {
    if (point.attributes.type !== "pres") continue;
    const label = firstChild(point, "dgm:prSet")?.attributes.presStyleLbl ?? "";
    const color = byLabel.get(label);
    if (color !== undefined) byPoint.set(point.attributes.modelId ?? "", color);
  }
  return byPoint;
}

/** The colours that the boxes of a diagram take in turn; at least one. */
export function readNodeFillPalette(
  colors: XmlElement | undefined,
  ctx: SlideReadContext,
): readonly [Color, ...Color[]] {
  const labels = childrenNamed(colors, "dgm:styleLbl");
  const named = (name: string) => labels.find(({ attributes }) => attributes.name === name);
  const list = firstChild(named("node1") ?? named("node0"), "dgm:fillClrLst");
  const whole = elementsOf(list).filter(({ children }) => children.length === 0);
  const [first, ...others] = plainColors({ ...element("list"), children: whole }, ctx);
  const accent = element("a:solidFill", {}, element("a:schemeClr", { val: "accent1" }));
  return [first ?? resolveContextColor(accent, ctx) ?? "#4472C4", ...others];
}

/** The theme and RGB colours of a list, without their transforms. */
function plainColors(list: XmlElement | undefined, ctx: SlideReadContext): Color[] {
  return childrenNamed(list, "a:schemeClr", "a:srgbClr").flatMap(
    ({ name, attributes }) =>
      resolveContextColor(element("a:solidFill", {}, element(name, attributes)), ctx) ?? [],
  );
}
