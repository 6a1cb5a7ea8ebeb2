/*
 * Builds the application menu as data: nested items that send a command to the document in front,
 * call a file or tab function, or name a role that the platform carries out. Labels, recent paths
 * and whether a document is in front are read once per build, so the caller has to build anew when
 * they change. Close and Save are different: they ask for their state through getters, each time
 * it is read.
 */
import { basename } from "node:path";
import { docsBridge } from "../../../bridge/docs.ts";
import type { DocsCommand } from "../../../bridge/records/docs.ts";
import { platform } from "../../../platform/current.ts";
import type { MenuItem, MenuRole, Window } from "../../../platform/index.ts";
import { devToolsMenuItem, windowMenuItem } from "../../common/menus/items.ts";
import { menuLabels } from "../../common/menus/labels.ts";
import { currentLanguage } from "../../common/translator.ts";
import { menuText } from "./labels.ts";

/** What papers hand in: the commands that only they have. */
export interface DocumentCommands {
  /** A DOCX is in front. */
  hasDocument(): boolean;
  /**
   * Of the commands sent from this menu, `open-path` alone carries an argument, the path.
   */
  send(command: DocsCommand, ...argument: string[]): void;
  /**
   * The submenu lists the paths in the order given here.
   */
  recent(): readonly string[];
  newWindow(): void;
  /**
   * The id goes onto the checkbox item, and `showMenu` uses it to set the tick once the menu is in
   * place.
   */
  readonly darkMode: { readonly id: string; isOn(): boolean };
}

/** What the menu shows at the moment, and what its items call. */
export interface MenuSetting {
  readonly commands: DocumentCommands;
  /** Opens a file, and saves the document in front: of any kind, where documents are tabs. */
  readonly files: { open(): void; save(): void; canSave(): boolean };
  /** For the document in front, of any kind. Absent where documents have windows of their own. */
  readonly tab: { canClose(): boolean; close(window: Window | undefined): void } | undefined;
  /**
   * Adds the developer tools item at the end of the View menu.
   */
  readonly isDevelopment: boolean;
}

/**
 * The label names come from `menuText` itself, so a name it does not accept fails the type check.
 */
type Label = Parameters<typeof menuText>[0];

/**
 * The same object stands at every separator, so nobody may change it in place.
 */
const line: MenuItem = { type: "separator" };
/** Ctrl+Z in a note, or Ctrl+B in the message field, is not the menu's. */
const keys = (accelerator?: string) =>
  accelerator ? { accelerator, keysIn: docsBridge.kind } : {};
/**
 * An item with a role has no click of its own here, and no dependence on a document in front.
 */
const role = (label: Label, name: MenuRole): MenuItem => ({ label: menuText(label), role: name });
const menu = (label: Label, ...items: MenuItem[]): MenuItem => ({
  type: "submenu",
  label: menuText(label),
  items,
});

