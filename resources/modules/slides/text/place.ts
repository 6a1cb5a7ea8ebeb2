/** Where a text stands in the deck, and how it is read and written there. */
import type { TypedIn } from "../../../../bridge/records/slides.ts";
import type { Edited } from "../../../../bridge/records/slides-edits.ts";
import { keyAt } from "../../../../main/deck/model/grid-keys.ts";
import type { Paragraph } from "../../../../main/deck/model/index.ts";
import type { RenderNode } from "../../../../main/deck/render/scene/index.ts";
import type { EditParagraph } from "../../../../main/deck/writers/index.ts";
import { targetOf } from "../deck/edit.ts";
import { type Cell, firstToFill, takesText } from "../deck/nodes.ts";
import { chosenAgain, type DeckState, nothing, sceneOf } from "../deck/state.ts";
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

/** Whether what is typed then belongs to one selected text. */
export const takesLetters = (given: DeckState): boolean =>
  given.selection.nodes.length === 1 && textPlaceIn(given) !== undefined;

/** Words that are typed where nothing is selected go into the slide's first empty place for them. */
export function choosingPlace(given: DeckState): DeckState {
  const { masters, selection } = given;
  const empty = !masters && !selection.nodes.length && firstToFill(sceneOf(given));
  return empty ? { ...given, selection: { nodes: [empty] } } : given;
}

export function isGone({ given, cell }: TextPlace): boolean {
  const now = chosenAgain(given)?.selection ?? nothing;
  return now.nodes.length === 0 || (cell !== undefined && !now.cell);
}

/** As requests name it; nothing when the cell is gone. */
function addressOf({ given, cell }: TextPlace) {
  const { slideIndex, sourceId, groupId } = targetOf(given);
  const now = chosenAgain(given)?.selection.cell;
  return cell && !now ? undefined : { slideIndex, sourceId, groupId, cell: now };
}

/** As rooms name it; nothing in a master or layout. */
export function typedInOf({ given, inMaster }: TextPlace): TypedIn | undefined {
  const chosen = chosenAgain(given);
  const { nodes, group, cell } = chosen?.selection ?? nothing;
  const [slide, node] = [chosen && sceneOf(chosen)?.durableId, nodes[0]];
  if (inMaster || !slide || !node?.durableId) return undefined;
  const place = { slide, el: node.durableId, group: group?.durableId };
  if (!cell || node.type !== "table") return place;
  return { ...place, row: keyAt(node.rowKeys, cell.row), col: keyAt(node.colKeys, cell.col) };
}

export async function readText(place: TextPlace): Promise<Paragraph[] | null> {
  const address = addressOf(place);
  return address ? tavri.text.read({ ...address, inMaster: place.inMaster }) : null;
}

export async function writeText(place: TextPlace, paragraphs: EditParagraph[]): Promise<Edited> {
  const found = addressOf(place);
  if (!found) return null;
  const { cell, ...address } = found;
  if (place.inMaster) return tavri.master.editText({ ...address, paragraphs });
  if (!cell) return tavri.text.edit({ ...address, paragraphs });
  return tavri.tables.editCell({ ...address, ...cell, edits: paragraphs });
}
