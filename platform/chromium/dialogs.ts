/*
 * Answers each dialog call with a rejected promise, built from what `unavailable` returns; as the
 * methods are async, nothing is thrown at the caller directly. The core serves only to count the
 * windows for one text.
 */
import type { Dialogs, FileDialog, MessageBox, OpenDialog, Window } from "../index.ts";
import type { Core } from "./core.ts";
import { unavailable } from "./unavailable.ts";

export class ChromiumDialogs implements Dialogs {
  #core: Core;
  constructor(core: Core) {
    this.#core = core;
  }
  async message(_parent: Window | undefined, _box: MessageBox): Promise<number> {
    throw unavailable(`A message on ${this.#core.windows.size} windows`);
  }
  async open(_parent: Window | undefined, _dialog: OpenDialog): Promise<never> {
    throw unavailable("The open dialog");
  }
  async save(_parent: Window | undefined, _dialog: FileDialog): Promise<never> {
    throw unavailable("The save dialog");
  }
}
