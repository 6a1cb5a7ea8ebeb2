import { Mark, type Node } from "prosemirror-model";
import { escapeXmlText } from "../../../../main/common/xml/tags.ts";
import { equationWithLook } from "../model/equation-look.ts";
import { changed, tidied } from "../model/properties.ts";
import { InlineReader, type Piece } from "../model/read-inline.ts";
import { marks, nodes, pathOf, type Wrapper } from "../model/schema.ts";
import type { Source } from "../model/source.ts";
import { withinWrappers } from "../model/wrappers.ts";
import type { Additions } from "./additions.ts";

interface Writing {
  readonly source: Source;
  readonly additions: Additions;
  /** No paragraph before it has come from the same one. */
  readonly isFirst: boolean;
  readonly sectPr: string | undefined;
}

/** Around what is no text in the content of a run. XML cannot hold this character, so no text has it. */
const EDGE = "\0";

const standsInRun = (node: Node) => node.type !== nodes.marker && !node.attrs.bare;
const contentOf = (run: readonly Node[]) =>
  run.map(node => node.text?.replaceAll(EDGE, "") ?? EDGE + node.attrs.xml + EDGE).join("");

/** A paragraph that has changed. Those of its runs that have not are written as they were. */
export function paragraphXml(node: Node, { source, additions, isFirst, sectPr }: Writing): string {
  const original = source.paragraphs.get(node.attrs.at);
  const before = original ? new InlineReader(source.context).paragraph(original.xml).pieces : [];
  const unused = before.filter(piece => piece.nodes.length > 0 && piece.nodes.every(standsInRun));
  additions.notice(node);
  const pieces = groupsOf(node).map((group): [readonly Wrapper[], string] => {
    const first = group[0] as Node;
    return [
      pathOf(first.marks),
      standsInRun(first) ? runsXml(contentOf(group), first.marks, unused) : bareXml(first),
    ];
  });
  const own = isFirst ? node.attrs.pPr : tidied(node.attrs.pPr);
  const pPr = sectPr ? changed("w:pPr", own, { "w:sectPr": sectPr }) : own;
  return `${isFirst ? node.attrs.open : "<w:p>"}${pPr}${withinWrappers(pieces).join("")}</w:p>`;
}

function bareXml({ attrs: { xml }, marks: set }: Node): string {
  const run = marks.run.isInSet(set);
  return run && xml.startsWith("<m:") ? equationWithLook(xml, run.attrs.rPr) : xml;
}

/** Neighbours that can share a run. */
function groupsOf(paragraph: Node): Node[][] {
  const groups: Node[][] = [];
  for (const node of paragraph.children) {
    const group = groups.at(-1);
    const first = group?.[0];
    if (first && standsInRun(first) && standsInRun(node) && Mark.sameSet(first.marks, node.marks))
      group.push(node);
    else groups.push([node]);
  }
  return groups;
}

/** Takes the runs of the file that still stand at the content's start and end, and makes one of what lies between. */
function runsXml(content: string, set: readonly Mark[], unused: Piece[]): string {
  let [start, rest, end] = ["", content, ""];
  const fits = (side: "startsWith" | "endsWith") => (piece: Piece) =>
    Mark.sameSet(piece.nodes[0]?.marks ?? [], set) && rest[side](contentOf(piece.nodes));
  for (
    let at = unused.findIndex(fits("startsWith"));
    at >= 0;
    at = unused.findIndex(fits("startsWith"))
  ) {
    const [piece] = unused.splice(at, 1) as [Piece];
    start += piece.xml;
    rest = rest.slice(contentOf(piece.nodes).length);
  }
  for (
    let at = unused.findLastIndex(fits("endsWith"));
    at >= 0;
    at = unused.findLastIndex(fits("endsWith"))
  ) {
    const [piece] = unused.splice(at, 1) as [Piece];
    end = piece.xml + end;
    rest = rest.slice(0, -contentOf(piece.nodes).length);
  }
  return start + (rest && runXml(rest, set)) + end;
}

function runXml(content: string, set: readonly Mark[]): string {
  const { open = "<w:r>", rPr = "" } = marks.run.isInSet(set)?.attrs ?? {};
  const runs: string[][] = [[]];
  for (const [index, piece] of content.split(EDGE).entries()) {
    if (!piece) continue;
    const isText = index % 2 === 0;
    const xml = isText ? `<w:t xml:space="preserve">${escapeXmlText(piece)}</w:t>` : piece;
    runs.at(-1)?.push(xml);
    // Some programs show all that follows such a sign in its run in the font of the sign.
    if (xml.startsWith("<w:sym ")) runs.push([]);
  }
  const written = runs.filter(children => children.length > 0);
  return written.map(children => `${open}${rPr}${children.join("")}</w:r>`).join("");
}
