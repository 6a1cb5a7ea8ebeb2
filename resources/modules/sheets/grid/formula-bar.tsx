/*
 * Shows the active cell's address and content, and lets both be typed. The content being typed is
 * the session's draft, so it is not state of this component. A typed address is held here only
 * until its field is left.
 */
import { useEffect, useRef, useState } from "react";
import { cellRef } from "../../../../main/workbook/references/index.ts";
import { type Session, tellFailure } from "../session.ts";
import { texts } from "../texts.ts";
import { inputAt } from "../workbook/cell-texts.ts";
import { useDraftField } from "./draft-field.ts";
import { commitDraft, editActiveCell, retype } from "./typing.ts";

/** The address of the active cell, where another can be typed to go there, and what the cell holds. */
export function FormulaBar({ session, focusGrid }: { session: Session; focusGrid: () => void }) {
  const { book, sheet, selection, draft } = session;
  const field = useRef<HTMLTextAreaElement>(null);
  // Undefined shows the active cell's address, while an emptied field is "" and stays empty.
  const [address, setAddress] = useState<string>();
  // Runs after every render: once no draft is left, a formula field that still has the keyboard
  // gives it back.
  useEffect(() => {
    if (!draft && document.activeElement === field.current) focusGrid();
  });
  return (
    <div className="formula-bar">
      <form
        onSubmit={event => {
          event.preventDefault();
          // The async wrapper makes a throw in goTo a rejection that tellFailure can take.
          if (address) tellFailure((async () => session.goTo(address))());
          focusGrid();
        }}
      >
        <input
          className="address"
          aria-label={texts.address}
          spellCheck={false}
          value={address ?? cellRef(selection.active.row, selection.active.column)}
          onChange={event => setAddress(event.target.value)}
          onFocus={event => {
            commitDraft(session);
            event.target.select();
          }}
          onBlur={() => setAddress(undefined)}
          onKeyDown={event => event.key === "Escape" && focusGrid()}
        />
      </form>
      <i aria-hidden>fx</i>
      <textarea
        {...useDraftField(session, field)}
        className="formula"
        aria-label={texts.formulaBar}
        value={draft?.text ?? inputAt(book, sheet, selection.active)}
        onFocus={() => (draft ? retype(session, draft.text, false) : editActiveCell(session))}
      />
    </div>
  );
}
