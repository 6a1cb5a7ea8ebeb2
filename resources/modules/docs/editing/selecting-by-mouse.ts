import { Plugin } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";

/** Milliseconds between two steps of the text while the pointer is outside. */
const PACE = 40;

/**
 * Under a pressed mouse the text stays where it is, or a hand that trembles would select what has come to lie there.
 * Only a drag that has left the desk scrolls it, the faster the further, and selects up to the desk's edge.
 */
export function selectingByMouse(): Plugin {
  let isPressed = false;
  return new Plugin({
    props: {
      handleScrollToSelection: () => isPressed,
      handleDOMEvents: {
        pointerdown(view, press) {
          if (press.button !== 0 || press.pointerType !== "mouse") return false;
          isPressed = true;
          followDrag(view, press, () => {
            isPressed = false;
          });
          return false;
        },
      },
    },
  });
}

function followDrag(view: EditorView, press: PointerEvent, ended: () => void): void {
  const desk = view.dom.closest(".desk") as Element;
  let pointer: MouseEvent = press;
  const seen = () => {
    const { left, top } = desk.getBoundingClientRect();
    return { left, top, right: left + desk.clientWidth, bottom: top + desk.clientHeight };
  };
  /** Selects up to the place in the text that is seen and nearest to the pointer. */
  const select = () => {
    const place = nearest(seen(), nearest(view.dom.getBoundingClientRect(), pointer));
    const { buttons } = pointer;
    view.dom.dispatchEvent(new MouseEvent("mousemove", { ...place, buttons, bubbles: true }));
  };
  const scrolling = setInterval(() => {
    const { clientX, clientY } = nearest(seen(), pointer);
    desk.scrollBy(pointer.clientX - clientX, pointer.clientY - clientY);
  }, PACE);
  const stop = new AbortController();
  const end = () => {
    stop.abort();
    clearInterval(scrolling);
    ended();
  };
  const move = (event: MouseEvent) => {
    if (!event.isTrusted) return;
    if (event.buttons === 0) return end();
    pointer = event;
    if (view.dom.contains(document.elementFromPoint(event.clientX, event.clientY))) return;
    // The view takes a place outside for one at the beginning of the text.
    event.stopPropagation();
    select();
  };
  // Or the page would hear nothing of a pointer that has left it.
  (press.target as Element).setPointerCapture(press.pointerId);
  addEventListener("mousemove", move, { capture: true, signal: stop.signal });
  // A wheel that turns before anything is selected may be a slip of the finger.
  desk.addEventListener("scroll", () => view.state.selection.empty || select(), stop);
  addEventListener("mouseup", end, stop);
  addEventListener("dragstart", end, stop);
}

type Point = Pick<MouseEvent, "clientX" | "clientY">;
type Box = Pick<DOMRect, "left" | "top" | "right" | "bottom">;

const nearest = ({ left, top, right, bottom }: Box, { clientX, clientY }: Point): Point => ({
  clientX: Math.min(Math.max(clientX, left), right - 1),
  clientY: Math.min(Math.max(clientY, top), bottom - 1),
});
