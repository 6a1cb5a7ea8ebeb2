/** For tests: the desktop shell on a real browser without a screen, and a person who uses it. */
import { mkdtempSync } from "node:fs";
import type { AddressInfo } from "node:net";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { type Browser, chromium } from "playwright-core";
import type { PageBridge } from "../../bridge/define.ts";
import { buildPages } from "../../scripts/build.ts";
import { findBrowser } from "../../scripts/find-browser.mjs";
import type { Platform, WindowSettings } from "../index.ts";
import { chromiumPlatform } from "./index.ts";

const top = fileURLToPath(new URL("../..", import.meta.url));

export interface RealBrowser {
  readonly platform: Platform;
  /** A folder for the test's files. */
  readonly folder: string;
  /** A page in a new window, loaded from a text. */
  open(html: string, settings?: Partial<WindowSettings>): Promise<import("../index.ts").Window>;
  /** The person's side: real keys and clicks. */
  person(): Promise<Browser>;
}

export async function realBrowser(): Promise<RealBrowser> {
  await buildPages({ only: ["shell"], stale: true });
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
    debugPort,
  });
  await platform.app.ready;
  return {
    platform,
    folder,
    async open(html, settings = {}) {
      const window = platform.windows.create({ title: "Test", ...settings });
      await window.page.loadHtml(html);
      return window;
    },
    person: () => chromium.connectOverCDP(`http://127.0.0.1:${debugPort}`),
  };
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
