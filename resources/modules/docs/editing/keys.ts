/** What the keys do in the text. Those of commands stand with the commands. */
import {
  chainCommands,
  joinBackward,
  joinForward,
  selectNodeBackward,
  selectNodeForward,
} from "prosemirror-commands";
import { gapCursor } from "prosemirror-gapcursor";
import { keymap } from "prosemirror-keymap";
import { Mark, type Node } from "prosemirror-model";
import {
  type Command,
  type EditorState,
  Plugin,
  Selection,
  TextSelection,
  type Transaction,
} from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import { freeChangedControls, hintAt, isInHint } from "../model/controls.ts";
import { outsideField } from "../model/fields.ts";
import { changed } from "../model/properties.ts";
import { FILLER, inlineOf, marks, nodes, rPrOf } from "../model/schema.ts";
import type { Looks } from "../showing/looks.ts";
import { cellDepth, fromEdgeToEdge } from "./cells.ts";
import { inControls } from "./content-controls.ts";
import { crossesCells, deleteSelected } from "./deleting.ts";
import { drawingsAmongWords, isPassed, partedAt } from "./drawings-beside.ts";
import { edgeOfTable } from "./edge-of-table.ts";
import {
  formatParagraphs,
  listChanges,
  marksAt,
  marksBesideHint,
  marksForLetters,
  marksLeftBy,
} from "./format.ts";
import { insertInline, pageBreakNode } from "./insert.ts";
import { isOfObject, leaveObject } from "./selected-object.ts";
import { showingCells } from "./showing-cells.ts";
import { addRows } from "./table-parts.ts";
import { extendToCell, toLine } from "./up-and-down.ts";
import { takeRows } from "./whole-rows.ts";
import { controlsFor, writingInControls } from "./writing-in-controls.ts";

/** A command of a change that answers nothing where it does not apply. */
const when =
  (change: (tr: Transaction) => Transaction | false | undefined): Command =>
  (state, dispatch) => {
    const tr = change(state.tr);
    if (tr) dispatch?.(tr.scrollIntoView());
    return Boolean(tr);
  };

const PASSES = "passes markers";
/** The code of each key that an input method takes. */
export const FOR_INPUT_METHOD = 229;

/** The caret passes what has no place among the letters before a key takes effect, so that none seems to be lost on it. */
const passMarkers =
  (direction: -1 | 1, extend = false): Command =>
  ({ selection, tr }, dispatch) => {
    let { $head } = selection;
    const isBesidePassed = () => {
      const beside = direction < 0 ? $head.nodeBefore : $head.nodeAfter;
      return beside !== null && isPassed(beside);
    };
    if (!(selection instanceof TextSelection) || (!selection.empty && !extend)) return false;
    while (isBesidePassed()) $head = tr.doc.resolve($head.pos + direction);
    if ($head !== selection.$head)
      dispatch?.(
        tr
          .setSelection(new TextSelection(extend ? selection.$anchor : $head, $head))
          .setMeta(PASSES, true),
      );
    return false;
  };

/** A new paragraph like this one; after a heading a plain one. */
export function splitParagraph(tr: Transaction, looks: Looks): Transaction {
  // A paragraph of its own comes behind a block.
  if (isOfObject(tr.selection) && tr.selection.node.isBlock) return leaveObject(tr);
  const typed = marksAt(leaveObject(tr)).filter(mark => mark.type === marks.run);
  const { $from: $caret } = deleteSelected(tr).selection;
  const $from = tr.doc.resolve(partedAt($caret));
  if ($from.pos !== $caret.pos) tr.setSelection(new TextSelection($from));
  if (!$from.parent.isTextblock) return tr.replaceSelectionWith(nodes.paragraph.create());
  const { attrs, content } = $from.parent;
  const isAtEnd = $from.parentOffset === content.size;
  const endsHeading = isAtEnd && looks.paragraph(attrs.pPr).level !== undefined;
  const pPr = endsHeading
    ? ""
    : changed("w:pPr", attrs.pPr, {
        "w:pageBreakBefore": null,
        "w:rPr": isAtEnd ? rPrOf(typed) : undefined,
      });
  if (attrs.at === FILLER) tr.setNodeAttribute($from.before(), "at", null);
  tr.split($from.pos, 1, [
    { type: nodes.paragraph, attrs: { ...attrs, pPr, at: attrs.at === FILLER ? null : attrs.at } },
  ]);
  return tr.setStoredMarks(endsHeading ? null : typed);
}

export const breakPage = (tr: Transaction, looks: Looks): Transaction =>
  splitParagraph(insertInline(tr, pageBreakNode()), looks);

