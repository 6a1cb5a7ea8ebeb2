/**
 * What is typed at the end of a content control, or over all of its text, stands in it. Its letters get that mark as they
 * are written: marks that were stored for them would end what an input method is composing.
 */
import { type EditorState, Plugin, PluginKey, TextSelection } from "prosemirror-state";
import { marks, type Wrapper } from "../model/schema.ts";
import type { Range } from "./cells.ts";
import { controlsAround, inControls } from "./content-controls.ts";

/** Where the last change has left the caret, and in which controls that stands which it has deleted or written there. */
interface Left {
  readonly pos: number;
  readonly path: readonly Wrapper[];
}

const left = new PluginKey<Left | undefined>();

/**
 * The content controls in which words will stand that are written over a range, or at a caret. What takes the place of
 * letters that have just been deleted stands where those stood: so a field that was emptied is still one.
 */
export function controlsFor(
  state: EditorState,
  { from, to }: Range = state.selection,
): readonly Wrapper[] {
  const known = left.getState(state);
  return from === to && known?.pos === from ? known.path : controlsAround(state.doc, from, to);
}

export const writingInControls = (): Plugin =>
  new Plugin<Left | undefined>({
    key: left,
    state: {
      init: () => undefined,
      apply(tr, known, { doc, selection }) {
        if (!tr.docChanged) return known;
        const pos = tr.selection.from;
        const written: readonly Wrapper[] | undefined = tr.getMeta(left);
        if (written) return { pos, path: written };
        // Somebody else's change.
        if (tr.getMeta("addToHistory") === false)
          return known && { ...known, pos: tr.mapping.map(known.pos) };
        const before = tr.mapping.invert();
        const [from, to] = [before.map(pos, -1), before.map(pos, 1)];
        const isDeletion = to > from && doc.content.size - tr.doc.content.size === to - from;
        const path = isDeletion ? controlsAround(doc, from, to) : [];
        // The Delete key takes what stands behind a control, and leaves the caret at its end.
        const isAhead = selection.empty && selection.from === from;
        return isDeletion && (path.length > 0 || !isAhead) ? { pos, path } : undefined;
      },
    },
    props: {
      handleDOMEvents: {
        // Before an input method begins, marks may be stored: it goes on in the element in which it has begun.
        compositionstart({ state, dispatch }) {
          const { $from, empty } = state.selection;
          const [set, path] = [state.storedMarks ?? $from.marks(), controlsFor(state)];
          if (empty && path.length > 0 && !marks.within.isInSet(set))
            dispatch(state.tr.setStoredMarks(inControls(set, path)));
        },
      },
      handleTextInput({ state, dispatch }, from, to, text, write) {
        const path = controlsFor(state, { from, to });
        if (path.length === 0) return false;
        const typed = write();
        const letters = typed.doc
          .slice(from, from + text.length)
          .content.content.map(node =>
            marks.within.isInSet(node.marks) ? node : node.mark(inControls(node.marks, path)),
          );
        // In one step: undo would take back the mark of one letter with another.
        const tr = state.tr.replaceWith(from, to, letters);
        const { anchor, head } = typed.selection;
        tr.setSelection(TextSelection.create(tr.doc, anchor, head)).setMeta(left, path);
        const composition = typed.getMeta("composition");
        if (composition) tr.setMeta("composition", composition);
        dispatch(tr.scrollIntoView());
        return true;
      },
    },
  });
