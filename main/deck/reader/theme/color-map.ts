import { attributeSpans, findTag, type XmlTag } from "../../../common/xml/tags.ts";

/** Which slot of the theme each colour name of a slide stands for. */
export type ColorMap = Record<string, string>;

const keys = "bg1 tx1 bg2 tx2 accent1 accent2 accent3 accent4 accent5 accent6 hlink folHlink".split(
  " ",
);

function parseClrMap(xml: string, tag: XmlTag | undefined): ColorMap | undefined {
  if (!tag) return undefined;
  const map: ColorMap = {};
  for (const { name, valueStart, valueEnd } of attributeSpans(xml, tag))
    if (keys.includes(name) && valueEnd > valueStart) map[name] = xml.slice(valueStart, valueEnd);
  return Object.keys(map).length > 0 ? map : undefined;
}

/** The colour map in force on a slide: its own override, else its layout's, else the master's map. */
export function resolveColorMap(
  masterXml: string | null | undefined,
  layoutXml: string | null | undefined,
  slideXml: string | null | undefined,
): ColorMap | undefined {
  for (const xml of [slideXml, layoutXml]) {
    const map = xml && parseClrMap(xml, findTag(xml, "a:overrideClrMapping"));
    if (map) return map;
  }
  return masterXml ? parseClrMap(masterXml, findTag(masterXml, "p:clrMap")) : undefined;
}
