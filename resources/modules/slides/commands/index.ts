/** Everything that can be done with a deck, by menu. Each file is a table, and each command a line of it. */
import { type Command, type CommandMenu, type Entry, say } from "../../common/index.ts";
import { arrangeMenu, nudges } from "./arrange.ts";
import { chartEntries } from "./charts.ts";
import { contextOf, type Situation } from "./context.ts";
import { designMenu } from "./design.ts";
import {
  clipboardCommands,
  duplicateAndDelete,
  editMenu,
  historyCommands,
  historyKeys,
} from "./editing.ts";
import { fileMenu } from "./file.ts";
import { insertMenu, insertTools } from "./insert.ts";
import { looksEntries, pictureEntries } from "./looks.ts";
import { showMenu, showTool } from "./showing.ts";
import { newSlide, sectionEntries, slideEntries, slideKeys } from "./slides.ts";
import { tableMenu } from "./tables.ts";
import { textMenu, textTools } from "./text.ts";

/**
 * Builds the context once and hands it to every menu, tool and shortcut, so that they all describe
 * the same situation. A changed situation needs a new call.
 */
export function commandsOf(situation: Situation): {
  menus: CommandMenu[];
  toolbar: Entry[];
  shortcuts: Command[];
} {
  const c = contextOf(situation);
  const menus: CommandMenu[] = [
    { label: say("Tệp", "File"), entries: fileMenu(c) },
    { label: say("Sửa", "Edit"), entries: editMenu(c) },
    { label: say("Chèn", "Insert"), entries: insertMenu(c) },
    { label: say("Chữ", "Text"), entries: textMenu(c) },
    {
      label: say("Hình", "Object"),
      entries: [...looksEntries(c), "-", ...pictureEntries(c), "-", ...chartEntries(c)],
    },
    { label: say("Bảng", "Table"), entries: tableMenu(c) },
    { label: say("Sắp xếp", "Arrange"), entries: arrangeMenu(c) },
    { label: say("Trang", "Slide"), entries: [...slideEntries(c), "-", ...sectionEntries(c)] },
    { label: say("Thiết kế", "Design"), entries: designMenu(c) },
    { label: say("Trình chiếu", "Show"), entries: showMenu(c) },
  ];
  // Some builders serve both the menus and the toolbar, as `insertTools` does through
  // `insertMenu`, so a change to one of its entries shows in both places.
  return {
    menus,
    toolbar: [
      ...historyCommands(c),
      "-",
      newSlide(c),
      ...insertTools(c),
      "-",
      ...textTools(c),
      "-",
      showTool(c),
    ],
    shortcuts: [...historyKeys(c), ...nudges(c), ...slideKeys(c)],
  };
}

/** What a right click offers: the clipboard, and of the menus what applies to the thing under the pointer. */
export function entriesAtPointer(situation: Situation, canPaste: boolean): Entry[] {
  const c = contextOf(situation);
  const clipboard = clipboardCommands(c, canPaste);
  // With something selected there are three groups, and a selected cell brings the table's
  // commands in place of arranging. With nothing selected, the slide's own commands follow the
  // clipboard.
  const groups = c.nodes.length
    ? [
        [...clipboard, ...duplicateAndDelete(c)],
        [...looksEntries(c), ...pictureEntries(c), ...chartEntries(c)],
        c.selection.cell ? tableMenu(c) : arrangeMenu(c),
      ]
    : [clipboard, slideEntries(c)];
  // The menus' own separators go, as does what is switched off; an entry without `when` stays.
  // Each group left with entries then gets a line before it, and `slice(1)` drops the first line.
  // Groups of A and B, of nothing, and of C become A, B, line, C.
  return groups
    .map(group => group.filter(entry => entry !== "-" && entry.when !== false))
    .flatMap((group): Entry[] => (group.length ? ["-", ...group] : []))
    .slice(1);
}
