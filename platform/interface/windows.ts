import type { Refusable, Signal } from "../signal.ts";
import type { Page, PageSettings } from "./pages.ts";

export interface Rectangle {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface WindowSettings extends PageSettings {
  readonly width?: number;
  readonly height?: number;
  readonly minWidth?: number;
  readonly minHeight?: number;
  /** Wins over width and height. */
  readonly bounds?: Rectangle;
  readonly title: string;
  readonly background?: string;
  /** Path of a picture; the application's own when absent. */
  readonly icon?: string;
  /** The window opens above its parent and ends with it. */
  readonly parent?: Window;
  /**
   * False: out of the way until `show` is called. A browser cannot hide a window, nor keep it out of the taskbar: it
   * is seen while its page loads and then minimized. What is never to be seen is `pages.createHidden`.
   */
  readonly show?: boolean;
  /** With `windows.systemFrame` only full screen takes the frame away. */
  readonly frame?: "system" | "none" | "hidden-title" | "overlay-controls";
  readonly closable?: boolean;
}

export interface Window {
  readonly id: number;
  readonly page: Page;
  isDestroyed(): boolean;

  title: string;
  show(): void;
  focus(): void;
  minimize(): void;
  maximize(): void;
  restore(): void;
  isMinimized(): boolean;
  isMaximized(): boolean;
  isFocused(): boolean;
  bounds(): Rectangle;
  setBounds(bounds: Rectangle): void;
  /** Width of the page area. */
  contentWidth(): number;
  /** Of either kind. */
  isFullScreen(): boolean;
  setFullScreen(on: boolean): void;
  /** On macOS: the window fills its display without moving into a space of its own. Elsewhere there is one kind. */
  isSimpleFullScreen(): boolean;
  setSimpleFullScreen(on: boolean): void;

  /** For the user's button, the menu and `close()` alike. A refused close may be asked for again. */
  readonly closing: Signal<Refusable>;
  /** Once, by any cause, when the window is gone. */
  readonly closed: Signal;
  close(): void;
  /** Asks nobody. */
  destroy(): void;
  /** Once. */
  readonly readyToShow: Signal;
  readonly resized: Signal;
  readonly leftFullScreen: Signal;

  /** Puts a view on top of the window's page, above the views already there. */
  addView(view: ChildView): void;
  removeView(view: ChildView): void;
}

/** A page of its own placed inside a window. Only the document tabs host places them. */
export interface ChildView {
  readonly page: Page;
  /** Whole numbers, from the top left corner of the window's content. */
  setBounds(bounds: Rectangle): void;
  /** A hidden view keeps running at full speed. */
  setVisible(visible: boolean): void;
  setBackground(colour: string): void;
}

export interface Windows {
  /** The system draws its own frame, with the window's buttons, whatever a window's settings ask for. */
  readonly systemFrame: boolean;
  create(settings: WindowSettings): Window;
  /** Open windows in the order in which they were made. */
  all(): Window[];
  byId(id: number): Window | undefined;
  focused(): Window | undefined;
}
