import { type RefObject, useLayoutEffect, useRef } from "react";
import { tavri } from "../bridge.ts";

/**
 * The place that the active document's own view covers. While `shown`, the main process is told where the
 * element is; otherwise that there is none.
 */
export function useHostBox(shown: boolean): RefObject<HTMLDivElement | null> {
  const ref = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const docTabs = tavri()?.docTabs;
    const box = ref.current;
    if (!docTabs) return;
    const hide = () => docTabs.setHost(null, innerWidth);
    if (!shown || !box) {
      hide();
      return;
    }
    const send = () => {
      const { left, top, width, height } = box.getBoundingClientRect();
      const [x = 0, y = 0, w = 0, h = 0] = [left, top, width, height].map(Math.round);
      docTabs.setHost({ x, y, width: w, height: h }, innerWidth);
    };
    send();
    const observer = new ResizeObserver(send);
    observer.observe(box);
    window.addEventListener("resize", send);
    // A window smaller than the page scrolls.
    document.addEventListener("scroll", send);
    return () => {
      observer.disconnect();
      window.removeEventListener("resize", send);
      document.removeEventListener("scroll", send);
      hide();
    };
  }, [shown]);
  return ref;
}
