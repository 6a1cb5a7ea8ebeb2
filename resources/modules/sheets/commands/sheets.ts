import { type Command, command, type Entry, field, textsOf } from "../../common/index.ts";
import type { Session } from "../session.ts";
import { sheetNamed } from "../workbook/model.ts";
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
  const showNamed = (name: string) => session.showSheet(sheetNamed(session.book, name)?.id ?? "");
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
    async run() {
      const name = freeSheetName(book, number => texts.stem + number, book.sheets.length + 1);
      await session.change(book => addSheet(book, name));
      showNamed(name);
    },
  };
  const rename = command({
    label: texts.rename,
    fields: () => ({ name: field.text(texts.name, sheet.name, { required: true }) }),
    run: ({ name }) => session.changeBook((book, sheet) => renameSheet(book, sheet, name.trim())),
  });
  const copy = async () => {
    const name = freeSheetName(book, number => `${sheet.name.slice(0, 26)} (${number})`, 2);
    await session.changeBook((book, sheet) => copySheet(book, sheet, name));
    showNamed(name);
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
        await session.change((book, sheet) => hideSheet(book, sheet, false), id);
        session.showSheet(id);
      },
    }),
  ];
  return { add, rename, entries };
}
