import { Selection } from "prosemirror-state";
import { type KeyboardEvent, useEffect, useMemo, useReducer, useRef, useState } from "react";
import { textPattern } from "../../../../main/common/text-pattern.ts";
import { Button, Checkbox, IconButton, SearchField } from "../../../../ui/index.ts";
import { commonTexts, filled, notices } from "../../common/index.ts";
import type { Range } from "../editing/cells.ts";
import type { Editor } from "../editing/editor.ts";
import { replaceRanges, wordsToFind } from "../editing/find.ts";
import { findRaised } from "../editing/find-raised.ts";
import { forgetPlace, keepPlace, type Place } from "../editing/landing.ts";
import { texts } from "../texts.ts";

/** Whether a text is on the paper where it is only shown. */
function standsBeside({ layout, view }: Editor, wanted: string, mindCase: boolean): boolean {
  if (!wanted) return false;
  const pattern = textPattern(wanted, mindCase);
  const shown = [layout.sheets, ...view.dom.querySelectorAll(".box-text")];
  return shown.some(place => place.textContent?.search(pattern) !== -1);
}

interface Showing {
  /**
   * Shows a range that is found. Without one the caret goes back to where the user has left the text, behind what was
   * selected there.
   */
  readonly show: (found?: Range) => void;
  /** Where a search begins that has other letters now: half a Vietnamese word often finds nothing. */
  readonly start: () => number;
}

function useShowing(editor: Editor): Showing {
  const { view } = editor;
  const left = useRef<Place>(undefined);
  const shown = useRef<Selection>(undefined);
  const last = useRef<Range>(undefined);
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const forget = () => left.current && forgetPlace(view, left.current);
    const leave = () => {
      const { selection } = view.state;
      // Commands give the keyboard to the text as well.
      if (shown.current?.eq(selection)) return;
      forget();
      last.current = undefined;
      left.current = keepPlace(view, { from: selection.to, to: selection.to });
    };
    leave();
    view.dom.addEventListener("blur", leave);
    return () => {
      view.dom.removeEventListener("blur", leave);
      forget();
    };
  }, [view]);
  const show = (found?: Range) => {
    // A key that is held down comes again before the page is drawn anew, and would replace the last letters once more.
    redraw();
    if (found) {
      editor.show(found, true);
      shown.current = view.state.selection;
      last.current = found;
      return;
    }
    editor.unmark();
    const { tr, doc } = view.state;
    // Another text may have taken the place of this one.
    const caret = Selection.near(doc.resolve(Math.min(left.current?.to ?? 0, doc.content.size)));
    // What she has chosen for her next letters goes with any selection.
    if (!caret.eq(view.state.selection)) view.dispatch(tr.setSelection(caret));
  };
  return { show, start: () => (last.current ?? view.state.selection).from };
}

/** Finding and replacing, above the document. Each new `call` brings the keyboard here. */
export function FindBar({
  editor,
  call,
  onClose,
}: {
  editor: Editor;
  call: number;
  onClose(): void;
}) {
  const field = useRef<HTMLInputElement>(null);
  const [wanted, setWanted] = useState("");
  const [replacement, setReplacement] = useState("");
  const [mindCase, setMindCase] = useState(false);
  const { doc, selection } = editor.view.state;
  const found = useMemo(
    () => findRaised(doc, wanted, mindCase, editor.looks),
    [doc, wanted, mindCase, editor],
  );
  const current = found.findIndex(({ from, to }) => from === selection.from && to === selection.to);
  const { show, start } = useShowing(editor);

  useEffect(() => {
    const selected = call > 0 && wordsToFind(editor.doc, editor.view.state.selection, editor.looks);
    if (selected && field.current) {
      setWanted(selected);
      // At once: selected only after the next drawing, it would take the first letter typed along.
      field.current.value = selected;
    }
    field.current?.focus();
    field.current?.select();
  }, [editor, call]);
  useEffect(() => () => editor.unmark(), [editor]);

  const showFrom = (pos: number, among: readonly Range[]) =>
    show(among.find(({ from }) => from >= pos) ?? among[0]);
  const search = (wanted: string, mindCase: boolean) =>
    showFrom(start(), findRaised(doc, wanted, mindCase, editor.looks));
  const next = () => showFrom(selection.to, found);
  const previous = () => show(found.findLast(({ to }) => to <= selection.from) ?? found.at(-1));
  const replace = () => {
    const range = found[current];
    if (!range) return next();
    editor.change(tr => replaceRanges(tr, [range], replacement, editor.looks));
    showFrom(
      range.from + replacement.length,
      findRaised(editor.doc, wanted, mindCase, editor.looks),
    );
  };
  const replaceAll = () => {
    // First, so that undo brings the caret back there too.
    show();
    editor.change(tr => replaceRanges(tr, found, replacement, editor.looks), false);
    notices.done(filled(texts.replaced, found.length));
    // The button that was pressed has nothing more to do, and would take the keyboard with it.
    field.current?.focus();
  };
  const onKey = (enter: () => void) => (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    if (event.key === "Enter") (event.shiftKey ? previous : enter)();
    if (event.key === "Escape") onClose();
  };
  const canReplace = found.length > 0 && editor.view.editable;

  return (
    <search className="find-bar">
      <span>
        <SearchField
          ref={field}
          label={texts.findWhat}
          value={wanted}
          onKeyDown={onKey(next)}
          onChange={({ target }) => {
            setWanted(target.value);
            search(target.value, mindCase);
          }}
        />
        <output>
          {wanted && (found.length > 0 ? `${current + 1 || "–"}/${found.length}` : texts.notFound)}
        </output>
        <IconButton
          small
          icon="arrowUp"
          label={texts.previous}
          disabled={found.length === 0}
          onClick={previous}
        />
        <IconButton
          small
          icon="arrowDown"
          label={texts.next}
          disabled={found.length === 0}
          onClick={next}
        />
        <Checkbox
          checked={mindCase}
          onChange={({ target }) => {
            setMindCase(target.checked);
            search(wanted, target.checked);
          }}
        >
          {texts.mindCase}
        </Checkbox>
        <IconButton small icon="close" label={commonTexts.close} onClick={onClose} />
      </span>
      <span>
        <input
          className="input"
          aria-label={texts.replaceWith}
          placeholder={texts.replaceWith}
          value={replacement}
          onKeyDown={onKey(() => canReplace && replace())}
          onChange={({ target }) => setReplacement(target.value)}
        />
        <Button small disabled={!canReplace} onClick={replace}>
          {texts.replace}
        </Button>
        <Button small disabled={!canReplace} onClick={replaceAll}>
          {texts.replaceAll}
        </Button>
      </span>
      {standsBeside(editor, wanted, mindCase) && <output>{texts.foundBeside}</output>}
    </search>
  );
}
