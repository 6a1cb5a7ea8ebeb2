import type { XmlElement, XmlNode } from "../../../common/xml/tree.ts";
import type { ElementAnchor } from "../../model/index.ts";

/** Makes an element in the form in which parsed ones are read; children that are left out may be given as nothing. */
export function element(
  name: string,
  attributes: Readonly<Record<string, string | number | undefined>> = {},
  ...children: readonly (XmlNode | undefined | false)[]
): XmlElement {
  const given = Object.entries(attributes).filter(([, value]) => value !== undefined);
  return {
    name,
    attributes: Object.fromEntries(given.map(([key, value]) => [key, String(value)])),
    children: children.filter(child => child !== undefined && child !== false),
  };
}

/** Preview shapes have no XML in the slide: they are never written. */
export const previewAnchor: ElementAnchor = { spIndex: -1, originalXml: "", range: [0, 0] };

/** An a:solidFill of an RGB colour. */
export function solidFillElement(color: string): XmlElement {
  return element("a:solidFill", {}, element("a:srgbClr", { val: color.slice(1) }));
}
