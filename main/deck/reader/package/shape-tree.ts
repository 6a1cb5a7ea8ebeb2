import { findTag, nextTag, siblingsFrom, type XmlSpan } from "../../../common/xml/tags.ts";

/** The children of a shape tree that are elements of a slide; all others stay in the text between them. */
export const SPTREE_ELEMENTS: readonly string[] = [
  "p:sp",
  "p:pic",
  "p:graphicFrame",
  "p:grpSp",
  "p:cxnSp",
  "mc:AlternateContent",
];

/** The children that are read inside a group. */
const GROUP_CHILD_ELEMENTS: readonly string[] = [
  "p:sp",
  "p:pic",
  "p:grpSp",
  "p:graphicFrame",
  "p:cxnSp",
];

/** An element's place in its part's text, and the text up to the next element when there is any. */
export interface SpTreeSpan extends XmlSpan {
  readonly gapAfter?: string;
}

/** A slide's text cut at its elements; all pieces joined are the text again. */
export interface SpTreeSplit {
  readonly elements: readonly SpTreeSpan[];
  readonly bodyPrefix: string;
  readonly bodySuffix: string;
}

export interface GroupChildSpan {
  readonly name: string;
  readonly xml: string;
  /** Where it starts in the group's text. */
  readonly start: number;
}

/** Cuts the text of a slide, layout or master at the elements of its shape tree. Fails when it has no whole tree. */
export function splitSpTree(xml: string): SpTreeSplit {
  const tree = findTag(xml, "p:spTree");
  if (tree?.kind !== "open") throw new Error("slide xml has no <p:spTree> element");
  const { elements: children, close } = siblingsFrom(xml, tree.end);
  if (!close) throw new Error("slide xml: unterminated <p:spTree>");
  if (close.name !== "p:spTree")
    throw new Error(`unexpected closing tag </${close.name}> at spTree level`);
  const spans = children.filter(({ name }) => SPTREE_ELEMENTS.includes(name));
  const elements = spans.map((span, i): SpTreeSpan => {
    const gapAfter = xml.slice(span.end, spans[i + 1]?.start ?? span.end);
    return gapAfter === "" ? span : { ...span, gapAfter };
  });
  return {
    elements,
    bodyPrefix: xml.slice(0, spans[0]?.start ?? close.start),
    bodySuffix: xml.slice(spans.at(-1)?.end ?? close.start),
  };
}

/** The elements directly inside a group, given the group's whole text. */
export function groupChildSpans(groupXml: string): GroupChildSpan[] {
  const group = nextTag(groupXml);
  if (group?.kind !== "open") return [];
  return siblingsFrom(groupXml, group.end)
    .elements.filter(({ name }) => GROUP_CHILD_ELEMENTS.includes(name))
    .map(({ name, start, end }) => ({ name, xml: groupXml.slice(start, end), start }));
}
