/**
 * The last look at a part that a save writes: what starts a program or calls an address of the web by itself, and did
 * not in the file, is left out. Somebody else in the room may have written it.
 */
import { editElements, editSpans } from "../../../../main/common/xml/patch.ts";
import { callOf, strayReferences } from "../../../../main/common/xml/references.ts";
import { mayHoldOrders, withoutNewOrders } from "../../../../main/common/xml/word-orders.ts";

type Links = ReadonlyMap<string, string>;

/** Nothing is left of these without what they refer to. */
const WHOLE = "w:drawing w:pict w:object w:altChunk w:subDoc w:headerReference w:footerReference";

export const mayCall = (xml: string, links: Links): boolean =>
  mayHoldOrders(xml) || strayReferences(xml, links).length > 0;

/** `links`: those of the part, by their relationships. */
export function withoutNewCalls(xml: string, before: string, links: Links): string {
  const idle = mayHoldOrders(xml) ? withoutNewOrders(xml, before) : xml;
  if (strayReferences(idle, links).length === 0) return idle;
  const known = new Set(strayReferences(before, links).map(callOf));
  const newOnes = (piece: string) =>
    strayReferences(piece, links).filter(one => !known.has(callOf(one)));
  const rest = WHOLE.split(" ").reduce(
    (text, name) =>
      editElements(text, name, element => (newOnes(element).length > 0 ? "" : element)),
    idle,
  );
  return editSpans(rest, newOnes(rest), () => "");
}
