/** For tests: the desktop shell on a real browser without a screen, and a person who uses it. */
import { mkdtempSync } from "node:fs";
import type { AddressInfo } from "node:net";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { setTimeout as wait } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import {
  type Browser,
  type Page as BrowserPage,
  chromium,
  type Frame,
  type Keyboard,
} from "playwright-core";
import type { PageBridge } from "../../../bridge/define.ts";
import { buildPages } from "../../../scripts/build.ts";
import { findBrowser } from "../../../scripts/find-browser.mjs";
import type { Platform, Window, WindowSettings } from "../../index.ts";
import { chromiumPlatform } from "../index.ts";

const top = fileURLToPath(new URL("../../..", import.meta.url));

export interface RealBrowser {
  readonly platform: Platform;
  /** A folder for the test's files. */
  readonly folder: string;
  /** A page in a new window, loaded from a text. */
  open(html: string, settings?: Partial<WindowSettings>): Promise<Window>;
  /** The window as the person in front of it has it, for real keys and clicks. */
  personAt(window: Pick<Window, "id">): Promise<Person>;
  end(): Promise<void>;
}

export interface Person {
  readonly keyboard: Keyboard;
  /** The window's own page, where dialogs and menus are. */
  readonly window: BrowserPage;
  /** The page in the window that has this title. */
  at(title: string): Promise<Frame>;
}

export async function realBrowser(): Promise<RealBrowser> {
  await buildShell();
  const folder = mkdtempSync(join(tmpdir(), "tavri-browser-"));
  const browser = findBrowser();
  if (!browser) throw new Error("These tests need Chrome, Edge or Chromium.");
  const debugPort = await freePort();
  const platform = chromiumPlatform({
    name: "Tavri",
    version: "1.0.0",
    argv: ["tavri"],
    folders: { application: top, main: folder, resources: folder, userData: join(folder, "data") },
    browser,
    headless: true,
    screens: ["1920x1080", "1280x720"],
    debugPort,
  });
  await platform.app.ready;
  let attached: Browser | undefined;
  return {
    platform,
    folder,
    async open(html, settings = {}) {
      const window = platform.windows.create({ title: "Test", ...settings });
      await window.page.loadHtml(html);
      return window;
    },
    async personAt(window) {
      attached ??= await chromium.connectOverCDP(`http://127.0.0.1:${debugPort}`);
      const [context] = attached.contexts();
      const shown = context?.pages().find(page => page.url().endsWith(`?window=${window.id}`));
      if (!shown) throw new Error("The window is not there.");
      // Otherwise the tool answers the browser's question whether a window may close.
      shown.on("dialog", () => {});
      return {
        keyboard: shown.keyboard,
        window: shown,
        async at(title) {
          for (;;) {
            for (const frame of shown.frames()) {
              if ((await frame.title().catch(() => "")) === title) return frame;
            }
            await wait(20);
          }
        },
      };
    },
    async end() {
      await attached?.close();
      for (const window of platform.windows.all()) window.destroy();
    },
  };
}

/** Test files run side by side; one of them builds. */
export async function buildShell(): Promise<void> {
  const turn = new DatabaseSync(join(top, "node_modules", ".shell-build"), { timeout: 60_000 });
  turn.exec("BEGIN EXCLUSIVE");
  await buildPages({ only: ["shell"], stale: true });
  turn.close();
}

/** A bridge of requests, one for each channel, each under the channel's name. */
export function bridgeOf(...channels: string[]): PageBridge {
  return {
    kind: "test",
    members: Object.fromEntries(
      channels.map(channel => [channel, { kind: "request" as const, channel }]),
    ),
  };
}

function freePort(): Promise<number> {
  return new Promise(resolve => {
    const server = createServer().listen(0, "127.0.0.1", () => {
      const { port } = server.address() as AddressInfo;
      server.close(() => resolve(port));
    });
  });
}
