/**
 * Where a part names its relationships. One that leads to the web is for links, which a reader follows by hand: a
 * picture, a film or an object that names it has other programs call that address as soon as they open the file.
 */
import { attributeSpans, decodeXml, nextTag } from "./tags.ts";

/** An attribute that names a link's relationship, in an element that is no link. */
export interface StrayReference {
  readonly element: string;
  readonly attribute: string;
  /** Where the link leads. */
  readonly target: string;
  readonly start: number;
  readonly end: number;
}

const LINK = /^(?:[^:]+:)?(?:hyperlink|hlink\w+)$/;
/** Of names without a prefix, and of those that only the text itself has, none is a reference. */
const REFERRING = /^(?!xml|w\d*:)[^:]+:/;

/** The relationships that some XML names, each with the text that does. */
export const referencesIn = (xml: string): { id: string; text: string }[] =>
  Array.from(xml.matchAll(/\sr:\w+\s*=\s*(["'])(.*?)\1/g), ([text, , id = ""]) => ({ id, text }));

interface Relationship {
  readonly type: string;
  readonly target: string;
  readonly targetMode?: string;
}

/** The links among a part's relationships: their targets, by their ids. */
export function linksAmong(relationships: ReadonlyMap<string, Relationship>): Map<string, string> {
  const links = new Map<string, string>();
  for (const [id, { type, target, targetMode }] of relationships)
    if (targetMode === "External" && type.endsWith("/hyperlink")) links.set(id, target);
  return links;
}

/** In the order of the text. */
export function strayReferences(xml: string, links: ReadonlyMap<string, string>): StrayReference[] {
  const found: StrayReference[] = [];
  if (links.size === 0) return found;
  for (let tag = nextTag(xml); tag; tag = nextTag(xml, tag.end)) {
    if (tag.kind === "close" || LINK.test(tag.name)) continue;
    for (const { name, valueStart, valueEnd, ...place } of attributeSpans(xml, tag)) {
      const target = REFERRING.test(name)
        ? links.get(decodeXml(xml.slice(valueStart, valueEnd)).trim())
        : undefined;
      if (target !== undefined)
        found.push({ element: tag.name, attribute: name, target, ...place });
    }
  }
  return found;
}

/** What two references have in common that call the same address in the same way. */
export const callOf = ({ element, target }: StrayReference): string => `${element} ${target}`;
