/*
 * Builds three toggles: protection of the sheet, the ranges that stay editable under it, and the
 * lock on the workbook's structure. The first two work from the layout read when the list is
 * built, the third from the book its change receives. Each throws a refusal inside its change
 * where a password is set, so nothing is written then.
 */
import { compactRangeRef } from "../../../../main/workbook/references/index.ts";
import { type Command, textsOf } from "../../common/index.ts";
import type { Session } from "../session.ts";
import { layoutOf, withLayout, withSheet } from "../workbook/model.ts";
import { refusal } from "../workbook/texts.ts";

const texts = textsOf({
  sheet: ["Bảo vệ trang tính", "Protect the sheet"],
  range: ["Cho sửa vùng này khi bảo vệ", "Keep this range editable"],
  structure: ["Khoá cấu trúc bảng tính", "Lock the workbook's structure"],
});

export function protectionCommands(session: Session): Command[] {
  const { protection, editableRanges } = layoutOf(session.sheet);
  const sqref = compactRangeRef(session.selection.range);
  const protect = () =>
    session.changeBook((book, sheet) => {
      if (protection.protected && protection.hasPassword) throw refusal("password");
      return withSheet(
        book,
        withLayout(sheet, { protection: { ...protection, protected: !protection.protected } }),
      );
    });
  const keepEditable = () =>
    session.changeSheet(sheet => {
      if (editableRanges.some(range => range.hasPassword)) throw refusal("password");
      // Only exactly the same range counts as already there. With B2:C5 in the list, choosing it
      // again makes the list shorter and that is written as the removal; otherwise it is added as
      // Vung_B2_C5, even if it overlaps another.
      const others = editableRanges.filter(range => range.sqref !== sqref);
      const added = { name: `Vung_${sqref.replace(":", "_")}`, sqref, hasPassword: false };
      return withLayout(sheet, {
        editableRanges: others.length < editableRanges.length ? others : [...others, added],
      });
    });
  const lock = () =>
    session.change(book => {
      if (book.file.workbookProtection?.hasPassword) throw refusal("password");
      return { ...book, lockStructure: !book.lockStructure };
    });
  return [
    { label: texts.sheet, checked: protection.protected, run: protect },
    {
      label: texts.range,
      checked: editableRanges.some(range => range.sqref === sqref),
      run: keepEditable,
    },
    { label: texts.structure, checked: session.book.lockStructure, run: lock },
  ];
}
