/** What the window's own page does for the main process, and what it tells and asks. */
import type { Display, FileFilter, MessageBox, Rectangle } from "../../index.ts";

export type Language = "vi" | "en";

export interface Shell {
  /** Adds the frame of a page on top of the others; a page without a place fills the window. */
  addFrame(id: number, look: FrameLook): object;
  removeFrame(id: number): void;
  placeFrame(id: number, place: Rectangle): void;
  showFrame(id: number, visible: boolean): void;
  paintFrame(id: number, background: string): void;
  /**
   * A page that still loads gets it later; what is typed meanwhile is kept, but forgotten when the page that fills the
   * window gets the keyboard before.
   */
  focusFrame(id: number): void;
  /** The page in the frame has a field by now. */
  frameTakesKeys(id: number): void;
  /** What has been typed for a page that has loaded. The page itself takes what follows. */
  takeEarlyKeys(id: number): Promise<KeptKeys | undefined>;
  /** What the page in the frame may use of the device: the value of `allow`. */
  allowFrame(id: number, features: string): void;

  begin(settings: {
    title: string;
    theme: "light" | "dark" | "system";
    /** The window's picture, in base64. */
    icon?: string;
  }): ShellFacts;
  setTitle(title: string): void;
  setTheme(theme: "light" | "dark" | "system"): void;
  notify(title: string, body: string): void;

  /** Contents in base64, by their types. */
  writeClipboard(contents: Readonly<Record<string, string>>): Promise<void>;
  clipboardTypes(): Promise<string[]>;
  readClipboard(type: string): Promise<string | undefined>;
  listScreens(): Promise<(Omit<Display, "id"> & { readonly primary: boolean })[]>;
  /** A PNG, in base64, of the screen or window that the user picks. */
  captureScreen(width: number, height: number): Promise<string | undefined>;

  /** The button pressed. */
  askUser(box: MessageBox): Promise<number>;
  /** Does what Escape does to the question that is open, if one is. */
  leaveMessage(): void;
  /** The paths chosen; none when cancelled. */
  chooseFiles(choice: FileChoice): Promise<string[]>;
  /** The number of the line chosen, or undefined. */
  chooseFromMenu(menu: DrawnMenu): Promise<number | undefined>;
  /** The answer to a question of this page. */
  answer(question: number, answer: unknown): void;
}

export interface ShellFacts {
  /** Width of the area that the pages share. */
  readonly width: number;
  /** The system prefers a dark interface. */
  readonly dark: boolean;
  /** What the screen has for windows. */
  readonly screen: { readonly width: number; readonly height: number };
}

export interface KeptKeys {
  /** Of this handover. Later ones have higher numbers. */
  readonly number: number;
  readonly typed: string;
}

export interface FrameLook {
  readonly fills: boolean;
  /** What it is, for those who hear it. */
  readonly name: string;
  readonly allow: string;
  readonly downloads: boolean;
  readonly minWidth?: number;
  readonly minHeight?: number;
  readonly background?: string;
}

/* ------------------------------------------------------------------------------------------ files */

export interface FileChoice {
  readonly language: Language;
  readonly action: "open" | "save";
  readonly title?: string;
  readonly message?: string;
  readonly buttonLabel?: string;
  readonly filters: readonly FileFilter[];
  readonly folders: boolean;
  readonly multiple: boolean;
  readonly createFolder: boolean;
  /** What is typed after the choice is for the document that opens, and else for the page that is typed in. */
  readonly opens: boolean;
  /** Where the dialog begins. */
  readonly folder: string;
  /** The name to save under, or the file that is marked first. */
  readonly name: string;
  readonly places: readonly FilePlace[];
}

export interface FilePlace {
  readonly name: string;
  readonly path: string;
  readonly icon: "home" | "folder" | "file" | "download" | "drive";
}

export interface FileEntry {
  readonly name: string;
  readonly path: string;
  readonly folder: boolean;
  readonly size: number;
  /** Milliseconds. */
  readonly modified: number;
}

export interface Listing {
  readonly path: string;
  /** The folders above it, from the top, and itself. */
  readonly trail: readonly { readonly name: string; readonly path: string }[];
  readonly entries: readonly FileEntry[];
}

export interface FoundPath {
  readonly path: string;
  readonly is: "file" | "folder" | "nothing";
  /** Why no file can be made there, in the user's words. */
  readonly problem?: string;
}

/** What the file dialog asks of the main process, and what it gets. */
export interface Questions {
  list(folder: string): Listing;
  /** Path of the new folder. */
  makeFolder(parent: string, name: string): string;
  /** Where a name leads from a folder, and what stands there. */
  find(folder: string, name: string): FoundPath;
}

/* ------------------------------------------------------------------------------------------- menus */

export interface DrawnMenu {
  /** In the window, or in the frame of a page. */
  readonly at: { readonly x: number; readonly y: number; readonly frame?: number };
  readonly lines: readonly MenuLine[];
}

export interface MenuLine {
  readonly separator?: boolean;
  readonly label: string;
  readonly secondLine?: string;
  readonly tooltip?: string;
  readonly keys?: string;
  readonly disabled?: boolean;
  readonly checked?: boolean;
  /** Lines of a menu within; numbers go on through them. */
  readonly lines?: readonly MenuLine[];
}

/* ----------------------------------------------------------------------------------------- reports */

/** What the window's page reports, through a function that only it has. */
export type ShellReport =
  | { readonly is: "resized"; readonly width: number }
  | { readonly is: "moved" }
  | { readonly is: "system-theme"; readonly dark: boolean }
  /** Keys that close a document, pressed while that still loads. */
  | { readonly is: "closing-keys"; readonly keys: string; readonly frame: number }
  /** Something is being typed for a page that has a field, and waits to be taken. */
  | { readonly is: "kept-keys"; readonly frame: number }
  | ({ readonly is: "question" } & ShellQuestion);

export interface ShellQuestion {
  readonly number: number;
  readonly name: keyof Questions;
  readonly args: readonly string[];
}
