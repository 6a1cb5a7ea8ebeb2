import { type RefObject, useEffect, useLayoutEffect, useRef } from "react";

type Box = Pick<DOMRect, "left" | "top" | "right" | "bottom">;

/** The best first. The last ones are for a form that has the right side to itself. */
const places = ["top right", "bottom right", "bottom left", "top left"];

/**
 * Keeps `list`, while it is there and shows `content`, away from where the user is in the document. Its `data-place` says
 * where it lies. It stays there until she comes below it: else it would jump with each line that she writes.
 */
export function useClearPlace(list: RefObject<HTMLElement | null>, content: unknown): void {
  const pressed = useRef<Box>(undefined);
  useEffect(() => {
    const press = ({ target, clientX: left, clientY: top }: PointerEvent) => {
      if (!(target as Element).closest(".menu, dialog, .notices"))
        pressed.current = { left, top, right: left, bottom: top };
    };
    addEventListener("pointerdown", press, true);
    return () => removeEventListener("pointerdown", press, true);
  }, []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: more of it needs more room
  useLayoutEffect(() => {
    const element = list.current;
    if (!element) return;
    const place = () => keepClear(element, pressed.current);
    place();
    let frame = 0;
    const placeSoon = () => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(place);
    };
    const steps = ["keydown", "pointerdown", "selectionchange"] as const;
    for (const step of steps) document.addEventListener(step, placeSoon);
    return () => {
      cancelAnimationFrame(frame);
      for (const step of steps) document.removeEventListener(step, placeSoon);
    };
  }, [list, content]);
}

function keepClear(list: HTMLElement, pressed: Box | undefined): void {
  const inUse = [pressed, caret(), ...[...document.querySelectorAll(fixtures)].map(boxOf)];
  const isClear = (place = places[0]) => {
    list.dataset.place = place;
    const { left, top, right, bottom } = list.getBoundingClientRect();
    return !inUse.some(
      box => box && box.left < right && box.right > left && box.top < bottom && box.bottom > top,
    );
  };
  if (!isClear(list.dataset.place) && !places.some(isClear)) isClear();
}

/** A form that has stayed open beside the document, the field over the selected cell, what a search tells and finds. */
const fixtures = "dialog[open]:not(:modal), textarea[data-commands], .find-bar > output, .found";

const boxOf = (element: Element): Box => element.getBoundingClientRect();

function caret(): Box | undefined {
  const field = document.activeElement;
  if (field instanceof HTMLTextAreaElement && field.matches("[data-whole]"))
    return halfInUse(field);
  if (field?.matches("input, textarea")) return boxOf(field);
  const { focusNode, focusOffset } = getSelection() ?? {};
  if (!focusNode || !field?.contains(focusNode) || !field.matches("[contenteditable]")) return;
  const range = new Range();
  range.setStart(focusNode, focusOffset ?? 0);
  // An empty paragraph has no letters to go by.
  return range.getClientRects()[0] ?? (focusNode instanceof Element ? boxOf(focusNode) : undefined);
}

/** The half in sight in which its caret is: of a text field the browser tells only which letter is at a point. */
function halfInUse(field: HTMLTextAreaElement): Box {
  const { left, top, right, bottom } = boxOf(field);
  const middle = (top + bottom) / 2;
  const x = left + Number.parseFloat(getComputedStyle(field).paddingLeft);
  // Browsers before 128 cannot tell.
  const { offset = Infinity } = document.caretPositionFromPoint?.(x, middle) ?? {};
  const isAbove = field.selectionEnd <= offset;
  return { left, right, ...(isAbove ? { top, bottom: middle } : { top: middle, bottom }) };
}
