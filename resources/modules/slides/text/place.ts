/** Where a text stands in the deck, and how it is read and written there. */
import type { Edited } from "../../../../bridge/records/slides-edits.ts";
import type { Paragraph } from "../../../../main/deck/model/index.ts";
import type { RenderNode } from "../../../../main/deck/render/scene/index.ts";
import type { EditParagraph } from "../../../../main/deck/writers/index.ts";
import { targetOf } from "../deck/edit.ts";
import { type Cell, takesText } from "../deck/nodes.ts";
import type { DeckState } from "../deck/state.ts";
import { tavri } from "../tavri.ts";

export interface TextPlace {
  /** The state of the deck in which `node` is selected. */
  readonly given: DeckState;
  readonly inMaster: boolean;
  readonly node: RenderNode;
  readonly cell?: Cell;
}

/** The selected text. */
export function textPlaceIn(given: DeckState | undefined): TextPlace | undefined {
  if (!given) return undefined;
  const { masters, selection } = given;
  const [node] = selection.nodes;
  if (!node || !takesText(node) || (masters && node.type === "table")) return undefined;
  return { given, inMaster: masters !== undefined, node, cell: selection.cell };
}

function addressOf({ given }: TextPlace) {
  const { slideIndex, sourceId, groupId } = targetOf(given);
  return { slideIndex, sourceId, groupId };
}

export function readText(place: TextPlace): Promise<Paragraph[] | null> {
  return tavri.text.read({ ...addressOf(place), cell: place.cell, inMaster: place.inMaster });
}

export function writeText(place: TextPlace, paragraphs: EditParagraph[]): Promise<Edited> {
  const address = addressOf(place);
  if (place.inMaster) return tavri.master.editText({ ...address, paragraphs });
  if (!place.cell) return tavri.text.edit({ ...address, paragraphs });
  return tavri.tables.editCell({ ...address, ...place.cell, edits: paragraphs });
}
