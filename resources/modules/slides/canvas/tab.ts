import type { RenderNode, SlideRender } from "../../../../main/deck/render/scene/index.ts";
import { isChanging } from "../deck/changes.ts";
import { nodesOf, select, tryEdit } from "../deck/edit.ts";
import { cellOf, nodesIn } from "../deck/nodes.ts";
import { deck, type Selection } from "../deck/state.ts";
import { BACK_TAB } from "../text/catch-keys.ts";
import { startTyping } from "../text/typing.ts";

/** What Tab does on a slide. False where it leads out of it. */
export function tabOn(scene: SlideRender, selection: Selection, backwards: boolean): boolean {
  if (!deck.now.masters) {
    if (typeInNextCell(selection, backwards)) return true;
    if (isChanging()) return selectNextLater(backwards);
  }
  return selectNext(scene, selection, backwards);
}

/** From a selected cell Tab leads where it does while one types there, so that a first cell can stay empty. */
function typeInNextCell({ nodes: [node], cell }: Selection, backwards: boolean): boolean {
  const from = cellOf(node, cell);
  if (node?.type !== "table" || !from) return false;
  if (backwards && from === node.cells[0]) return false;
  void startTyping({ text: backwards ? BACK_TAB : "\t" });
  return true;
}

/** Tab goes through the elements, and behind the last one leaves the slide. */
function selectNext(scene: SlideRender, selection: Selection, backwards: boolean): boolean {
  const next = nextNode(nodesIn(scene, selection.group?.sourceId), selection.nodes[0], backwards);
  select(next ? { nodes: [next], group: selection.group } : { nodes: [] });
  return next !== undefined;
}

function nextNode(among: RenderNode[], node: RenderNode | undefined, backwards: boolean) {
  return among[among.indexOf(node as RenderNode) + (backwards ? -1 : 1)];
}

/** Whoever has just asked for a new slide means the elements of that one. */
function selectNextLater(backwards: boolean): true {
  void tryEdit(async target => {
    const { slideIndex: index, groupId } = target;
    const among = nodesIn(deck.now.slides[index], groupId);
    const next = nextNode(among, nodesOf(target)[0], backwards);
    return next ? { index, sourceId: next.sourceId } : true;
  });
  return true;
}
