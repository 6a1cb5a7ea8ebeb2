import type { Node } from "prosemirror-model";
import { textPattern } from "../../../../main/common/text-pattern.ts";
import { withoutLooks } from "../../../../main/common/told/pieces.ts";
import type { Looks } from "../showing/looks.ts";
import type { Range } from "./cells.ts";
import { findAll } from "./find.ts";
import { plainTextOf } from "./plain-text.ts";

/**
 * Where a text stands as a person sees it: as it is written, or if that is nowhere, in plain letters that are raised or
 * lowered as in the text. The 2 of H₂O is one in a file.
 */
export function findRaised(doc: Node, wanted: string, mindCase: boolean, looks: Looks): Range[] {
  const found = findAll(doc, wanted, mindCase, looks);
  const plain = withoutLooks(wanted);
  if (found.length > 0 || plain === wanted) return found;
  const pattern = textPattern(wanted, mindCase);
  return findAll(doc, plain, mindCase, looks).filter(({ from, to }) => {
    const { parent, parentOffset } = doc.resolve(from);
    const { content } = parent.slice(parentOffset, parentOffset + to - from);
    return plainTextOf(content, new Map(), looks, parent.attrs.pPr).search(pattern) >= 0;
  });
}
