import { nextTag, siblingsFrom, type XmlSpan } from "../../../../main/common/xml/tags.ts";
import type { Wrapper } from "./schema.ts";

/** They hold content of the same kind as stands beside them. */
const WRAPPERS = /^w:(?:sdt|customXml|smartTag|hyperlink|fldSimple|ins|moveTo|dir|bdo)$/;

/** An element of a text taken apart. */
export interface Opened {
  /** Where its start tag ends. */
  readonly inside: number;
  readonly children: readonly XmlSpan[];
}

export function opened(xml: string, { start }: XmlSpan): Opened {
  const tag = nextTag(xml, start);
  const inside = tag?.end ?? start;
  return { inside, children: tag?.kind === "open" ? siblingsFrom(xml, inside).elements : [] };
}

/** What a wrapper holds, without its properties; nothing for any other element. */
export function wrappedBy(xml: string, span: XmlSpan): readonly XmlSpan[] {
  if (!WRAPPERS.test(span.name)) return [];
  const { children } = opened(xml, span);
  if (span.name !== "w:sdt")
    return children.filter(({ name }) => !/^w:(?:customXmlPr|smartTagPr|fldData)$/.test(name));
  const content = children.find(({ name }) => name === "w:sdtContent");
  return content ? opened(xml, content).children : [];
}

/** The pieces of XML in a row, each within its wrappers; neighbours share those that they have in common. */
export function withinWrappers(
  pieces: Iterable<readonly [path: readonly Wrapper[], xml: string | readonly string[]]>,
): string[] {
  const open: Wrapper[] = [];
  const result: string[] = [];
  const enter = (path: readonly Wrapper[]) => {
    let shared = 0;
    while (shared < open.length && open[shared]?.id === path[shared]?.id) shared++;
    while (open.length > shared) result.push((open.pop() as Wrapper).close);
    for (; shared < path.length; shared++) {
      const wrapper = path[shared] as Wrapper;
      open.push(wrapper);
      result.push(wrapper.open);
    }
  };
  for (const [path, xml] of pieces) {
    enter(path);
    if (typeof xml === "string") result.push(xml);
    else for (const string of xml) result.push(string);
  }
  enter([]);
  return result;
}
