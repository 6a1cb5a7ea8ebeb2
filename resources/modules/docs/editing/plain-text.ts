import type { Fragment, Node } from "prosemirror-model";
import type { Selection } from "prosemirror-state";
import { withLinearEquations } from "../../../../main/common/equations/linear.ts";
import { withWrittenEquations } from "../../../../main/common/equations/written.ts";
import { vietnameseText } from "../../../../main/common/fonts/vietnamese-fonts.ts";
import { type ToldPiece, toldPieces } from "../../../../main/common/told/pieces.ts";
import type { XmlElement } from "../../../../main/common/xml/tree.ts";
import {
  equationFieldsIn,
  writtenEquationField,
} from "../../../../main/docx/equations/eq-field.ts";
import { heightOfRise } from "../../../../main/docx/text/rise.ts";
import { attributeIn } from "../../../../main/docx/xml/raw.ts";
import { readableTextOf } from "../../../../main/docx/xml/raw-text.ts";
import { integerOf, oneOf } from "../../../../main/docx/xml/values.ts";
import { nodes, rPrOf } from "../model/schema.ts";
import { additionsTo } from "../paging/labels.ts";
import type { Looks } from "../showing/looks.ts";
import { texts } from "../texts.ts";
import { selectedRanges } from "./cells.ts";
import { isDrawingBeside } from "./drawings-beside.ts";
import { pictureIdsIn } from "./parcel.ts";

/** What the page shows before the items of lists, by their attributes: pieces of a paragraph have the same. */
export type Labels = ReadonlyMap<Node["attrs"], string>;

/** Those of the selected paragraphs, but not of one that is selected from its middle, or of whose words none are. */
export function labelsIn(selection: Selection, looks: Looks): Labels {
  const { $from } = selection;
  const { doc } = $from;
  const ranges = selectedRanges(selection);
  const { parent: last, parentOffset: end } = doc.resolve(ranges.at(-1)?.to ?? 0);
  const labels = new Map<Node["attrs"], string>();
  for (const { from, attrs } of additionsTo(doc, looks))
    if (attrs["data-label"]) labels.set(doc.nodeAt(from)?.attrs ?? {}, attrs["data-label"]);
  if ((ranges[0]?.from ?? 0) > $from.start()) labels.delete($from.parent.attrs);
  if (last.isTextblock && last.content.size > 0 && end === 0) labels.delete(last.attrs);
  return labels;
}

/**
 * What other programs are given: a line for each paragraph and each row, and tabs between cells, as a sheet reads them.
 * `pPr` are the properties of the paragraph around words without one.
 */
export function plainTextOf(content: Fragment, labels: Labels, looks: Looks, pPr = ""): string {
  const linesOf = (blocks: Fragment) => blocks.content.map(textOf).join("\n");

  function textOf(node: Node): string {
    if (node.type === nodes.row) return node.children.map(cellText).join("\t");
    if (node.isLeaf) return textOfLeaves([node], "");
    if (!node.isTextblock) return linesOf(node.content);
    const text = textOfLeaves(node.children, node.attrs.pPr);
    return [labels.get(node.attrs), text].filter(Boolean).join(" ");
  }

  /** A cell that is merged over several columns fills the first of them. */
  function cellText(cell: Node): string {
    const text = linesOf(cell.content);
    const written = /[\t\n"]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
    return written + "\t".repeat(Math.max(0, (cell.attrs.look.colspan ?? 1) - 1));
  }

  /** What stands beside the text, such as a box with words, has lines of its own below it. */
  function textOfLeaves(leaves: readonly Node[], around: string): string {
    const parts = [
      leaves.filter(leaf => !isDrawingBeside(leaf)),
      ...leaves.filter(isDrawingBeside).map(drawing => [drawing]),
    ];
    return parts
      .map(part => wordsOf(part, around))
      .filter(Boolean)
      .join("\n");
  }

  /** Raised and lowered figures and equations as such, since 10⁸ is not 108, and all letters as they are shown. */
  const wordsOf = (leaves: readonly Node[], around: string): string =>
    withLinearEquations(placeOf => toldPieces(piecesOf(leaves, around, placeOf))).text;

  function piecesOf(leaves: readonly Node[], around: string, write: Write): ToldPiece[] {
    return leaves.map(leaf => {
      if (!leaf.isText) return { text: leafText(leaf, write) };
      const rPr = rPrOf(leaf.marks);
      const height = attributeIn(rPr, "w:vertAlign", "w:val");
      const rise = integerOf(attributeIn(rPr, "w:position", "w:val"));
      return {
        text: vietnameseText(leaf.textContent, looks.letterFont(around, rPr, leaf.textContent)),
        height: oneOf(height, "superscript", "subscript", "baseline") ?? heightOfRise(rise),
      };
    });
  }

  return content.firstChild?.isInline ? textOfLeaves(content.content, pPr) : linesOf(content);
}

type Write = (equation: XmlElement) => string;

function leafText(leaf: Node, write: Write): string {
  if (leaf.type === nodes.marker)
    return equationFieldsIn(leaf.attrs.xml)
      .map(code => writtenEquationField(code, write))
      .join("");
  if (leaf.type !== nodes.object && leaf.type !== nodes.kept) return leaf.textContent;
  const { xml } = leaf.attrs;
  const words = readableTextOf(withWrittenEquations(xml, write)).trim();
  // A question whose formula is a picture must not read as if it had none.
  return words || (pictureIdsIn(xml).length > 0 ? `[${texts.image}]` : "");
}
