import type { Signal } from "../signal.ts";
import type { Picture } from "./clipboard.ts";
import type { Rectangle } from "./windows.ts";

export interface Display {
  readonly id: number;
  readonly bounds: Rectangle;
  readonly workArea: Rectangle;
  readonly scaleFactor: number;
}

export interface ScreenSource {
  /** Begins with "screen" or "window". */
  readonly id: string;
  readonly name: string;
  readonly thumbnail?: Picture;
}

export interface Screens {
  all(): Promise<Display[]>;
  primary(): Promise<Display>;
  /** The one that holds most of the rectangle; the primary one when none holds any. */
  matching(bounds: Rectangle): Promise<Display>;
  /**
   * What can be captured. A browser sees no screen or window before the user has picked it: it has one source, without
   * a thumbnail, whose capture asks the user (as a page's `getDisplayMedia` does), and the system for its permission.
   */
  sources(): Promise<ScreenSource[]>;
  /** Whether the system lets Tavri see the screen. Only macOS asks its user, at the first look. */
  permission(): "granted" | "not-determined" | "denied";
  /** A picture of at most the given size; undefined when the source is gone or the user declines. */
  capture(id: string, width: number, height: number): Promise<Picture | undefined>;
}

export interface SystemServices {
  /** Resolves when the system has taken the address, rejects with its error. */
  openExternal(address: string): Promise<void>;
  /** Never fails the caller. */
  showInFolder(path: string): void;
  /** Empty on success, else the reason. */
  openFolder(path: string): Promise<string>;
  /** The program that opens addresses of a scheme; empty when there is none. */
  programFor(address: string): Promise<string>;
  registerScheme(scheme: string): void;
  readonly notifications: {
    supported(): boolean;
    show(title: string, body: string): void;
  };
  readonly theme: {
    source: "light" | "dark" | "system";
    isDark(): boolean;
    readonly changed: Signal;
  };
}

/** Small secrets, kept by the operating system's own secure storage. Usable from `ready` on. */
export interface SecretStore {
  available(): boolean;
  encrypt(text: string): Uint8Array;
  /** Throws on bytes that `encrypt` did not make. */
  decrypt(bytes: Uint8Array): string;
}
