import { useEffect, useRef } from "react";

const takesKeys =
  ":enabled, a, label, [contenteditable], [tabindex], [draggable=true], dialog, .menu";
/** To be selected and copied. */
const text = "p, .notice";

/**
 * A press on what takes no keys leaves the caret, and the keyboard, where they are. Only a field of one line, such as an
 * address to go to, ends with it: `focus` gives the keyboard to the document then, as after a click on a text.
 */
export function useIdlePresses(focus: () => void): void {
  const focusing = useRef(focus);
  focusing.current = focus;
  useEffect(() => {
    // A button that is greyed tells of the pointer alone.
    const press = (event: PointerEvent) => {
      const mayTakeIt = (event.target as Element).closest(`${takesKeys}, ${text}`);
      // The middle button scrolls.
      if (mayTakeIt || event.button === 1 || document.activeElement?.matches("input")) return;
      event.preventDefault();
    };
    const pressed = ({ target }: MouseEvent) => {
      const isLost = document.activeElement === document.body && getSelection()?.isCollapsed;
      if (isLost && !(target as Element).closest("dialog, .menu")) focusing.current();
    };
    document.addEventListener("pointerdown", press);
    document.addEventListener("click", pressed);
    return () => {
      document.removeEventListener("pointerdown", press);
      document.removeEventListener("click", pressed);
    };
  }, []);
}
