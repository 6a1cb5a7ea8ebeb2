/*
 * Puts the editor of a typing session over the node, or over one of its cells. The session owns
 * the editor's DOM element, and React only provides the empty div that holds it. The layout gives
 * that div its insets, anchor and writing direction, and the custom properties from which the
 * text's own styles reckon their sizes.
 */
import "prosemirror-view/style/prosemirror.css";
import { type CSSProperties, useLayoutEffect, useRef } from "react";
import type { RenderNode, SlideRender } from "../../../../main/deck/render/scene/index.ts";
import { ANCHORS, placed } from "../canvas/marks.tsx";
import { type Cell, cellOf, layoutOf } from "../deck/nodes.ts";
import "./text.css";
import type { TypingSession } from "./session.ts";

interface TextFieldProps {
  session: TypingSession;
  scene: SlideRender;
  node: RenderNode;
  cell: Cell | undefined;
}

/** The text that is being typed, in the place where the slide draws it. */
export function TextField({ session, scene, node, cell }: TextFieldProps) {
  const field = useRef<HTMLDivElement>(null);
  // Runs before the browser paints, and again only for another session, whose element then
  // replaces the former one.
  useLayoutEffect(() => field.current?.replaceChildren(session.view.dom), [session]);

  const { scale } = scene;
  const usual = { l: 9.6 * scale, r: 9.6 * scale, t: 4.8 * scale, b: 4.8 * scale };
  const layout = layoutOf(node, cell);
  const { insets = usual, anchor = "middle", fontScale = 1, lnSpcReduction = 0 } = layout ?? {};
  // The outer div already stands at the node's box, so without a cell the field starts at 0, 0. At
  // a scale of 1.5 a point is 2px. The side insets go into `--beside` and not into the padding.
  const style = {
    ...placed(cellOf(node, cell) ?? { x: 0, y: 0, w: node.box.w, h: node.box.h }),
    padding: `${insets.t}px 0 ${insets.b}px`,
    "--beside": `0 ${insets.r}px 0 ${insets.l}px`,
    justifyContent: ANCHORS[anchor],
    writingMode: layout?.vert && (layout.vert === "vert270" ? "sideways-lr" : "vertical-rl"),
    "--pt": `${(scale * 4) / 3}px`,
    "--shrink": fontScale,
    // Shrunk sizes are whole points.
    "--size-step": fontScale === 1 ? "0.01px" : "var(--pt)",
    "--tighten": 1 - lnSpcReduction,
  } as CSSProperties;
  return (
    <div style={placed(node.box)}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a press above or below the lines leaves the caret in them */}
      <div
        ref={field}
        className="typing"
        data-wrap={layout?.wrap ?? true}
        style={style}
        onMouseDown={event => event.target === event.currentTarget && event.preventDefault()}
      />
    </div>
  );
}
