/** What the window's own page does for the main process, and what it tells. */
import type { Rectangle } from "../../index.ts";

export interface Shell {
  /** Adds the frame of a page on top of the others; a page without a place fills the window. */
  addFrame(id: number, look: FrameLook): object;
  removeFrame(id: number): void;
  placeFrame(id: number, place: Rectangle): void;
  showFrame(id: number, visible: boolean): void;
  paintFrame(id: number, background: string): void;
  focusFrame(id: number): void;
  /** What the page in the frame may use of the device: the value of `allow`. */
  allowFrame(id: number, features: string): void;
  setTitle(title: string): void;
  notify(title: string, body: string): void;
  setTheme(theme: "light" | "dark" | "system"): void;
}

export interface FrameLook {
  readonly fills: boolean;
  readonly minWidth?: number;
  readonly minHeight?: number;
  readonly background?: string;
}

/** What the window's page reports, through a function that only it has. */
export type ShellReport =
  | { readonly is: "resized"; readonly width: number }
  | { readonly is: "system-theme"; readonly dark: boolean };
