/*
 * Builds the commands on whole sheets: add, rename, copy, delete, move, hide and unhide. Adding
 * and copying share addAndShow, which catches what is typed in an early field while the sheet is
 * being made, shows the sheet once the step has ended, and goes back if the change fails. Names,
 * neighbours and the hidden list are worked out from the book as it is when the commands are
 * built, while the edits work on the book and sheet that the session passes them.
 */
import { earlyDocument } from "../../../../ui/early-field.ts";
import { type } from "../../common/early-typing.ts";
import { type Command, command, type Entry, field, textsOf } from "../../common/index.ts";
import type { Selection, Session } from "../session.ts";
import { type Book, type Sheet, sheetNamed } from "../workbook/model.ts";
import {
  addSheet,
  copySheet,
  freeSheetName,
  hideSheet,
  moveSheet,
  removeSheet,
  renameSheet,
} from "../workbook/sheets.ts";

const texts = textsOf({
  add: ["Thêm trang tính", "Add a sheet"],
  stem: ["Trang", "Sheet"],
  rename: ["Đổi tên", "Rename"],
  name: ["Tên trang tính", "Name of the sheet"],
  copy: ["Nhân bản", "Duplicate"],
  remove: ["Xoá trang tính", "Delete the sheet"],
  left: ["Chuyển sang trái", "Move left"],
  right: ["Chuyển sang phải", "Move right"],
  hide: ["Ẩn trang tính", "Hide the sheet"],
  show: ["Hiện trang tính đã ẩn", "Unhide a sheet"],
});

/**
 * Makes a sheet, and shows it before the file is tried with it. What is typed until then is meant for it, and not for the
 * sheet before. `place`: where the user is in it.
 */
async function addAndShow(
  session: Session,
  name: string,
  change: (edit: (book: Book, sheet: Sheet) => Book) => Promise<void>,
  make: (book: Book, sheet: Sheet) => Book,
  place?: Selection,
): Promise<void> {
  // Both are taken before the change starts: the field has to catch the first keys, and the sheet
  // to return to must be the one in front now.
  const [early, before] = [earlyDocument(), session.sheet.id];
  const arrive = () => {
    // A text that its cell has refused stays in front, to be put right there.
    const made = session.draft ? undefined : sheetNamed(session.book, name);
    if (made) session.showSheet(made.id);
    if (made && place) session.select(place.active, place.reach);
    // The caught text is typed into the new sheet only if the field still has the focus. The grid
    // gets the focus before the field is removed, so that further keys reach it.
    const isCaught = document.activeElement === early;
    if (isCaught) document.querySelector<HTMLElement>(".grid")?.focus();
    early.remove();
    if (made && isCaught) void type(early.value);
  };
  try {
    await change((book, sheet) => {
      // When the step itself has ended, and its file is still to be tried.
      setTimeout(arrive);
      return make(book, sheet);
    });
  } catch (error) {
    // The change may fail before its edit has set the timer, and the field must go then too. Going
    // back comes after this, because arrive may itself show the new sheet.
    arrive();
    session.showSheet(before);
    throw error;
  }
}

export function sheetCommands(session: Session): {
  add: Command;
  rename: Command;
  entries: Entry[];
} {
  const { book, sheet } = session;
  const shown = book.sheets.filter(({ hidden }) => !hidden);
  const hidden = book.sheets
    .filter(({ hidden }) => hidden)
    .map(({ id, name }) => ({ value: id, label: name }));
  // The neighbour is sought among the shown sheets, but the target is its place among all of them.
  // With A, hidden B and C, moving C left gives place 0, past B. At either end there is no
  // neighbour and the command is not offered.
  const move = (label: string, by: number): Command => {
    const neighbour = shown[shown.indexOf(sheet) + by];
    const to = neighbour ? book.sheets.indexOf(neighbour) : -1;
    return {
      label,
      when: to >= 0,
      run: () => session.change((book, sheet) => moveSheet(book, sheet, to)),
    };
  };
  const add: Command = {
    label: texts.add,
    run() {
      // Counting starts one past the number of sheets, so a third sheet is first tried as
      // "Trang3".
      const name = freeSheetName(book, number => texts.stem + number, book.sheets.length + 1);
      return addAndShow(
        session,
        name,
        edit => session.change(edit),
        book => addSheet(book, name),
      );
    },
  };
  const rename = command({
    label: texts.rename,
    fields: () => ({ name: field.text(texts.name, sheet.name, { required: true }) }),
    run: ({ name }) => session.changeBook((book, sheet) => renameSheet(book, sheet, name.trim())),
  });
  const copy = () => {
    // Excel allows 31 characters in a sheet name: the 26 kept here and " (99)" make just that. A
    // copy of "6A" starts at "6A (2)".
    const name = freeSheetName(book, number => `${sheet.name.slice(0, 26)} (${number})`, 2);
    return addAndShow(
      session,
      name,
      edit => session.changeBook(edit),
      (book, sheet) => copySheet(book, sheet, name),
      session.selection,
    );
  };
  const entries: Entry[] = [
    add,
    rename,
    { label: texts.copy, run: copy },
    { label: texts.remove, run: () => session.changeBook(removeSheet) },
    "-",
    move(texts.left, -1),
    move(texts.right, 1),
    { label: texts.hide, run: () => session.change((book, sheet) => hideSheet(book, sheet, true)) },
    command({
      label: texts.show,
      when: hidden.length > 0,
      fields: () => ({ id: field.choice(texts.name, hidden[0]?.value ?? "", hidden) }),
      async run({ id }) {
        // Noted before the wait and asked after it, so that someone who has moved on meanwhile is
        // not pulled to the unhidden sheet. The id given to the change makes it work on that sheet
        // and not on the one in front.
        const isStillHere = session.noteHere();
        await session.change((book, sheet) => hideSheet(book, sheet, false), id);
        if (isStillHere()) session.showSheet(id);
      },
    }),
  ];
  return { add, rename, entries };
}
