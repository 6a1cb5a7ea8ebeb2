/** What keys and commands do in the text that is being typed. */
import type { ResolvedPos } from "prosemirror-model";
import type { Command, EditorState, Transaction } from "prosemirror-state";
import { fontForWords } from "../../../../main/common/fonts/vietnamese-fonts.ts";
import { EMU_PER_POINT } from "../../../../main/common/units.ts";
import { clamp } from "../../../../main/common/values.ts";
import { wordAround } from "../../common/word-around.ts";
import { attrsOf, type Format, type Look, type RunAttrs, runOf, schema } from "./schema.ts";

/** The run in which typing goes on, or with which the selection begins. */
export function runAt({ selection, storedMarks, doc }: EditorState): RunAttrs {
  const $at = doc.resolve(Math.max(selection.from, 1));
  const marks = selection.empty ? (storedMarks ?? $at.marks()) : $at.nodeAfter?.marks;
  return (marks?.[0]?.attrs as RunAttrs | undefined) ?? attrsOf($at.parent).run;
}

/** The run of new words there. A font from before Unicode would show them as others: it gives way to one like it. */
export function runToType(state: EditorState): RunAttrs {
  const run = runAt(state);
  const like = fontForWords(run.look.fontFamily ?? "");
  return like ? { ...run, look: { ...run.look, fontFamily: like.font } } : run;
}

export function formatAt({ selection, doc }: EditorState): Format {
  return attrsOf(doc.resolve(Math.max(selection.from, 1)).parent).format;
}

/** The word that a place lies in, or touches. */
export function wordAt({ parent, parentOffset: at, pos }: ResolvedPos) {
  const text = parent.textBetween(0, parent.content.size, undefined, "\n");
  const word = wordAround(text, at);
  return word && { from: pos - at + word.from, to: pos - at + word.to };
}

/** Changes the selected letters, else the word around the caret, else what will be typed. */
export function withLook(state: EditorState, changes: Look): Transaction {
  const { tr, selection, doc } = state;
  const word = selection.empty ? wordAt(selection.$from) : undefined;
  const isInWord = word && word.from < selection.from && selection.from < word.to;
  const { from, to } = isInWord ? word : selection;
  const changed = ({ origin, look }: RunAttrs) => ({ origin, look: { ...look, ...changes } });
  doc.nodesBetween(from, to, (node, at, paragraph) => {
    const end = at + node.nodeSize;
    if (node.isInline && paragraph) {
      const run = changed(runOf(node, paragraph));
      tr.addMark(Math.max(at, from), Math.min(end, to), schema.mark("run", run));
    } else if (from <= at + 1 && to >= end - 1) {
      tr.setNodeAttribute(at, "run", changed(attrsOf(node).run));
    }
  });
  return from === to ? tr.setStoredMarks([schema.mark("run", changed(runAt(state)))]) : tr;
}

/** Changes the paragraphs that the selection touches. */
export function withFormat(state: EditorState, changes: (format: Format) => Format): Transaction {
  const { tr, selection, doc } = state;
  doc.nodesBetween(selection.from, selection.to, (node, at) => {
    const { format } = attrsOf(node);
    tr.setNodeAttribute(at, "format", { ...format, ...changes(format) });
    return false;
  });
  return tr;
}

/** How far a list's numbers hang. A new bullet has only the room that a dot needs. */
export const numberHang = (fontSize = 18) => Math.round(1.5 * fontSize) * EMU_PER_POINT;

export const DEEPEST_LEVEL = 8;

/** A list's margin steps with its level. */
export function hangingAt(level: number, indent: number): Format {
  return { level, indent, marL: -indent * (level + 1) };
}

/** What becomes of a paragraph that goes some levels in, or out. */
export function indentedBy(by: number) {
  return ({ level: from = 0, indent = 0, marL }: Format): Format => {
    const level = clamp(from + by, 0, DEEPEST_LEVEL);
    const steps = indent < 0 && marL === hangingAt(from, indent).marL;
    return steps ? hangingAt(level, indent) : { level };
  };
}

/** Types lines in the selection's place, each after the first as a paragraph like the one it is in. */
export function withLines(state: EditorState, lines: readonly string[]): Transaction {
  const run = runToType(state);
  const marks = [schema.mark("run", run)];
  const tr = state.tr.deleteSelection();
  for (const [i, line] of lines.entries()) {
    const { $from } = tr.selection;
    const next = { type: $from.parent.type, attrs: { ...$from.parent.attrs, run } };
    if (i) tr.split($from.pos, 1, [next]);
    if (line) tr.replaceSelectionWith(schema.text(line, marks), false);
  }
  return tr.setStoredMarks(marks);
}

/**
 * Types a tab; nothing where the key is for the level, which is before the words of a paragraph and where some are
 * selected. A title has no levels: there the tab comes behind what is selected.
 */
export function withTab({ tr, selection }: EditorState, inTitle: boolean): Transaction | undefined {
  const isForLevel = !selection.empty || selection.$from.parentOffset === 0;
  return isForLevel && !inTitle ? undefined : tr.insertText("\t", selection.to);
}

export const newParagraph: Command = (state, dispatch) => {
  dispatch?.(withLines(state, ["", ""]));
  return true;
};

export const newLine: Command = (state, dispatch) => {
  dispatch?.(state.tr.replaceSelectionWith(schema.node("break")));
  return true;
};
