/** XML that has come from outside, written anew from nothing but what a document can safely hold. */
import { declared } from "../../../../main/docx/new/parts.ts";
import { namespaces } from "../../../../main/docx/package/namespaces.ts";
import {
  serializeNode,
  tryParseXml,
  type XmlElement,
  type XmlNode,
} from "../../../../main/docx/xml/nodes.ts";

type Prefix = keyof typeof namespaces;

/** They run, fetch or refer to something, or need a namespace that the new place may not declare. */
const DROPPED =
  /^(?:o:OLEObject|w14:.*|w:(?:control|altChunk|subDoc|fldChar|instrText|sectPr|(?:sdt|sdtEnd|smartTag|customXml)Pr|\w+Change|(?:bookmark|perm|comment|move)\w*|footnoteReference|endnoteReference)|a:hlink\w+|a:extLst|wp14:.*)$/;
/** Their content stays. */
const UNWRAPPED = /^w:(?:fldSimple|hyperlink|smartTag|customXml|sdt|sdtContent|ins)$/;

const prefixOf = (name: string) => /^([^:]*):/.exec(name)?.[1] ?? "";
/** The namespaces without which a reader is to take another choice. */
const needs = ({ Requires = "" }: XmlElement["attributes"]) => Requires.split(" ").filter(Boolean);
const isChoice = (node: XmlNode) => typeof node !== "string" && node.name === "mc:Choice";
const isKnown = (prefix: string): prefix is Prefix => Object.hasOwn(namespaces, prefix);

/**
 * The element, if it is one of some names and needs no other part of its file than the pictures that are given, by
 * their old and their new relationship.
 */
export function cleanXml(
  xml: unknown,
  names: RegExp,
  pictures: ReadonlyMap<string, string> = new Map(),
): string | undefined {
  const root = typeof xml === "string" ? tryParseXml(xml) : undefined;
  if (!root || !names.test(root.name)) return undefined;
  const used = new Set<Prefix>();
  let isWhole = true;

  function attributesOf({ name, attributes }: XmlElement): Record<string, string> {
    const kept: Record<string, string> = {};
    for (const [key, value] of Object.entries(attributes)) {
      const prefix = prefixOf(key);
      if (key === "xmlns" || prefix === "xmlns" || /^(?:r:link|o:ole)$/.test(key)) continue;
      if (prefix === "r") {
        const id = /^(?:a:blip|v:imagedata)$/.test(name) ? pictures.get(value) : undefined;
        if (id) kept[key] = id;
        else isWhole = false;
      } else if (!prefix || prefix === "xml" || (isKnown(prefix) && prefix !== "w14"))
        kept[key] = value;
      else continue;
      if (isKnown(prefix)) used.add(prefix);
    }
    for (const needed of needs(attributes)) if (isKnown(needed)) used.add(needed);
    return kept;
  }

  function clean(element: XmlElement): XmlNode[] {
    const prefix = prefixOf(element.name);
    if (!isKnown(prefix) || DROPPED.test(element.name)) return [];
    // The number of a list belongs to its file; only a paragraph's own properties are given another.
    if (element.name === "w:numPr" && root?.name !== "w:pPr") return [];
    if (!needs(element.attributes).every(isKnown)) return [];
    const children = element.children.flatMap((child): XmlNode | XmlNode[] =>
      typeof child === "string" ? child : clean(child),
    );
    if (UNWRAPPED.test(element.name)) return children;
    if (element.name === "mc:AlternateContent" && !children.some(isChoice))
      return children.flatMap(child => (typeof child === "string" ? [] : child.children));
    used.add(prefix);
    return [{ name: element.name, attributes: attributesOf(element), children }];
  }

  const [cleaned] = clean(root);
  if (!cleaned || !isWhole) return undefined;
  used.delete("w");
  const declarations = used.size > 0 ? ` ${declared(...used)}` : "";
  return serializeNode(cleaned).replace(/^<[^\s/>]+/, tag => tag + declarations);
}
