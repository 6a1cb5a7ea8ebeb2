import { memo, useId, useMemo } from "react";
import type { RenderNode, SlideRender } from "../../../../main/deck/render/scene/index.ts";
import { drawElement, drawSlide } from "../../../../main/deck/svg/index.ts";
import { useStore } from "../../common/store.ts";
import "./drawing.css";
import { converted, imageAddress } from "./images.ts";

/** A scene that fills its parent. Each element is a layer, which an edit of another leaves alone. */
export const SlideView = memo(({ scene }: { scene: SlideRender }) => {
  const { count } = useStore(converted);
  const options = { idPrefix: useId(), imageAddress };
  // biome-ignore lint/correctness/useExhaustiveDependencies: a converted picture changes the markup of the same node
  const known = useMemo(() => new WeakMap<RenderNode, string>(), [count]);
  const markupOf = (node: RenderNode) => {
    const markup =
      known.get(node) ?? drawElement({ ...scene, nodes: [node] }, node.sourceId, options) ?? "";
    known.set(node, markup);
    return markup;
  };
  return (
    // biome-ignore lint/a11y/noSvgWithoutTitle: the slide's own words are read
    <svg className="slide-view" viewBox={`0 0 ${scene.widthPx} ${scene.heightPx}`}>
      <Layer markup={drawSlide({ ...scene, nodes: [] }, options)} />
      {scene.nodes.map(node => (
        <Layer key={node.id} name={node.sourceId} markup={markupOf(node)} />
      ))}
    </svg>
  );
});

const Layer = memo(({ name, markup }: { name?: string; markup: string }) => (
  // biome-ignore lint/security/noDangerouslySetInnerHtml: the drawer escapes all that a deck says
  <g data-layer={name} dangerouslySetInnerHTML={{ __html: markup }} />
));
