import { type KeyboardEvent, useLayoutEffect, useRef } from "react";
import { set, state, useEditor } from "../editor.ts";
import { cssFont, hexOf, type Text } from "../edits/items.ts";
import { finishTyping } from "../edits/typing.ts";
import { pointOn } from "../reader/lines.ts";
import type { View } from "../reader/page.ts";
import { texts } from "../texts.ts";
import { endsTyping, focusPages, typeOn, writeBlanks } from "./early-keys.ts";

/** The field in which a text is typed, in its place on the page. The pages have the keyboard after it. */
export function Typing({ item, view }: { item: Text; view: View }) {
  const field = useRef<HTMLTextAreaElement>(null);
  useLayoutEffect(() => {
    const { current } = field;
    const { caret } = state;
    if (caret) {
      current?.focus({ preventScroll: true });
      current?.setSelectionRange(...caret);
    }
    return () => {
      if (current && document.activeElement === current) focusPages(current);
    };
  }, []);
  const [left, top] = view.toPixels(pointOn(item, 0, 0.94 * item.size));

  const press = async (event: KeyboardEvent<HTMLElement>) => {
    if (writeBlanks(event.nativeEvent) || !endsTyping(event.nativeEvent, item)) return;
    event.preventDefault();
    if (event.key === "Escape" && item === state.refused) return set({ typing: undefined });
    // The next key, as that to undo, is for the page.
    focusPages(event.currentTarget);
    if (!(await finishTyping()) && document.activeElement?.matches(".pages")) typeOn();
  };
  return (
    <textarea
      ref={field}
      className="typing"
      aria-label={texts.typing}
      value={item.text}
      readOnly={useEditor(state => state.isEnding)}
      wrap="off"
      spellCheck={false}
      style={{
        left,
        top,
        font: cssFont(item, view.scale),
        color: hexOf(item.color, 255),
        rotate: `${view.rotation - item.angle}deg`,
      }}
      onChange={event => set({ typing: { ...item, text: event.target.value } })}
      onKeyDown={press}
      onBlur={({ relatedTarget }) => {
        // Whoever looks into a menu types on after it.
        if (relatedTarget?.closest("[role=menu]")) return;
        // So does who turns to another page, of which this one hears only after its field.
        setTimeout(() => document.hasFocus() && void finishTyping());
      }}
    />
  );
}
