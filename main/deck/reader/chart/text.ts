import {
  childrenNamed,
  firstChild,
  textContent,
  type XmlElement,
} from "../../../common/xml/tree.ts";
import type { Color } from "../../model/index.ts";
import { resolveColor, resolveSchemeColor } from "../theme/color.ts";
import { hexToRgb, rgbToHsl } from "../theme/color-math.ts";
import type { Theme } from "../theme/theme.ts";
import { parseIntOr } from "../values.ts";

/** The text of a c:rich in one line; nothing when it is blank. */
export function readRichText(rich: XmlElement | undefined): string | undefined {
  const text = childrenNamed(rich, "a:p")
    .map(paragraph =>
      childrenNamed(paragraph, "a:r", "a:fld", "a:br")
        .map(run => (run.name === "a:br" ? " " : textContent(firstChild(run, "a:t"))))
        .join(""),
    )
    .filter(line => line.trim() !== "")
    .join(" ");
  return text || undefined;
}

/** The format that a text element (c:txPr or c:rich) gives to its first paragraph. */
export function defaultRunProperties(text: XmlElement | undefined): XmlElement | undefined {
  return firstChild(text, "a:p", "a:pPr", "a:defRPr");
}

/** The format of a title: of its first run, else of its paragraph. */
export function titleRunProperties(title: XmlElement | undefined): XmlElement | undefined {
  const rich = firstChild(title, "c:tx", "c:rich");
  return firstChild(rich, "a:p", "a:r", "a:rPr") ?? defaultRunProperties(rich);
}

/** Points; nothing when no size above 0 is set. */
export function textSize(properties: XmlElement | undefined): number | undefined {
  const size = parseIntOr(properties?.attributes.sz, 0) / 100;
  return size > 0 ? size : undefined;
}

/** Some programs hide a text by moving it out of sight with this value. */
export function isMovedAway(properties: XmlElement | undefined): boolean {
  return properties?.attributes.baseline === "-2147483648";
}

/** The colour of the a:solidFill inside an element. */
export function fillColor(
  holder: XmlElement | undefined,
  theme: Theme | undefined,
): Color | undefined {
  return resolveColor(firstChild(holder, "a:solidFill"), theme);
}

/** The colour of a theme's texts, if it is a light one for dark slides. */
export function lightTextColor(theme: Theme | undefined): Color | undefined {
  const color = resolveSchemeColor("tx1", theme);
  return color !== undefined && rgbToHsl(hexToRgb(color))[2] > 0.5 ? color : undefined;
}

/** The a:ln of a chart element's shape properties. */
export function lineOf(element: XmlElement | undefined): XmlElement | undefined {
  return firstChild(element, "c:spPr", "a:ln");
}

/** A line's dash, unless it is solid. */
export function dashOf(line: XmlElement | undefined): string | undefined {
  const dash = firstChild(line, "a:prstDash")?.attributes.val;
  return dash === "solid" ? undefined : dash;
}

/** A line's width in EMU, when it sets one. */
export function widthOf(line: XmlElement | undefined): number | undefined {
  const width = parseIntOr(line?.attributes.w, 0);
  return width > 0 ? width : undefined;
}
