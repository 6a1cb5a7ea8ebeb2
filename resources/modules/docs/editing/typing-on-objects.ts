/**
 * What keys do to an object that a click has selected. Nothing that is typed takes its place: that goes behind what
 * stands in a line, and a drawing beside the text has no place for words.
 */
import { NodeSelection, Plugin } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import { notices, type PageNotice } from "../../common/index.ts";
import { texts } from "../texts.ts";
import { isDrawingBeside } from "./drawings-beside.ts";
import { FOR_INPUT_METHOD } from "./keys.ts";
import { isOfObject, leaveObject } from "./selected-object.ts";

let told: PageNotice | undefined;

/** Whether a drawing is selected that takes no words, which the user is told then. */
export function refusesWords({ state: { selection } }: EditorView): boolean {
  const isRefused = isOfObject(selection) && isDrawingBeside(selection.node);
  if (isRefused) told = notices.note(texts.drawingSelected);
  return isRefused;
}

const hasText = (view: EditorView, pos: number) => /\S/.test(view.nodeDOM(pos)?.textContent ?? "");

function leave({ state, dispatch }: EditorView): void {
  if (isOfObject(state.selection)) dispatch(leaveObject(state.tr));
}

function select({ state, dispatch }: EditorView, pos: number): true {
  dispatch(state.tr.setSelection(NodeSelection.create(state.doc, pos)));
  return true;
}

/** The drawing at a point that lies behind the text, where no letter covers it: one press there means the text. */
function drawingBehind(view: EditorView, x: number, y: number): number | undefined {
  const [top, ...under] = document.elementsFromPoint(x, y);
  if (top?.closest(".run")) return undefined;
  const drawing = under.find(element => element.closest(".behind"))?.closest(".anchor");
  return drawing && view.dom.contains(drawing) ? view.posAtDOM(drawing, 0, -1) : undefined;
}

/** Keys that lead elsewhere: no Backspace behind them corrects a letter before them. */
const ENDS_WORD = /^(?:Arrow|Home|End|Page|Enter|Tab|Escape|Delete)/;

export function typingOnObjects(): Plugin {
  /**
   * Letters in a row. Vietnamese keyboards correct them by Backspace, also those that were refused, and on a busy
   * computer a click arrives later than what was typed after it.
   */
  let letters = 0;
  let lastLetter = 0;

  function count({ timeStamp }: Event): void {
    letters++;
    lastLetter = timeStamp;
  }

  return new Plugin({
    view: () => ({
      update({ state }, before) {
        if (state.doc !== before.doc) notices.clear(told);
      },
    }),
    props: {
      handleKeyPress(view, event) {
        const isRefused = refusesWords(view);
        if (isRefused) count(event);
        else leave(view);
        return isRefused;
      },
      handleDOMEvents: {
        mousedown(_, { timeStamp }) {
          if (timeStamp > lastLetter) letters = 0;
        },
        // Letters that a typing program writes may come without a key press.
        beforeinput(view, event) {
          if (event.inputType !== "insertText") return;
          count(event);
          if (refusesWords(view)) event.preventDefault();
          else leave(view);
        },
        // What is composed cannot be refused.
        compositionstart: leave,
      },
      handleKeyDown(view, { key, keyCode, ctrlKey, metaKey, shiftKey }) {
        // Once an input method composes, it would lose its first letter if the caret moved.
        if (keyCode === FOR_INPUT_METHOD) leave(view);
        const isCorrection = key === "Backspace" && letters > 0;
        if (isCorrection) letters--;
        else if (ctrlKey || metaKey || ENDS_WORD.test(key)) letters = 0;
        const { selection } = view.state;
        if (!isOfObject(selection)) return false;
        if (key === "Backspace")
          return isCorrection || (hasText(view, selection.from) && refusesWords(view));
        const isWritten = (key === "Enter" || (key === "Tab" && !shiftKey)) && !ctrlKey && !metaKey;
        return isWritten && refusesWords(view);
      },
      handleDoubleClickOn: (view, _, node, pos, __, isDirect) =>
        isDirect && node.isAtom && select(view, pos),
      handleDoubleClick(view, _, { clientX, clientY }) {
        const pos = drawingBehind(view, clientX, clientY);
        return pos !== undefined && select(view, pos);
      },
    },
  });
}
