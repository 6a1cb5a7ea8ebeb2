import { elementsOf, firstChild, tryParseXml, type XmlElement } from "../../../common/xml/tree.ts";
import type { Color } from "../../model/index.ts";
import { defined, notEmpty } from "../values.ts";
import type { ColorMap } from "./color-map.ts";
import { hexToRgb, rgbToHex } from "./color-math.ts";

/** What a theme part holds, and the colour map of the slide it is read for. */
export interface Theme {
  /** By slot: dk1, lt1, dk2, lt2, accent1 to accent6, hlink, folHlink. */
  colors: Record<string, Color>;
  majorFont?: string;
  minorFont?: string;
  majorEaFont?: string;
  minorEaFont?: string;
  majorCsFont?: string;
  minorCsFont?: string;
  /**
   * The format scheme's members, each inside an element of its own, so that they are read like the properties of a
   * shape. Style references count them from 1.
   */
  fillStyles?: XmlElement[];
  lnStyles?: XmlElement[];
  effectStyles?: XmlElement[];
  bgFillStyles?: XmlElement[];
  clrMap?: ColorMap;
}

const slots =
  "dk1 lt1 dk2 lt2 accent1 accent2 accent3 accent4 accent5 accent6 hlink folHlink".split(" ");

/** Reads a theme part; what is missing or cannot be read is absent. */
export function parseTheme(xml: string): Theme {
  const root = tryParseXml(xml);
  const elements = firstChild(root, "a:themeElements");
  const colors: Record<string, Color> = {};
  for (const slot of slots) {
    const color = solidColorOf(firstChild(elements, "a:clrScheme", `a:${slot}`));
    if (color) colors[slot] = color;
  }
  const font = (kind: string, script: string) =>
    notEmpty(firstChild(elements, "a:fontScheme", kind, script)?.attributes.typeface);
  const styles = (list: string) => {
    const members = elementsOf(firstChild(elements, "a:fmtScheme", list));
    return members.length > 0 ? members.map(holderOf) : undefined;
  };
  return defined({
    colors,
    majorFont: font("a:majorFont", "a:latin"),
    minorFont: font("a:minorFont", "a:latin"),
    majorEaFont: font("a:majorFont", "a:ea"),
    minorEaFont: font("a:minorFont", "a:ea"),
    majorCsFont: font("a:majorFont", "a:cs"),
    minorCsFont: font("a:minorFont", "a:cs"),
    fillStyles: styles("a:fillStyleLst"),
    lnStyles: styles("a:lnStyleLst"),
    effectStyles: styles("a:effectStyleLst"),
    bgFillStyles: styles("a:bgFillStyleLst"),
  });
}

function holderOf(member: XmlElement): XmlElement {
  return { name: "", attributes: {}, children: [member] };
}

/** The colour of a scheme slot: its RGB value, or the last one its system colour had. */
function solidColorOf(slot: XmlElement | undefined): Color | undefined {
  const rgb = firstChild(slot, "a:srgbClr")?.attributes.val;
  const system = firstChild(slot, "a:sysClr");
  const digits = rgb ?? (system && (system.attributes.lastClr ?? "000000"));
  return digits === undefined ? undefined : rgbToHex(hexToRgb(digits));
}

/** The theme's fill style that a style reference or a background reference names, counted from 1 and from 1001. */
export function fillStyleAt(theme: Theme | undefined, idx: number): XmlElement | undefined {
  return idx > 1000 ? theme?.bgFillStyles?.[idx - 1001] : theme?.fillStyles?.[idx - 1];
}

/** The font that a typeface means: a theme reference such as "+mn-lt" is looked up, any other name stays. */
export function resolveThemeFont(
  typeface: string | undefined,
  theme: Theme | undefined,
): string | undefined {
  if (!typeface?.startsWith("+")) return notEmpty(typeface);
  switch (typeface) {
    case "+mj-lt":
      return theme?.majorFont;
    case "+mj-ea":
      return theme?.majorEaFont ?? theme?.majorFont;
    case "+mj-cs":
      return theme?.majorCsFont ?? theme?.majorFont;
    case "+mn-ea":
      return theme?.minorEaFont ?? theme?.minorFont;
    case "+mn-cs":
      return theme?.minorCsFont ?? theme?.minorFont;
    default:
      return theme?.minorFont;
  }
}
