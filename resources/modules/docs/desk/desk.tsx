/*
 * Lays the paper of an editor's layout on a scrolling pane, scaled to the chosen zoom, and shows
 * page and percentage below it. The paper has to be in the stage before it is measured, so the
 * effect that appends it stands first. From then on the scale is worked out anew when the pane
 * changes its size and whenever the layout's `makeRoom` is called, while scrolling only brings
 * page and percentage up to date.
 */
import { useLayoutEffect, useRef, useState } from "react";
import { filled } from "../../common/index.ts";
import type { Editor } from "../editing/editor.ts";
import { texts } from "../texts.ts";

/** A scale; or as wide as the pane, a whole page in it, or as wide as the pane but never larger than life. */
export type Zoom = number | "width" | "page" | "fitting";

const PADDING = 16;
const STEPS = [0.25, 0.33, 0.5, 0.67, 0.75, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3, 4];

/**
 * The margin of 0.01 skips a step that the scale has nearly reached: 0.995 goes on to 1.1, not to
 * 1. Past the last step the scale stays as it is.
 */
export const zoomedIn = (scale: number) => STEPS.find(step => step > scale + 0.01) ?? scale;
export const zoomedOut = (scale: number) => STEPS.findLast(step => step < scale - 0.01) ?? scale;

interface DeskProps {
  editor: Editor;
  zoom: Zoom;
  isDark: boolean;
  /** Is told what the zoom comes to. */
  onScale(scale: number): void;
}

/** What the paper lies on. The paper is scaled as a picture, so its lines break the same at every zoom. */
export function Desk({ editor, zoom, isDark, onScale }: DeskProps) {
  const desk = useRef<HTMLDivElement>(null);
  const stage = useRef<HTMLDivElement>(null);
  const [place, setPlace] = useState({ page: 1, pages: 1, scale: 1 });
  const { layout } = editor;

  useLayoutEffect(() => {
    stage.current?.append(layout.paper);
    layout.now();
  }, [layout]);

  useLayoutEffect(() => {
    const [outer, inner] = [desk.current, stage.current];
    if (!outer || !inner) return;
    let scale = 1;
    const pageInView = (scale: number) => {
      // Pages are measured unscaled, so the point a third down the pane is divided by the scale
      // first.
      const middle = (outer.scrollTop + outer.clientHeight / 3) / scale;
      return Math.max(
        0,
        layout.pages.findLastIndex(({ top }) => top <= middle),
      );
    };
    const tell = () => {
      layout.follow();
      const now = {
        page: pageInView(scale) + 1,
        pages: layout.pages.length,
        scale,
      };
      // Handing back the old object spares a redraw on each scroll event that changes nothing.
      setPlace(before => (JSON.stringify(before) === JSON.stringify(now) ? before : now));
    };
    const fit = () => {
      const { offsetWidth: width, offsetHeight: height, style } = layout.paper;
      // `offsetWidth` leaves the scale out: a pane of 832 and a paper of 1000 give (832 - 32) /
      // 1000 = 0.8.
      const across = (outer.clientWidth - 2 * PADDING) / width;
      const before = Number(style.scale) || 1;
      const shown = layout.pages[pageInView(before)];
      const down = (outer.clientHeight - 2 * PADDING) / (layout.pages[0]?.height ?? height);
      scale = Math.max(
        0.1,
        typeof zoom === "number"
          ? zoom
          : { width: across, page: Math.min(across, down), fitting: Math.min(across, 1) }[zoom],
      );
      const top = outer.scrollTop / before;
      const hasChanged = style.scale !== "" && Math.abs(before - scale) > 0.001;
      style.scale = String(scale);
      Object.assign(inner.style, {
        width: `${Math.floor(width * scale)}px`,
        height: `${height * scale}px`,
      });
      // Only after the stage has its new size, since the old height could cut the scroll position
      // short.
      if (hasChanged) outer.scrollTop = (zoom === "page" ? (shown?.top ?? 0) : top) * scale;
      onScale(scale);
      tell();
    };
    const observer = new ResizeObserver(fit);
    observer.observe(outer);
    layout.makeRoom = fit;
    outer.addEventListener("scroll", tell);
    return () => {
      observer.disconnect();
      layout.makeRoom = undefined;
      outer.removeEventListener("scroll", tell);
    };
  }, [layout, zoom, onScale]);

  return (
    <>
      <div ref={desk} className="desk" data-dark={isDark}>
        <div ref={stage} className="stage" />
      </div>
      <footer className="desk-foot">
        <span>{filled(texts.pageOf, place.page, place.pages)}</span>
        <span>{Math.round(place.scale * 100)}%</span>
      </footer>
    </>
  );
}