export function applicationMenu(
  { commands, files, tab, isDevelopment }: MenuSetting,
  system: string = process.platform,
): MenuItem[] {
  const { send, newWindow, darkMode } = commands;
  const hasDocument = commands.hasDocument();
  const labels = menuLabels(currentLanguage());
  // Each command but `new` needs a document in front: without one, Bold is grey while New still
  // works.
  const item = (label: Label, command: DocsCommand, accelerator?: string): MenuItem => ({
    label: menuText(label),
    ...keys(accelerator),
    enabled: hasDocument || command === "new",
    // A click is given the window. The wrapper keeps that from reaching `send` as an argument of
    // the command.
    click: () => send(command),
  });
  // macOS takes the first submenu as the application's own, so `ownMenu` has to lead the list.
  return [
    ...(system === "darwin" ? [ownMenu()] : []),
    menu(
      "menuFile",
      item("menuNewDoc", "new", "CmdOrCtrl+N"),
      { label: menuText("menuNewWindow"), ...keys("Shift+CmdOrCtrl+N"), click: newWindow },
      { label: menuText("menuOpen"), accelerator: "CmdOrCtrl+O", click: files.open },
      menu("menuOpenRecent", ...recentItems(commands, system)),
      line,
      tab
        ? {
            label: menuText("menuClose"),
            accelerator: "CmdOrCtrl+W",
            // Has to stay a getter: copying this item with a spread would read the value once and
            // freeze it, though tabs come and go without a new build.
            get enabled() {
              return tab.canClose();
            },
            click: tab.close,
          }
        : role("menuClose", "closeWindow"),
      // Wherever the caret is: else someone would believe to have saved.
      {
        label: menuText("menuSave"),
        accelerator: "CmdOrCtrl+S",
        // Apart from `hasDocument`, because with tabs a PDF in front can be saved while the DOCX
        // commands are grey.
        get enabled() {
          return files.canSave();
        },
        click: files.save,
      },
      item("menuSaveAs", "save-as", "Shift+CmdOrCtrl+S"),
      line,
      item("menuPageSetup", "page-setup"),
      item("menuExportPdf", "export-pdf"),
      item("menuPrint", "print", "CmdOrCtrl+P"),
    ),
    menu(
      "menuEdit",
      item("menuUndo", "undo", "CmdOrCtrl+Z"),
      item("menuRedo", "redo", "Shift+CmdOrCtrl+Z"),
      line,
      role("menuCut", "cut"),
      role("menuCopy", "copy"),
      role("menuPaste", "paste"),
      role("menuPasteMatch", "pasteAndMatchStyle"),
      line,
      item("menuFindReplace", "find", "CmdOrCtrl+F"),
      line,
      role("menuSelectAll", "selectAll"),
    ),
    menu(
      "menuView",
      item("menuZoomIn", "zoom-in", "CmdOrCtrl+="),
      item("menuZoomOut", "zoom-out", "CmdOrCtrl+-"),
      item("menuZoom100", "zoom-100", "CmdOrCtrl+0"),
      item("menuPageWidth", "zoom-page-width"),
      item("menuWholePage", "zoom-whole-page"),
      line,
      { ...item("menuDarkMode", "toggle-dark"), type: "checkbox", id: darkMode.id },
      line,
      { ...role("menuFullscreen", "toggleFullScreen"), accelerator: "F11" },
      ...(isDevelopment ? [devToolsMenuItem(labels, system)] : []),
    ),
    menu(
      "menuInsert",
      item("menuInsertTable", "insert-table"),
      item("menuInsertImage", "insert-image"),
      item("menuInsertPageBreak", "insert-page-break"),
      item("menuInsertLink", "insert-link", "CmdOrCtrl+K"),
      item("menuInsertEquation", "insert-equation"),
      line,
      item("menuComment", "insert-comment"),
    ),
    menu(
      "menuFormat",
      item("menuBold", "bold", "CmdOrCtrl+B"),
      item("menuItalic", "italic", "CmdOrCtrl+I"),
      item("menuUnderline", "underline", "CmdOrCtrl+U"),
      line,
      menu(
        "menuAlign",
        item("menuAlignLeft", "align-left"),
        item("menuAlignCenter", "align-center"),
        item("menuAlignRight", "align-right"),
        item("menuAlignJustify", "align-justify"),
      ),
      line,
      item("menuFont", "font-dialog", "CmdOrCtrl+D"),
      item("menuParagraph", "paragraph-dialog", "Alt+CmdOrCtrl+M"),
    ),
    menu("menuTools", item("menuWordCount", "word-count")),
    windowMenuItem(system, labels),
    {
      ...menu("menuHelp", item("menuShortcuts", "shortcuts", "CmdOrCtrl+/"), line, {
        label: menuText("menuDocsHelp"),
        enabled: false,
      }),
      role: "help",
    },
  ];
}

function recentItems({ recent, send }: DocumentCommands, system: string): MenuItem[] {
  const paths = recent();
  // A disabled line stands in for an empty list, so the submenu still says something.
  if (!paths.length) return [{ label: menuText("menuNoRecent"), enabled: false }];
  return paths.map(path => ({
    label: basename(path),
    ...(system === "darwin" ? {} : { secondLine: path }),
    tooltip: path,
    // These items bypass `item`, so a recent file can be opened with no document in front.
    click: () => send("open-path", path),
  }));
}

/** What macOS shows under the name of the application. */
function ownMenu(): MenuItem {
  const groups = [["about"], ["services"], ["hide", "hideOthers", "showAll"], ["quit"]] as const;
  // Each group gets a separator before it, and `slice(1)` drops the first, which would open the
  // menu. Six roles and four separators thus give nine items.
  const items = groups.flatMap(group => [line, ...group.map(name => ({ role: name }))]).slice(1);
  return { type: "submenu", label: platform.app.name, items };
}