/** To what stands in the next cell or the one before, which is selected; from the last one to a new row. */
export function toCell(tr: Transaction, direction: -1 | 1, looks: Looks): Transaction | undefined {
  const { $from } = tr.selection;
  const depth = cellDepth($from);
  if (depth === undefined) return undefined;
  const [table, start] = [$from.node(depth - 2), $from.start(depth - 2)];
  const cells: number[] = [];
  table.descendants((node, offset) => {
    if (node.type === nodes.cell && !node.attrs.look.hidden) cells.push(start + offset);
    return node.type === nodes.row;
  });
  const target = cells[cells.indexOf($from.before(depth)) + direction];
  if (target !== undefined) {
    const $cell = tr.doc.resolve(target + 1);
    return tr.setSelection(TextSelection.between($cell, tr.doc.resolve($cell.end())));
  }
  if (direction < 0) return tr;
  const end = $from.end(depth - 2);
  addRows(tr, end, 1, looks.source);
  return tr.setSelection(Selection.near(tr.doc.resolve(end + 1)));
}

const listOf = ({ attrs }: Node, looks: Looks) => looks.paragraph(attrs.pPr ?? "").list;

/** At the start of a list item: out of the list. */
function leaveList(tr: Transaction, looks: Looks): Transaction | undefined {
  const { $from, empty } = tr.selection;
  if (!empty || $from.parentOffset > 0 || !listOf($from.parent, looks)) return undefined;
  return formatParagraphs(tr, listChanges("0", 0));
}

/** Items of lists to another level. Between words a tab is one of them, but out leads from anywhere in an item. */
export function changeLevel(tr: Transaction, by: -1 | 1, looks: Looks): Transaction | undefined {
  const { $from, $to, empty } = tr.selection;
  const isBetweenWords = $from.sameParent($to) && !(empty && $from.parentOffset === 0);
  if (!listOf($from.parent, looks) || (by > 0 && isBetweenWords)) return undefined;
  return formatParagraphs(tr, paragraph => {
    const list = listOf(paragraph, looks);
    return list ? listChanges(list.numId, Math.min(8, Math.max(0, list.ilvl + by))) : {};
  });
}

/** As text from the first paragraph to the last: deleting it then leaves the page as it is set up. */
export const selectAll: Command = ({ tr, doc }, dispatch) => {
  dispatch?.(tr.setSelection(TextSelection.between(doc.resolve(0), doc.resolve(doc.content.size))));
  return true;
};

export function keysFor(looks: Looks): Plugin[] {
  const type = (text: string) => when(tr => insertInline(tr, inlineOf(text, [])[0] as Node));
  const selected = when(tr => !tr.selection.empty && deleteSelected(tr));
  const out = when(tr => leaveList(tr, looks));
  const rows = when(tr => takeRows(tr, looks));
  const backward = chainCommands(rows, selected, out, joinBackward, selectNodeBackward);
  const forward = chainCommands(selected, joinForward, selectNodeForward);
  return [
    edgeOfTable(),
    keymap({
      Backspace: passMarkers(-1),
      "Shift-Backspace": passMarkers(-1),
      "Mod-Backspace": passMarkers(-1),
      Delete: passMarkers(1),
      "Mod-Delete": passMarkers(1),
      ArrowLeft: passMarkers(-1),
      ArrowRight: passMarkers(1),
      "Shift-ArrowLeft": passMarkers(-1, true),
      "Shift-ArrowRight": passMarkers(1, true),
    }),
    keymap({
      Enter: when(
        tr =>
          (tr.selection.$from.parent.content.size === 0 && leaveList(tr, looks)) ||
          splitParagraph(tr, looks),
      ),
      "Shift-Enter": type("\n"),
      "Mod-Enter": when(tr => breakPage(tr, looks)),
      Tab: chainCommands(
        when(tr => toCell(tr, 1, looks) ?? changeLevel(tr, 1, looks)),
        type("\t"),
      ),
      "Shift-Tab": when(tr => toCell(tr, -1, looks) ?? changeLevel(tr, -1, looks)),
      Backspace: backward,
      "Shift-Backspace": backward,
      "Mod-Backspace": backward,
      Delete: forward,
      "Mod-Delete": forward,
      "Mod-a": selectAll,
      ArrowUp: toLine(-1),
      ArrowDown: toLine(1),
      "Shift-ArrowUp": toLine(-1, true),
      "Shift-ArrowDown": toLine(1, true),
      "Shift-ArrowLeft": extendToCell(-1),
      "Shift-ArrowRight": extendToCell(1),
    }),
    gapCursor(),
    showingCells,
    outOfSigns,
    deletingAround,
    besideFields,
    overHints(looks),
    writingInControls(),
    typing(looks),
  ];
}

/** The browser would delete a word, or a line, with the drawings that float in it. */
const deletingAround = new Plugin({
  props: {
    handleDOMEvents: {
      beforeinput(view, event) {
        const isDeleting = event.inputType.startsWith("delete") && event.cancelable;
        const [range] = isDeleting ? event.getTargetRanges() : [];
        if (!range) return;
        const { tr } = view.state;
        const from = view.posAtDOM(range.startContainer, range.startOffset);
        const to = view.posAtDOM(range.endContainer, range.endOffset);
        tr.setSelection(TextSelection.between(tr.doc.resolve(from), tr.doc.resolve(to)));
        if (drawingsAmongWords(tr.selection).length === 0) return;
        event.preventDefault();
        view.dispatch(deleteSelected(tr).scrollIntoView());
      },
    },
  },
});

