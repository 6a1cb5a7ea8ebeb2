import { memo, type ReactNode, useId, useMemo } from "react";
import type {
  RenderNode,
  SlideRender,
  Viewport,
} from "../../../../main/deck/render/scene/index.ts";
import { drawElement, drawSlide } from "../../../../main/deck/svg/index.ts";
import { useStore } from "../../common/store.ts";
import "./drawing.css";
import { converted, imageAddress } from "./images.ts";

interface SlideViewProps {
  scene: SlideRender;
  /** Nobody points at what is in it. The browser then keeps it as one piece, however many words it has. */
  isPicture?: boolean;
}

/** A scene that fills its parent. Each element is a layer, which an edit of another leaves alone. */
export const SlideView = memo(({ scene, isPicture }: SlideViewProps) => {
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
  const layers = (
    <>
      <Layer markup={drawSlide({ ...scene, nodes: [] }, options)} />
      {scene.nodes.map(node => (
        <Layer key={node.id} name={node.sourceId} markup={markupOf(node)} />
      ))}
    </>
  );
  return (
    // biome-ignore lint/a11y/noSvgWithoutTitle: the slide's own words are read
    <svg className="slide-view" viewBox={`0 0 ${scene.widthPx} ${scene.heightPx}`}>
      {isPicture ? <OnePiece size={scene}>{layers}</OnePiece> : layers}
    </svg>
  );
});

/**
 * Whenever anything on a page changes, the browser goes through all pieces that the page is painted of, and each word
 * is one. A marker, whatever it holds, is part of the line that it marks. Unlike a pattern it stays sharp.
 */
function OnePiece({ size, children }: { size: Viewport; children: ReactNode }) {
  const id = useId();
  const room = { markerWidth: size.widthPx, markerHeight: size.heightPx };
  return (
    <>
      <marker id={id} markerUnits="userSpaceOnUse" {...room}>
        {children}
      </marker>
      <path d="M0 0h1" markerStart={`url(#${id})`} />
    </>
  );
}

const Layer = memo(({ name, markup }: { name?: string; markup: string }) => (
  // biome-ignore lint/security/noDangerouslySetInnerHtml: the drawer escapes all that a deck says
  <g data-layer={name} dangerouslySetInnerHTML={{ __html: markup }} />
));
