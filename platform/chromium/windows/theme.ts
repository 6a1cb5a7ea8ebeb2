/*
 * Keeps the chosen theme and what the system prefers, and works out from both whether it is dark.
 * Changes to either go through one method that compares the outcome before and after, so `changed`
 * is emitted only when that outcome flips.
 */
import type { SystemServices } from "../../index.ts";
import { Emitter } from "../../signal.ts";
import type { Core } from "../core.ts";

type Source = SystemServices["theme"]["source"];

/** The theme of all windows and, through them, of all pages. */
export class ChromiumTheme {
  readonly changed = new Emitter();
  #windows: Core["windows"];
  #source: Source = "system";
  #systemIsDark = false;

  constructor(windows: Core["windows"]) {
    this.#windows = windows;
  }
  get source(): Source {
    return this.#source;
  }
  set source(source: Source) {
    this.#change(() => {
      this.#source = source;
    });
    // Windows are told the source itself, so they hear of a step from "system" to "dark" even on a
    // dark system, where `changed` stays silent.
    for (const window of this.#windows.values()) window.tell("setTheme", source);
  }
  isDark(): boolean {
    return this.#source === "system" ? this.#systemIsDark : this.#source === "dark";
  }
  /** A window tells what the system prefers. */
  systemPrefers(dark: boolean): void {
    this.#change(() => {
      this.#systemIsDark = dark;
    });
  }
  #change(apply: () => void): void {
    const before = this.isDark();
    apply();
    if (this.isDark() !== before) this.changed.emit();
  }
}
