/** Where a text stands in the deck, and how it is read and written there. */
import type { Edited } from "../../../../bridge/records/slides-edits.ts";
import type { Paragraph } from "../../../../main/deck/model/index.ts";
import type { RenderNode } from "../../../../main/deck/render/scene/index.ts";
import type { EditParagraph } from "../../../../main/deck/writers/index.ts";
import { type Cell, findAgain, nodesIn, takesText } from "../deck/nodes.ts";
import { deck, sceneOf } from "../deck/state.ts";
import { tavri } from "../tavri.ts";

export interface TextPlace {
  readonly slideIndex: number;
  readonly inMaster: boolean;
  readonly node: RenderNode;
  readonly group?: RenderNode;
  readonly cell?: Cell;
}

export function textPlaceNow(): TextPlace | undefined {
  const { slideIndex, masters, selection } = deck.now;
  const [node] = selection.nodes;
  if (!node || !takesText(node) || (masters && node.type === "table")) return undefined;
  return {
    slideIndex,
    inMaster: masters !== undefined,
    node,
    group: selection.group,
    cell: selection.cell,
  };
}

/** By the ids of this moment: the edit before may have read the slide again. */
function addressOf({ slideIndex, inMaster, node, group }: TextPlace) {
  const scene = inMaster ? sceneOf(deck.now) : deck.now.slides[slideIndex];
  const groupId = group && findAgain(nodesIn(scene), group)?.sourceId;
  const { sourceId } = findAgain(nodesIn(scene, groupId), node) ?? node;
  return { slideIndex, sourceId, groupId };
}

export function readText(place: TextPlace): Promise<Paragraph[] | null> {
  return tavri.text.read({ ...addressOf(place), cell: place.cell, inMaster: place.inMaster });
}

export function writeText(
  place: TextPlace,

  paragraphs: EditParagraph[],
): Promise<Edited> {
  const address = addressOf(place);
  if (place.inMaster) return tavri.master.editText({ ...address, paragraphs });
  if (!place.cell) return tavri.text.edit({ ...address, paragraphs });

  return tavri.tables.editCell({ ...address, ...place.cell, edits: paragraphs });
}
