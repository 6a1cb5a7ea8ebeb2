/**
 * The desktop shell as the rest of the application sees it: windows, pages, channels, dialogs, menus and
 * the services of the operating system. One implementation drives the user's Chromium (`chromium/`), one
 * lives in memory and is driven by tests (`memory/`).
 *
 * Sizes and places are in device-independent pixels.
 */
import type { Application } from "./interface/application.ts";
import type { Channels } from "./interface/channels.ts";
import type { Clipboard, Images } from "./interface/clipboard.ts";
import type { Dialogs } from "./interface/dialogs.ts";
import type { Menus } from "./interface/menus.ts";
import type { Pages } from "./interface/pages.ts";
import type { Partitions, Schemes } from "./interface/partitions.ts";
import type { Screens, SecretStore, SystemServices } from "./interface/system.ts";
import type { Windows } from "./interface/windows.ts";

export type * from "./interface/application.ts";
export type * from "./interface/channels.ts";
export type * from "./interface/clipboard.ts";
export type * from "./interface/dialogs.ts";
export type * from "./interface/menus.ts";
export type * from "./interface/pages.ts";
export type * from "./interface/partitions.ts";
export type * from "./interface/system.ts";
export type * from "./interface/windows.ts";
export type { Refusable, Unsubscribe } from "./signal.ts";

export interface Platform {
  readonly app: Application;
  readonly windows: Windows;
  readonly pages: Pages;
  readonly channels: Channels;
  readonly dialogs: Dialogs;
  readonly menus: Menus;
  readonly clipboard: Clipboard;
  readonly images: Images;
  readonly schemes: Schemes;
  readonly partitions: Partitions;
  readonly screens: Screens;
  readonly system: SystemServices;
  readonly secrets: SecretStore;
}
