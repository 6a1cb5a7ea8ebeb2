/** Typing into a cell: beginning, pointing at the cells of a formula, and ending. */
import { compactRangeRef, sheetPrefix } from "../../../../main/workbook/references/index.ts";
import { finishComposition } from "../../common/composition.ts";
import { type Session, tellFailure } from "../session.ts";
import { inputAt } from "../workbook/cell-texts.ts";
import { boundedPart } from "../workbook/cells.ts";
import type { CellPosition } from "../workbook/model.ts";
import { rangeBetween } from "../workbook/ranges.ts";
import { blockOf, putBlock, typeInto } from "../workbook/writing.ts";

export function editActiveCell(session: Session): void {
  const { book, sheet, selection } = session;
  session.wanted = rangeBetween(selection.active);
  session.visualId = undefined;
  const text = inputAt(book, sheet, selection.active);
  session.setDraft({ text, given: text, isFresh: false });
}

export function retype(session: Session, text: string, isFresh: boolean): void {
  session.setDraft({ text, isFresh, homeId: session.draft?.homeId });
}

/** Ends the typing and changes nothing, back in the sheet where it began. */
export function leaveDraft(session: Session): void {
  const { homeId } = session.draft ?? {};
  session.setDraft(undefined);
  if (homeId) session.showSheet(homeId);
}

/** Shows another sheet. A formula that waits for a reference goes along, to take it from there. */
export function turnToSheet(session: Session, id: string): void {
  const { draft, sheet } = session;
  if (draft && gapForReference(session))
    session.setDraft({ ...draft, homeId: draft.homeId ?? sheet.id });
  else commitDraft(session);
  session.showSheet(id);
}

/** Puts what was typed into its cell, or into all that are selected. What is refused comes back to be put right. */
export function commitDraft(session: Session, where: "cell" | "selection" = "cell"): void {
  finishComposition();
  const { draft } = session;
  if (!draft) return;
  leaveDraft(session);
  const { sheet, selection } = session;
  const { active } = selection;
  const typing = session.changeCells(
    (sheet, range, book) => {
      // Only now is it known what the steps before have left there.
      const unchanged = [draft.given, inputAt(book, sheet, active)];
      if (where === "cell" && unchanged.includes(draft.text)) return sheet;
      const typed = typeInto(book, sheet, active, draft.text);
      if (where === "cell") return typed;
      return putBlock(book, typed, blockOf(typed, rangeBetween(active)), range, "filled");
    },
    where === "cell" ? rangeBetween(active) : boundedPart(sheet, selection.range),
  );
  tellFailure(typing);
  typing.catch(() => {
    if (session.draft) return;
    session.showSheet(sheet.id);
    session.select(active);
    // A formula is mended rather than typed anew.
    session.setDraft({
      text: draft.text,
      isFresh: false,
      isRefused: !draft.text.startsWith("="),
    });
  });
}

/** Where a reference would go in the formula that is typed; nothing when it has no use for one now. */
export function gapForReference({ draft }: Session): { start: number; end: number } | undefined {
  const field = document.activeElement;
  if (!draft?.text.startsWith("=") || !(field instanceof HTMLTextAreaElement)) return undefined;
  const { selectionStart: start, selectionEnd: end } = field;
  return (
    draft.pointed ??
    (/[=(,;:+\-*/^&<>]\s*$/.test(draft.text.slice(0, start)) ? { start, end } : undefined)
  );
}

export function pointAt(session: Session, from: CellPosition, to: CellPosition): void {
  const [{ draft, sheet }, gap] = [session, gapForReference(session)];
  if (!draft || !gap) return;
  const prefix = (draft.homeId ?? sheet.id) === sheet.id ? "" : `${sheetPrefix(sheet.name)}!`;
  const reference = prefix + compactRangeRef(rangeBetween(from, to));
  const text = draft.text.slice(0, gap.start) + reference + draft.text.slice(gap.end);
  session.setDraft({
    ...draft,
    text,
    pointed: { from, to, start: gap.start, end: gap.start + reference.length },
  });
}
