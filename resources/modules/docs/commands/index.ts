/** The one table of commands: the application's menu names them, and the page's menus and toolbar list them. */
import { redo, redoDepth, undo, undoDepth } from "prosemirror-history";
import type { DocsCommand } from "../../../../bridge/records/docs.ts";
import { keysOf } from "../../common/commands/keys.ts";
import { type Command, type CommandMenu, type Entry, usualCommands } from "../../common/index.ts";
import { zoomedIn, zoomedOut } from "../desk/desk.tsx";
import { selectedRanges } from "../editing/cells.ts";
import { countsOf } from "../editing/find.ts";
import { lookAt } from "../editing/format.ts";
import { texts } from "../texts.ts";
import { fileCommands } from "./file.ts";
import { formatCommands } from "./format.ts";
import { insertCommands } from "./insert.ts";
import type { Stage } from "./stage.ts";

type Name =
  | DocsCommand
  | "password"
  | "font"
  | "size"
  | "level"
  | "bullets"
  | "numbers"
  | "go-on-counting"
  | "begin-anew";
export type Commands = Readonly<Record<Name, Command>>;

export function commandsOf(stage: Stage): Commands {
  const { zoom, scale, setZoom, isDark } = stage;
  const { view } = stage.file.editor;
  const commands: Commands = {
    ...fileCommands(stage),
    ...insertCommands(stage.file.editor),
    ...formatCommands(stage.file.editor),
    undo: {
      ...usualCommands.undo,
      get when() {
        return undoDepth(view.state) > 0;
      },
      run: () => undo(view.state, view.dispatch),
    },
    redo: {
      ...usualCommands.redo,
      keys: ["Ctrl+Shift+Z", "Ctrl+Y"],
      get when() {
        return redoDepth(view.state) > 0;
      },
      run: () => redo(view.state, view.dispatch),
    },
    find: { label: texts.find, icon: "search", keys: ["Ctrl+F", "Ctrl+H"], run: stage.find },
    "zoom-in": {
      ...usualCommands.zoomIn,
      run: () => setZoom(zoomedIn(scale)),
    },
    "zoom-out": {
      ...usualCommands.zoomOut,
      run: () => setZoom(zoomedOut(scale)),
    },
    "zoom-100": {
      label: texts.actualSize,
      keys: "Ctrl+0",
      checked: zoom === 1,
      run: () => setZoom(1),
    },
    "zoom-page-width": {
      label: texts.pageWidth,
      checked: zoom === "width",
      run: () => setZoom("width"),
    },
    "zoom-whole-page": {
      label: texts.wholePage,
      checked: zoom === "page",
      run: () => setZoom("page"),
    },
    "toggle-dark": { label: texts.dark, checked: isDark, run: () => stage.setDark(!isDark) },
    "word-count": {
      label: `${texts.wordCount}…`,
      when: !stage.file.isLoading,
      run: () => tellCounts(stage),
    },
    shortcuts: { label: texts.shortcuts, keys: "Ctrl+/", run: () => tellKeys(stage, commands) },
  };
  return commands;
}

/** All that the commands and the frame show of a document, as a text that differs when that does. */
export function commandStateOf(file: Stage["file"]): string {
  const { view, looks } = file.editor;
  const depths = [undoDepth(view.state), redoDepth(view.state)].map(Boolean);
  return JSON.stringify([file.isLoading, file.isDirty(), depths, lookAt(view.state, looks)]);
}

const entriesOf = (commands: Commands, names: string): Entry[] =>
  names.split(" ").map(name => (name === "-" ? name : commands[name as Name]));

export function menusOf(commands: Commands): CommandMenu[] {
  const menu = (label: string, names: string) => ({ label, entries: entriesOf(commands, names) });
  return [
    menu(texts.file, "new open open-path - save save-as password - page-setup export-pdf print"),
    menu(texts.edit, "undo redo - find"),
    menu(texts.view, "zoom-in zoom-out zoom-100 zoom-page-width zoom-whole-page - toggle-dark"),
    menu(
      texts.insert,
      "insert-table insert-image insert-page-break insert-link insert-equation - insert-comment",
    ),
    menu(
      texts.format,
      "bold italic underline - align-left align-center align-right align-justify - font-dialog paragraph-dialog - go-on-counting begin-anew",
    ),
    menu(texts.tools, "word-count shortcuts"),
  ];
}

export const toolbarOf = (commands: Commands): Entry[] =>
  entriesOf(
    commands,
    "undo redo - font size bold italic underline - align-left align-center align-right align-justify - level bullets numbers - insert-table insert-image",
  );

function tellCounts({ file: { editor }, tell }: Stage): void {
  const { doc, selection } = editor.view.state;
  const { words, characters, letters } = countsOf(
    doc,
    selection.empty ? [{ from: 0, to: doc.content.size }] : selectedRanges(selection),
  );
  const counts = [
    ...(selection.empty ? [[texts.pages, editor.layout.pages.length] as const] : []),
    [texts.words, words],
    [texts.letters, letters],
    [texts.characters, characters],
  ] as const;
  tell({
    title: selection.empty ? texts.wordCount : texts.wordCountOfSelection,
    lines: counts.map(([name, count]) => [name, count.toLocaleString("vi")]),
  });
}

function tellKeys({ tell }: Stage, commands: Commands): void {
  const ofCommands = menusOf(commands)
    .flatMap(({ entries }) => entries)
    .flatMap(entry =>
      entry === "-"
        ? []
        : keysOf(entry)
            .slice(0, 1)
            .map(keys => [entry.label.replace("…", ""), keys] as const),
    );
  const ofText = [
    [texts.pageBreak, "Ctrl+Enter"],
    [texts.lineBreak, "Shift+Enter"],
    [texts.nextCell, "Tab"],
  ] as const;
  tell({ title: texts.shortcuts, lines: [...ofCommands, ...ofText] });
}
