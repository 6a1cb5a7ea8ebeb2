/** Where a new table, chart or diagram goes. */
import type { PixelBox } from "../../../../bridge/records/slides-edits.ts";
import type { RenderNode, SlideRender } from "../../../../main/deck/render/scene/index.ts";
import type { Reply } from "../deck/changes.ts";
import { endDraft } from "../deck/draft.ts";
import { asOneStep, edit, type Target } from "../deck/edit.ts";
import { isShape, isTitle, nodesIn, textOf } from "../deck/nodes.ts";
import { chosenAgain, sceneOf } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import { type Context, middleBox } from "./context.ts";

/** Of the slide's height. A lower placeholder is meant for a few words. */
const LEAST_CONTENT_HEIGHT = 0.45;

/**
 * Adds an element of some shares of the slide's width and height, in its middle. Where the layout's place for content
 * is still empty, the element takes that place instead, in its whole width.
 */
export async function addContent(
  c: Context,
  across: number,
  down: number,
  add: (request: Target & PixelBox) => Promise<Reply>,
): Promise<unknown> {
  // A place in which somebody was typing is no longer empty.
  await endDraft();
  const chosen = chosenAgain(c);
  const scene = chosen && sceneOf(chosen);
  const middle = middleBox(scene, across, down);
  const place =
    scene && [...chosen.selection.nodes, ...nodesIn(scene)].find(one => isFreePlace(one, scene));
  if (!place) return c.edit(target => add({ ...target, ...middle }));
  const { x, y, w, h } = place.box;
  const box = { xPx: x, yPx: y, wPx: w, hPx: Math.min(h, middle.hPx) };
  return asOneStep(async () => {
    await edit(tavri.elements.delete, { ...chosen, selection: { nodes: [place] } });
    await c.edit(target => add({ ...target, ...box }));
  });
}

const isFreePlace = (node: RenderNode, { heightPx }: SlideRender) =>
  isShape(node) &&
  node.placeholder !== undefined &&
  node.fill.kind !== "image" &&
  node.box.h >= LEAST_CONTENT_HEIGHT * heightPx &&
  !isTitle(node) &&
  !textOf(node);
