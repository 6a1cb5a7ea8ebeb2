import { memo, useId } from "react";
import type { SlideRender } from "../../../../main/deck/render/scene/index.ts";
import { drawElement, drawSlide } from "../../../../main/deck/svg/index.ts";
import { useStore } from "../store.ts";
import "./drawing.css";
import { converted, imageAddress } from "./images.ts";

/** A scene that fills its parent. Each element is a layer, which an edit of another leaves alone. */
export const SlideView = memo(({ scene }: { scene: SlideRender }) => {
  useStore(converted);
  const options = { idPrefix: useId(), imageAddress };
  return (
    // biome-ignore lint/a11y/noSvgWithoutTitle: the slide's own words are read
    <svg className="slide-view" viewBox={`0 0 ${scene.widthPx} ${scene.heightPx}`}>
      <Layer markup={drawSlide({ ...scene, nodes: [] }, options)} />
      {scene.nodes.map(node => (
        <Layer
          key={node.id}
          name={node.sourceId}
          markup={drawElement({ ...scene, nodes: [node] }, node.sourceId, options) ?? ""}
        />
      ))}
    </svg>
  );
});

const Layer = memo(({ name, markup }: { name?: string; markup: string }) => (
  // biome-ignore lint/security/noDangerouslySetInnerHtml: the drawer escapes all that a deck says
  <g data-layer={name} dangerouslySetInnerHTML={{ __html: markup }} />
));
