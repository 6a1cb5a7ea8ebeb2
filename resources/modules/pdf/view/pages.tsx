import { useEffect, useLayoutEffect, useRef, useState } from "react";
import { set, state, useEditor } from "../editor.ts";
import { texts } from "../texts.ts";
import { watchCopies } from "./copying.ts";
import { Sheet } from "./sheet.tsx";

/** At 100 % a point is this many pixels. */
const actualSize = 96 / 72;
const margin = 48;

const zooms = [0.25, 0.35, 0.5, 0.67, 0.8, 1, 1.25, 1.5, 2, 3, 4];
/** Of a wheel's turning, or of two fingers' spreading, for one step of zoom. */
const wheelPerStep = 40;

/** The zoom that is shown, also while it follows the width of the window. */
let shownZoom = 1;

export function zoomIn(): void {
  set({ zoom: zooms.find(step => step > shownZoom + 0.01) ?? shownZoom });
}

export function zoomOut(): void {
  set({ zoom: zooms.findLast(step => step < shownZoom - 0.01) ?? shownZoom });
}

let turned = 0;

function zoomByWheel(event: WheelEvent): void {
  if (!event.ctrlKey) return;
  event.preventDefault();
  turned += event.deltaY;
  if (Math.abs(turned) < wheelPerStep) return;
  if (turned < 0) zoomIn();
  else zoomOut();
  turned = 0;
}

/** All pages, one below the other. Only those in sight are drawn. */
export function Pages() {
  const scroller = useRef<HTMLElement>(null);
  const order = useEditor(state => state.edits.order);
  const zoom = useEditor(state => state.zoom);
  const layout = useEditor(state => state.layout);
  const tool = useEditor(state => state.tool);
  const pageWidth = useEditor(
    ({ reader, edits }) => reader?.firstPage.view(1, edits.turns[0]).width ?? 1,
  );
  const [width, setWidth] = useState(0);
  const room = zoom === "fit" ? width - margin : Number.POSITIVE_INFINITY;
  const scale = zoom === "fit" ? Math.min(room / pageWidth, 1.5 * actualSize) : zoom * actualSize;
  /** How far down the middle of the window is, as a share of all pages. */
  const middle = useRef(0);

  useLayoutEffect(() => {
    const element = scroller.current as HTMLElement;
    const watch = new ResizeObserver(() => element.offsetWidth && setWidth(element.offsetWidth));
    watch.observe(element);
    element.addEventListener("wheel", zoomByWheel, { passive: false });
    return () => watch.disconnect();
  }, []);
  useEffect(() => {
    const showing = new AbortController();
    watchCopies(showing.signal);
    return () => showing.abort();
  }, []);
  useLayoutEffect(() => {
    const element = scroller.current as HTMLElement;
    shownZoom = scale / actualSize;
    element.scrollTop = middle.current * element.scrollHeight - element.clientHeight / 2;
    element.scrollLeft = (element.scrollWidth - element.clientWidth) / 2;
  }, [scale]);

  const follow = ({ scrollTop, clientHeight, scrollHeight, children }: HTMLElement) => {
    middle.current = scrollTop && (scrollTop + clientHeight / 2) / scrollHeight;
    const sheets = [...children] as HTMLElement[];
    const shown = ({ offsetTop, offsetHeight }: HTMLElement) =>
      Math.min(offsetTop + offsetHeight, scrollTop + clientHeight) - Math.max(offsetTop, scrollTop);
    const chosen = sheets[state.current];
    // Of several small pages in sight, the one that the user went to stays the current one.
    if (chosen && shown(chosen) >= Math.min(chosen.offsetHeight - 1, clientHeight / 2)) return;
    const current = sheets.findLastIndex(sheet => sheet.offsetTop <= scrollTop + clientHeight / 2);
    if (current !== state.current) set({ current: Math.max(current, 0) });
  };
  return (
    <section
      ref={scroller}
      className="pages"
      data-tool={tool}
      aria-label={texts.pages}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keys scroll it
      tabIndex={0}
      onScroll={event => follow(event.currentTarget)}
    >
      {scale > 0 &&
        order.map((index, place) => (
          <Sheet key={`${layout} ${index}`} {...{ index, place, scale, room }} />
        ))}
    </section>
  );
}
