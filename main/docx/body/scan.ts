import { nextTag, siblingsFrom, type XmlTag } from "../../common/xml/tags.ts";
import type { BodyElement } from "../model/index.ts";
import { firstTag, indexOfTag } from "../xml/raw.ts";

/** Where the content of the first body from a place on begins. */
function bodyStartFrom(xml: string, from: number): number | undefined {
  const rest = xml.slice(from);
  const tag = firstTag(rest, "w:body");
  return tag && !tag.endsWith("/>") ? from + indexOfTag(rest, "w:body") + tag.length : undefined;
}

/** Where the content of the main part's body begins. Fails when there is none. */
export function findBody(xml: string): number {
  const start = bodyStartFrom(xml, 0);
  if (start === undefined) throw new Error("document.xml has no <w:body> element");
  return start;
}

/** The elements of the body, and of any further one, each found when it is asked for. One that never ends is dropped. */
export function* scanBody(xml: string, bodyStart: number): Generator<BodyElement> {
  let at: number | undefined = bodyStart;
  while (at !== undefined) {
    const tag: XmlTag | undefined = nextTag(xml, at);
    if (!tag) return;
    const { kind, name, start } = tag;
    if (kind === "close") {
      if (name !== "w:body") throw new Error(`unexpected closing tag </${name}> at body level`);
      at = bodyStartFrom(xml, tag.end);
    } else {
      at = kind === "empty" ? tag.end : siblingsFrom(xml, tag.end).close?.end;
      if (at !== undefined) yield { name, start, end: at };
    }
  }
}
