import { type KeyboardEvent, useEffect, useRef } from "react";
import { set, state } from "../editor.ts";
import { cssFont, hexOf, type Text } from "../edits/items.ts";
import { finishTyping } from "../edits/text.ts";
import { pointOn } from "../reader/lines.ts";
import type { View } from "../reader/page.ts";
import { texts } from "../texts.ts";

/** The field in which a text is typed, in its place on the page. Enter ends, Shift+Enter begins a line, Escape gives up. */
export function Typing({ item, view }: { item: Text; view: View }) {
  const field = useRef<HTMLTextAreaElement>(null);
  useEffect(() => {
    const { current } = field;
    current?.focus({ preventScroll: true });
    current?.setSelectionRange(state.caret, state.caret);
  }, []);
  const [left, top] = view.toPixels(pointOn(item, 0, 0.94 * item.size));

  const press = async (event: KeyboardEvent<HTMLElement>) => {
    const isEnd = event.key === "Escape" || (event.key === "Enter" && !event.shiftKey);
    if (!isEnd || event.nativeEvent.isComposing) return;
    event.preventDefault();
    const pages = event.currentTarget.closest<HTMLElement>(".pages");
    if (event.key === "Escape") set({ typing: undefined });
    if (await finishTyping()) pages?.focus({ preventScroll: true });
  };
  return (
    <textarea
      ref={field}
      className="typing"
      aria-label={texts.typing}
      value={item.text}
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
      onBlur={() => document.hasFocus() && finishTyping()}
    />
  );
}
