import { Plugin, TextSelection } from "prosemirror-state";
import { EditorView } from "prosemirror-view";
import { nearestIn, nearestText, type Point } from "./nearest-text.ts";

/** Milliseconds between two steps of the text while the pointer is outside. */
const PACE = 40;

/** Between the sheets, where the text reaches to, and beside them. */
const isOnDesk = ({ clientX, clientY }: Point) =>
  !document.elementsFromPoint(clientX, clientY).some(element => element.matches(".sheet"));

/** A press or a drop beside the paper means none of the text. */
function ignoreOnDesk(_: EditorView, event: MouseEvent): boolean {
  if (isOnDesk(event)) event.preventDefault();
  return event.defaultPrevented;
}

/** The place in the text that a point means. Beside a picture it is no press on that. */
function placeAt(
  view: EditorView,
  left: number,
  top: number,
): ReturnType<EditorView["posAtCoords"]> {
  const { clientX, clientY } = nearestText(view.dom, { clientX: left, clientY: top });
  const place = EditorView.prototype.posAtCoords.call(view, { left: clientX, top: clientY });
  if (!place || (clientX === left && clientY === top)) return place;
  const $pos = view.state.doc.resolve(place.pos);
  return { ...place, inside: $pos.depth > 0 ? $pos.before() : -1 };
}

/** The browser has put the caret where it takes the place for, but a menu pastes where a press would have put it. */
function caretForMenu(view: EditorView, press: MouseEvent): boolean {
  const { tr, selection } = view.state;
  if (isOnDesk(press)) {
    if (view.hasFocus()) view.focus();
    return false;
  }
  const isInText = (press.target as Element).closest(".p") !== null;
  const place = isInText ? undefined : placeAt(view, press.clientX, press.clientY);
  if (place && (place.pos < selection.from || place.pos > selection.to))
    view.dispatch(tr.setSelection(TextSelection.near(tr.doc.resolve(place.pos))));
  return false;
}

/**
 * Under a pressed mouse the text stays where it is, or a hand that trembles would select what has come to lie there.
 * Only a drag that has left the desk scrolls it, the faster the further, and selects up to the desk's edge.
 */
export function selectingByMouse(): Plugin {
  let isPressed = false;
  return new Plugin({
    view(view) {
      view.posAtCoords = ({ left, top }) => placeAt(view, left, top);
      return {};
    },
    props: {
      handleScrollToSelection: () => isPressed,
      handleDOMEvents: {
        mousedown: ignoreOnDesk,
        drop: ignoreOnDesk,
        contextmenu: caretForMenu,
        pointerdown(view, press) {
          if (press.button !== 0 || press.pointerType !== "mouse" || isOnDesk(press)) return false;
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
  const pressed = press.target as Element;
  let pointer: MouseEvent = press;
  const seen = () => {
    const { left, top } = desk.getBoundingClientRect();
    return { left, top, right: left + desk.clientWidth, bottom: top + desk.clientHeight };
  };
  /** Selects up to the place in the text that is seen and nearest to the pointer. */
  const select = () => {
    const place = nearestIn(seen(), pointer);
    const { buttons } = pointer;
    view.dom.dispatchEvent(new MouseEvent("mousemove", { ...place, buttons, bubbles: true }));
  };
  const scrolling = setInterval(() => {
    const { clientX, clientY } = nearestIn(seen(), pointer);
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
    const under = document.elementFromPoint(event.clientX, event.clientY);
    // To what was selected before, the browser sees a new selection only within the element that has the pointer.
    if (!pressed.contains(under)) view.dom.setPointerCapture(press.pointerId);
    if (view.dom.contains(under)) return;
    // The view takes a place outside for one at the beginning of the text.
    event.stopPropagation();
    select();
  };
  // Or the page would hear nothing of a pointer that has left it.
  pressed.setPointerCapture(press.pointerId);
  addEventListener("mousemove", move, { capture: true, signal: stop.signal });
  // A wheel that turns before anything is selected may be a slip of the finger.
  desk.addEventListener("scroll", () => view.state.selection.empty || select(), stop);
  addEventListener("mouseup", end, stop);
  addEventListener("dragstart", end, stop);
}
