import type { RenderNode, SlideRender } from "../render/scene/index.ts";
import type { ToldElement, ToldSlide } from "./slide.ts";

/** The words of what a slide has and no page can draw: an equation without a picture of itself. */
export function wordsNotDrawn(
  { elements }: ToldSlide,
  { nodes }: Pick<SlideRender, "nodes">,
): ToldElement["words"][] {
  const withParts = (node: RenderNode): RenderNode[] =>
    node.type === "group" ? [node, ...node.children.flatMap(withParts)] : [node];
  const drawn = nodes.flatMap(withParts);
  const isDrawn = ({ sourceId, durableId }: ToldElement) =>
    drawn.some(node => node.sourceId === sourceId || (durableId && node.durableId === durableId));
  return elements
    .filter(element => element.words.length > 0 && !isDrawn(element))
    .map(({ words }) => words);
}
