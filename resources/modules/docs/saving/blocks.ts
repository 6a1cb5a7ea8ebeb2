import type { Node } from "prosemirror-model";
import { FILLER, nodes, type Wrapper } from "../model/schema.ts";
import type { Source } from "../model/source.ts";
import { withinWrappers } from "../model/wrappers.ts";
import type { Additions } from "./additions.ts";
import { paragraphXml } from "./paragraph.ts";

type Piece = readonly [readonly Wrapper[], string | readonly string[]];

/**
 * The text of the main part, as strings of whole tags: to join those of a long document takes longer than all else in
 * a save. Whatever is as it was read gives back the characters that it was read from.
 */
export function mainPartOf(doc: Node, source: Source, additions: Additions): string[] {
  const { head, lead, sectPr: lastSectPr, tail } = source.around;
  const met = new Set<number>();

  function piecesOf(node: Node, sectPr?: string): Piece[] {
    const { at, within, open, close, xml } = node.attrs;
    if (at === FILLER && node.childCount === 0 && !node.attrs.pPr && !sectPr) return [];
    // Splitting and copying make a second node of one place, which must not repeat that one's ids and bookmarks.
    const isFirst = !met.has(at);
    met.add(at);
    const lead = isFirst ? node.attrs.lead : "";
    if (node.type === nodes.kept) return [[within, lead + xml]];
    if (node.type === nodes.paragraph) {
      const original = source.paragraphs.get(at);
      const isSame = isFirst && original?.sectPr === sectPr && original?.node.eq(node);
      const written = isSame
        ? original?.xml
        : paragraphXml(node, { source, additions, isFirst, sectPr });
      return [[within, lead + written]];
    }
    const inner = withinWrappers(node.children.flatMap(child => piecesOf(child)));
    const start = isFirst ? open : open.replace(/ w14:(?:paraId|textId)="\w*"/g, "");
    // A cell has to end with a paragraph.
    const lacksEnd =
      node.type === nodes.cell && node.lastChild?.type === nodes.table && !/<w:p[ />]/.test(close);
    return [[within, [lead + start, ...inner, (lacksEnd ? "<w:p/>" : "") + close]]];
  }

  function sectionPieces(section: Node, isLast: boolean): Piece[] {
    const last = section.lastChild;
    const sectPr = isLast ? undefined : section.attrs.sectPr || lastSectPr || "<w:sectPr/>";
    const endsInParagraph = last?.type === nodes.paragraph;
    const pieces = section.children.flatMap((block, index) =>
      piecesOf(block, endsInParagraph && index === section.childCount - 1 ? sectPr : undefined),
    );
    return sectPr && !endsInParagraph
      ? [...pieces, [[], `<w:p><w:pPr>${sectPr}</w:pPr></w:p>`]]
      : pieces;
  }

  const body = withinWrappers(
    doc.children.flatMap((section, index) => sectionPieces(section, index === doc.childCount - 1)),
  );
  return [head, ...body, lead + (doc.lastChild?.attrs.sectPr ?? lastSectPr) + tail];
}
