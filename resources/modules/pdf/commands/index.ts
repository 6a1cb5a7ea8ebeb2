/** The table of the page's commands. */
import {
  type Command,
  type CommandMenu,
  command,
  commonTexts,
  type Entry,
  field,
  type Saving,
  usualCommands,
} from "../../common/index.ts";
import { canEdit, change, hasThumbnails, redo, set, state, typedAnew, undo } from "../editor.ts";
import { deletePage, movePage, showPage, turnPage } from "../edits/pages.ts";
import { finishTyping, textInTurn } from "../edits/typing.ts";
import { texts } from "../texts.ts";
import { selectAllText } from "../view/copying.ts";
import { zoomIn, zoomOut } from "../view/pages.tsx";
import { exportTools, inPlaceTools, newPdfTools } from "./file-tools.ts";
import { textStyleCommand } from "./selection.ts";
import { toolCommands } from "./tools.ts";

/**
 * Builds menus and toolbar from one reading of the state, and both share the same command objects.
 * Handlers that use `current` act on the page that was current at that time, so the table has to
 * be built again after each change of page or edit.
 */
export function pageCommands(saving: Saving): { menus: CommandMenu[]; toolbar: Entry[] } {
  const when = canEdit();
  const tools = toolCommands();
  const { current, edits, past, future } = state;
  // An index from 0, so it is 0 for a document with one page.
  const last = edits.order.length - 1;
  // A text that is being typed, or is just being opened, is the last step.
  const afterTyping = (travel: () => void) => async () =>
    (await textInTurn(finishTyping)) && travel();
  // A text still being typed is not in `past` yet, so it is asked for separately. Without that,
  // undo would stay disabled during the first edit.
  const canUndo = past.length > 0 || typedAnew() !== undefined;
  // Both steps go through `afterTyping`: the open text is ended first and becomes part of the
  // history. If it can't be ended, the history stays where it is.
  const history: Command[] = [
    { ...usualCommands.undo, when: when && canUndo, run: afterTyping(undo) },
    { ...usualCommands.redo, when: when && future.length > 0, run: afterTyping(redo) },
  ];
  const zoom: Command[] = [
    { ...usualCommands.zoomOut, run: zoomOut },
    { ...usualCommands.zoomIn, run: zoomIn },
  ];
  const view: Entry[] = [
    ...zoom,
    {
      label: texts.fitWidth,
      keys: "Ctrl+0",
      checked: state.zoom === "fit",
      // Stores the word instead of a number, which is also what `checked` compares with.
      run: () => set({ zoom: "fit" }),
    },
    {
      label: texts.thumbnails,
      checked: hasThumbnails(),
      // Stores the opposite of what is shown now, so the choice becomes explicit in the state.
      run: () => set({ showsThumbnails: !hasThumbnails() }),
    },
    "-",
    command({
      label: texts.goToPage,
      keys: "Ctrl+G",
      // The user counts from 1 and the state from 0. With 12 pages, `last` is 11 and the field
      // accepts 1 to 12.
      fields: () => ({
        page: field.number(texts.pageNumber, current + 1, { min: 1, max: last + 1 }),
      }),
      run: ({ page }) => showPage(page - 1),
    }),
  ];
  // The conditions keep the indices in range: the first page can't move up, nor the last one down.
  // Deleting needs a second page, so the document keeps at least one.
  const arrange: Command[] = [
    { label: texts.turnRight, when, run: () => turnPage(current, 90) },
    { label: texts.turnLeft, when, run: () => turnPage(current, -90) },
    { label: texts.moveUp, when: when && current > 0, run: () => movePage(current, current - 1) },
    {
      label: texts.moveDown,
      when: when && current < last,
      run: () => movePage(current, current + 1),
    },
    { label: texts.deletePage, when: when && last > 0, run: () => deletePage(current) },
  ];
  // Has no condition, so text can be selected in a file that can't be edited.
  const all: Command = { label: texts.selectAll, keys: "Ctrl+A", run: selectAllText };
  const { select, text, picture, highlight, underline, strikeout, note, ink, sign } = tools;
  return {
    menus: [
      {
        label: texts.editMenu,
        entries: [
          ...history,
          "-",
          all,
          "-",
          text,
          textStyleCommand(),
          picture,
          "-",
          propertiesCommand(),
        ],
      },
      { label: texts.viewMenu, entries: view },
      {
        label: texts.markMenu,
        entries: [highlight, underline, strikeout, note, "-", ink, ...tools.shapes, tools.pen],
      },
      {
        label: texts.insertMenu,
        entries: [sign, tools.stamp, tools.addPicture, "-", ...tools.fills],
      },
      {
        label: texts.pageMenu,
        entries: [...arrange, "-", ...inPlaceTools(saving), "-", ...newPdfTools()],
      },
      { label: commonTexts.export, entries: exportTools() },
    ],
    toolbar: [
      ...history,
      "-",
      select,
      text,
      picture,
      "-",
      highlight,
      underline,
      strikeout,
      note,
      ink,
      sign,
      "-",
      ...zoom,
    ],
  };
}

function propertiesCommand(): Command {
  // Unsaved metadata comes later in the spread and wins over what the file holds. Without a
  // reader, the first part adds nothing.
  const now = { ...state.reader?.metadata, ...state.edits.metadata };
  return command({
    label: texts.properties,
    when: canEdit(),
    fields: () => ({
      title: field.text(texts.title, now.title),
      author: field.text(texts.author, now.author),
      subject: field.text(texts.subject, now.subject),
      keywords: field.text(texts.keywords, now.keywords),
    }),
    // Hands over all four fields, including those the user left alone, so the edit holds the
    // complete set shown in the form.
    run: metadata => change({ metadata }),
  });
}
