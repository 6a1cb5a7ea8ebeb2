import type { Browser } from "./browser/browser.ts";
import type { ChromiumChannels } from "./channels/channels.ts";
import type { FrameGuards } from "./frames/frame-guard.ts";
import type { ChromiumPage } from "./frames/page.ts";
import type { Language } from "./page/contract.ts";
import type { ChromiumSchemes } from "./sites/schemes.ts";
import type { SiteServer } from "./sites/site-server.ts";
import type { ChromiumPartitions } from "./system/partitions.ts";
import type { fileQuestions } from "./windows/file-questions.ts";
import type { ChromiumMenus } from "./windows/menus.ts";
import type { ChromiumTheme } from "./windows/theme.ts";
import type { ChromiumWindow } from "./windows/window.ts";

/** What the parts of one running platform share. */
export interface Core {
  readonly sites: SiteServer;
  readonly browser: Browser;
  readonly channels: ChromiumChannels;
  readonly guards: FrameGuards;
  readonly menus: ChromiumMenus;
  readonly partitions: ChromiumPartitions;
  readonly schemes: ChromiumSchemes;
  /** The language of the dialogs and menus. */
  readonly language: () => Language;
  readonly questions: ReturnType<typeof fileQuestions>;
  readonly theme: ChromiumTheme;
  /** The pages that exist, in the order in which they were made. */
  readonly pages: Map<number, ChromiumPage>;
  /** The open windows, likewise. */
  readonly windows: Map<number, ChromiumWindow>;
  /** What has the keyboard: a window, and in it a page unless a dialog or menu of the window has it. */
  focus: { readonly window: ChromiumWindow; readonly page?: ChromiumPage } | undefined;
  /** When the user last pressed anything. */
  lastPress: number;
  /** The site of the page that every window shows around its pages. */
  readonly shellHost: string;
}