const TO_ANOTHER_LINE = /^(?:End|Home|ArrowUp|ArrowDown|PageUp|PageDown)$/;

/**
 * Behind a tab or a sign the browser's selection stands at the end of an element that is not to be edited, from where
 * these keys lead to the end of the document. The start of the text that follows is the same place without that fault.
 */
const outOfSigns = new Plugin({
  props: {
    handleKeyDown(view, { key }) {
      const { $anchor, $head } = view.state.selection;
      if (!TO_ANOTHER_LINE.test(key) || !$head.nodeBefore || $head.nodeBefore.isText) return false;
      const [from, to] = [view.domAtPos($anchor.pos, 1), view.domAtPos($head.pos, 1)];
      document.getSelection()?.setBaseAndExtent(from.node, from.offset, to.node, to.offset);
      return false;
    },
  },
});

/** A click or a drag ends at the text it meets, which at a field's edge is the inner side. */
const besideFields = new Plugin({
  appendTransaction(transactions, _, { selection, tr }) {
    const hasMoved = transactions.some(
      ({ docChanged, selectionSet }) => docChanged || selectionSet,
    );
    if (!hasMoved || transactions.some(one => one.getMeta(PASSES))) return null;
    if (!(selection instanceof TextSelection)) return null;
    const { $anchor, $head, anchor, head } = selection;
    const [from, to] = [outsideField($anchor), outsideField($head)];
    return from === anchor && to === head
      ? null
      : tr.setSelection(TextSelection.create(tr.doc, from, to));
  },
});

/**
 * The hint in a content control is one whole, which the first letter replaces. It looks and counts as text once somebody
 * has written there.
 */
function overHints({ source }: Looks): Plugin {
  function selectHint({ state, dispatch }: EditorView, pos: number): boolean {
    const { tr, doc } = state;
    const hint = hintAt(doc, pos);
    if (!hint) return false;
    const [$from, $to] = [doc.resolve(hint.from), doc.resolve(hint.to)];
    dispatch(tr.setSelection(TextSelection.between($from, $to)));
    return true;
  }
  return new Plugin({
    props: { handleClick: selectHint, handleDoubleClick: selectHint },
    appendTransaction(transactions, _, { selection: { $from }, tr }) {
      // To redraw the line would end what an input method is composing in it.
      const hasTyped =
        transactions.some(({ docChanged }) => docChanged) &&
        !transactions.some(one => one.getMeta("composition"));
      if (!hasTyped || !isInHint($from)) return null;
      freeChangedControls(tr, source);
      return tr.docChanged ? tr : null;
    },
  });
}

/** What is typed where no text is takes the look of the paragraph's mark, and beside a link or a sign not theirs. */
function typing(looks: Looks): Plugin {
  const marksToType = (state: EditorState) =>
    marksForLetters(marksAt(state), state.selection.$from.parent.attrs, looks);

  /**
   * Left to the browser, typing over several cells would take the table apart, and what is typed over something has its
   * marks, be it a sign or an equation.
   */
  function makeWay({ state, dispatch, editable }: EditorView): false {
    const { selection, tr } = state;
    if (!editable || selection.empty || isOfObject(selection)) return false;
    const typed = marksToType(state);
    const { marks } = selection.$from.nodeAfter ?? {};
    const isOfOneLook = !selection.$from.parent.isTextblock || !marks || Mark.sameSet(typed, marks);
    const hasDrawings = drawingsAmongWords(selection).length > 0;
    if (crossesCells(selection) || !isOfOneLook || hasDrawings)
      dispatch(deleteSelected(tr).setStoredMarks(inControls(typed, controlsFor(state))));
    return false;
  }

  return new Plugin({
    appendTransaction(transactions, before, state) {
      const { empty, $from } = state.selection;
      const hasMoved = transactions.some(tr => tr.docChanged || tr.selectionSet);
      if (!hasMoved || !empty || !$from.parent.isTextblock) return null;
      // Words that are deleted leave their look for the next ones.
      if (state.storedMarks) {
        const left = marksLeftBy(before.selection, state.storedMarks) ?? state.storedMarks;
        const typed = marksBesideHint(left, looks);
        return typed === state.storedMarks ? null : state.tr.setStoredMarks(typed);
      }
      const typed = marksToType(state);
      return Mark.sameSet(typed, $from.marks()) ? null : state.tr.setStoredMarks(typed);
    },
    props: {
      handleDOMEvents: { beforeinput: makeWay, compositionstart: makeWay },
      handleKeyPress: makeWay,
      // Before it tells that an input method writes, the browser counts the letters up to the selection: when some of
      // them go then, it loses the place of what is being composed.
      handleKeyDown({ state: { selection, tr }, dispatch }, { keyCode }) {
        if (keyCode === FOR_INPUT_METHOD && crossesCells(selection))
          dispatch(tr.setSelection(fromEdgeToEdge(selection)));
        return false;
      },
    },
  });
}
