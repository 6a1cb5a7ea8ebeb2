/*
 * Lets the user give the active cell a note or a link, and follows a link once it is there. A form
 * is filled from the layout of the current sheet, and what is typed goes through
 * session.changeSheet, whose callback returns the new sheet. Links into the workbook are stored
 * with a leading #, which the form drops and setLink puts back, so both ends must agree on it.
 */
import { compactRangeRef, sheetPrefix } from "../../../../main/workbook/references/index.ts";
import { type Command, command, field, textsOf } from "../../common/index.ts";
import type { Session } from "../session.ts";
import { tavri } from "../tavri.ts";
import { requireArea } from "../workbook/areas.ts";
import { LINKED, UNLINKED, withLinks } from "../workbook/cell-links.ts";
import { holding, isFilled, mapCells } from "../workbook/cells.ts";
import { layoutOf, withLayout } from "../workbook/model.ts";
import { rangeBetween, samePlace } from "../workbook/ranges.ts";
import { restyled } from "../workbook/styles.ts";
import { refusal } from "../workbook/texts.ts";

const MOST_NOTES = 1000;

const texts = textsOf({
  note: ["Ghi chú", "Note"],
  noteHint: ["Để trống để xoá ghi chú.", "Leave it empty to remove the note."],
  link: ["Liên kết", "Link"],
  target: ["Địa chỉ", "Address"],
  linkHint: [
    "Một trang web (https://…) hoặc một ô (Trang2!A1). Để trống để bỏ liên kết.",
    "A web page (https://…) or a cell (Sheet2!A1). Leave it empty to remove the link.",
  ],
});

export function linkAt({ sheet, selection }: Session): string | undefined {
  return layoutOf(sheet).links.find(link => samePlace(link, selection.active))?.target ?? undefined;
}

export async function followLink(session: Session, target: string): Promise<void> {
  if (target.startsWith("#")) session.goTo(target.slice(1));
  else await tavri.openExternal(target);
}

export function annotationCommands(session: Session): Command[] {
  // Looked up when the form opens and again when it runs, so that an edited note keeps its author;
  // a new one gets an empty name.
  const note = () =>
    layoutOf(session.sheet).notes.find(one => samePlace(one, session.selection.active));
  return [
    command({
      label: texts.note,
      keys: "Shift+F2",
      fields: () => ({ text: field.lines(texts.note, note()?.text, { hint: texts.noteHint }) }),
      run: ({ text }) => setNote(session, text, note()?.author ?? ""),
    }),
    command({
      label: texts.link,
      keys: "Ctrl+K",
      fields: () => ({
        target: field.text(texts.target, linkAt(session)?.replace(/^#/, ""), {
          hint: texts.linkHint,
        }),
      }),
      run: ({ target }) => setLink(session, target.trim()),
    }),
  ];
}

function setNote(session: Session, text: string, author: string): Promise<void> {
  const { active } = session.selection;
  return session.changeSheet(sheet => {
    // The old note is taken out first, so changing the thousandth is still allowed, while adding
    // one to a thousand is refused. Blank text puts nothing back, which is how a note is removed.
    const others = layoutOf(sheet).notes.filter(note => !samePlace(note, active));
    if (others.length >= MOST_NOTES || text.length > 32_767) throw refusal("tooLong");
    return withLayout(sheet, {
      notes: text.trim() ? [...others, { ...active, author, text }] : others,
    });
  });
}

function setLink(session: Session, typed: string): Promise<void> {
  const { active } = session.selection;
  return session.changeSheet((sheet, _, book) => {
    const address = typed.startsWith("www.") ? `https://${typed}` : typed;
    const isOutside = /^(https?:\/\/|mailto:)/i.test(address);
    // Sheet2!A1 has no web or mail prefix, so it is resolved as an area and stored as #Sheet2!A1.
    // Empty input skips this and ends as a null target, which linkAt reports as no link.
    const area = typed && !isOutside ? requireArea(book, sheet, typed) : undefined;
    const target = area
      ? `#${sheetPrefix(area.sheet.name)}!${compactRangeRef(area.range)}`
      : address || null;
    if (address.length > 2083) throw refusal("tooLong");
    // An empty cell gets the text as typed, without an added https prefix. A filled one keeps its
    // value, and so does any cell when the input is empty.
    const styled = mapCells(sheet, rangeBetween(active), cell =>
      restyled(
        isFilled(sheet, active) || !typed ? cell : holding(cell, { value: typed }),
        target ? LINKED : UNLINKED,
      ),
    );
    return withLinks(styled, [{ ...active, target }]);
  });
}
