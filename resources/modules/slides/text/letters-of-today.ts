import { Plugin } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import { runAt, runToType } from "./formatting.ts";
import { schema } from "./schema.ts";

/** What is typed in or over a text from before Unicode has letters of today, and a font that shows them. */
export const lettersOfToday = new Plugin({
  appendTransaction(_transactions, _, state) {
    const run = runToType(state);
    const isNew = state.selection.empty && run !== runAt(state);
    return isNew ? state.tr.setStoredMarks([schema.mark("run", run)]) : null;
  },
  props: {
    handleDOMEvents: { beforeinput: makeWay, compositionstart: makeWay },
    handleKeyPress: makeWay,
  },
});

/** What the browser types over something takes its font. */
function makeWay({ state, dispatch }: EditorView): false {
  const run = runToType(state);
  if (!state.selection.empty && run !== runAt(state))
    dispatch(state.tr.deleteSelection().setStoredMarks([schema.mark("run", run)]));
  return false;
}
