/** The pieces of a page's text float apart: dragged over the space between them, the browser selects what it likes. */
type Place = Pick<MouseEvent, "clientX" | "clientY">;

/** Less, in pixels, is a click: a word that is clicked twice stays selected. */
const leastMove = 4;

/** Until the pointer is let go, selects between the texts that are nearest to where it was pressed and where it is. */
export function followSelection(start: Place): void {
  const anchor = caretNear(start);
  const dragging = new AbortController();
  const selectTo = (end: Place) => {
    const distance = Math.hypot(end.clientX - start.clientX, end.clientY - start.clientY);
    if (!anchor || distance < leastMove || dragging.signal.aborted) return;
    const focus = caretNear(end);
    if (focus) getSelection()?.setBaseAndExtent(...anchor, ...focus);
  };
  const finish = (end: Place) => {
    selectTo(end);
    dragging.abort();
  };
  const first = { capture: true, signal: dragging.signal };
  // The browser sets the selection after the event, and before the next frame.
  addEventListener("pointermove", end => requestAnimationFrame(() => selectTo(end)), first);
  addEventListener("pointerup", finish, first);
  addEventListener("pointercancel", () => dragging.abort(), first);
}

/** A piece on the pointer's own line is nearer than one above or below it. */
const lineWeight = 100;

function caretNear({ clientX: x, clientY: y }: Place): [text: Node, offset: number] | undefined {
  const piece = nearest(document.querySelectorAll(".text-layer span"), span => {
    const { left, top, right, bottom, width, height } = span.getBoundingClientRect();
    const lineGap = Math.min(width, height) / 4;
    const [across, down] = [Math.max(left - x, x - right, 0), Math.max(top - y, y - bottom, 0)];
    return across + down + lineWeight * Math.max(down - lineGap, 0);
  });
  const text = piece?.firstChild;
  if (!(text instanceof Text)) return undefined;
  const caret = new Range();
  const offset = nearest(new Array(text.length + 1).keys(), at => {
    caret.setEnd(text, at);
    caret.collapse();
    const { left, top, width, height } = caret.getBoundingClientRect();
    return Math.hypot(left + width / 2 - x, top + height / 2 - y);
  });
  return [text, offset ?? 0];
}

function nearest<T>(all: Iterable<T>, distanceOf: (one: T) => number): T | undefined {
  let best: { one?: T; distance: number } = { distance: Number.POSITIVE_INFINITY };
  for (const one of all) {
    const distance = distanceOf(one);
    if (distance < best.distance) best = { one, distance };
  }
  return best.one;
}
