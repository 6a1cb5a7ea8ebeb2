import type { Window } from "./windows.ts";

export interface MessageBox {
  readonly kind: "info" | "warning" | "question" | "error";
  readonly title?: string;
  readonly message: string;
  readonly detail?: string;
  readonly buttons: readonly string[];
  readonly defaultIndex?: number;
  /** Also the answer when the box is closed or left with Escape. */
  readonly cancelIndex?: number;
  /** It may open while the user types on: what is meant for a text does not answer it. */
  readonly unasked?: boolean;
}

export interface FileFilter {
  readonly name: string;
  /** Without the dot; "*" stands for any file. */
  readonly extensions: readonly string[];
}

export interface FileDialog {
  readonly title?: string;
  readonly message?: string;
  readonly buttonLabel?: string;
  /** A folder, a file, or for saving a bare name. */
  readonly defaultPath?: string;
  readonly filters?: readonly FileFilter[];
}

export interface OpenDialog extends FileDialog {
  readonly select?: "files" | "folders";
  readonly multiple?: boolean;
  readonly createFolder?: boolean;
  /** What is chosen opens as a document, for which all is meant that is typed after the choice. */
  readonly opens?: boolean;
}

/** A destroyed parent counts as none. A window shows one after the other. Other requests are served while a dialog is open. */
export interface Dialogs {
  /** An aborted `signal` takes the question back: it is gone, as if it had been left. */
  message(parent: Window | undefined, box: MessageBox, signal?: AbortSignal): Promise<number>;
  open(
    parent: Window | undefined,
    dialog: OpenDialog,
  ): Promise<{ canceled: boolean; filePaths: string[] }>;
  /** Asks by itself before an existing file is replaced. */
  save(
    parent: Window | undefined,
    dialog: FileDialog,
  ): Promise<{ canceled: boolean; filePath?: string }>;
}
