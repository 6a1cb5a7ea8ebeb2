/** The desktop shell on the user's own Chrome, Edge or Chromium, driven over its debugging pipe. */
import { basename, join } from "node:path";
import type { Platform } from "../index.ts";
import { type ApplicationSettings, ChromiumApplication } from "./application.ts";
import { Browser } from "./browser/browser.ts";
import { ChromiumChannels } from "./channels/channels.ts";
import type { Core } from "./core.ts";
import { FrameGuards } from "./frames/frame-guard.ts";
import { ChromiumPages } from "./frames/pages.ts";
import type { Language } from "./page/contract.ts";
import { text } from "./page/texts.ts";
import { ChromiumSchemes } from "./sites/schemes.ts";
import { answerFile, SiteServer } from "./sites/site-server.ts";
import { ChromiumClipboard } from "./system/clipboard.ts";
import { ChromiumImages } from "./system/images.ts";
import { ChromiumPartitions } from "./system/partitions.ts";
import { ChromiumScreens } from "./system/screens.ts";
import { KeyringSecrets } from "./system/secret-store.ts";
import { ChromiumSystem } from "./system/system.ts";
import { ChromiumDialogs } from "./windows/dialogs.ts";
import { fileQuestions } from "./windows/file-questions.ts";
import { ChromiumMenus } from "./windows/menus.ts";
import { ChromiumTheme } from "./windows/theme.ts";
import { ChromiumWindows } from "./windows/windows.ts";

export interface ChromiumOptions extends ApplicationSettings {
  /** The program of Chrome, Edge or Chromium. */
  readonly browser: string;
  /** Without windows on a screen. */
  readonly headless?: boolean;
  /** The screens that it then makes believe, side by side, like "1920x1080". */
  readonly screens?: readonly string[];
  /** Opens Chromium's own debugging port, so that a developer's or a test's tool can attach. */
  readonly debugPort?: number;
  /** The language of the dialogs and menus, asked for each time; Vietnamese when absent. */
  readonly language?: () => Language;
}

export function chromiumPlatform(options: ChromiumOptions): Platform {
  const { userData, application } = options.folders;
  const { language = () => "vi" } = options;
  const guards = new FrameGuards();
  const windows = new Map();
  const theme = new ChromiumTheme(windows);
  const secrets = new KeyringSecrets(options.name);
  const core: Core = {
    sites: new SiteServer(),
    browser: new Browser({
      program: options.browser,
      profile: join(userData, "browser"),
      headless: options.headless === true,
      screens: options.screens,
      debugPort: options.debugPort,
    }),
    channels: new ChromiumChannels(),
    guards,
    menus: new ChromiumMenus(guards, language, () => app.quit()),
    partitions: new ChromiumPartitions(userData, `${options.name}/${options.version}`, secrets),
    schemes: new ChromiumSchemes(),
    questions: fileQuestions(language),
    language,
    theme,
    pages: new Map(),
    windows,
    focus: undefined,
    lastPress: 0,
    shellHost: `${options.name.toLowerCase()}.localhost`,
  };
  const shellFolder = join(application, "dist", "shell");
  core.sites.add(core.shellHost, {
    answer(path, request, response) {
      // In a frame it would be one with the window around it.
      response.setHeader("Content-Security-Policy", "frame-ancestors 'none'");
      return answerFile(shellFolder, path, request, response);
    },
  });
  const app = new ChromiumApplication(core, options);
  const pages = new ChromiumPages(core);
  const images = new ChromiumImages(pages);
  const system = new ChromiumSystem(core, options);
  core.browser.downloaded.on(path =>
    system.notifications.show(text(language(), "downloads"), basename(path)),
  );
  return {
    app,
    windows: new ChromiumWindows(core, app.allWindowsClosed),
    pages,
    channels: core.channels,
    dialogs: new ChromiumDialogs(core, app),
    menus: core.menus,
    clipboard: new ChromiumClipboard(core),
    images,
    schemes: core.schemes,
    partitions: core.partitions,
    screens: new ChromiumScreens(core, images),
    system,
    secrets,
  };
}
