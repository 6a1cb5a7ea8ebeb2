import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import react from "@vitejs/plugin-react";
import { chromium, type Page } from "playwright-core";
import { build, preview } from "vite";
import { findBrowser } from "../../scripts/find-browser.mjs";
import type { TestBridge } from "./bridge.ts";

/** What a page finds in its global scope, for the functions that a test runs there. */
declare global {
  var testBridge: TestBridge;
  var prepare: ((bridge: TestBridge) => void) | undefined;
}

export interface PageOptions {
  /** Nobody is signed in. */
  signedOut?: boolean;
  /** Changes the answers of the start-up. Runs in the page: it can use nothing around it. */
  prepare?: (bridge: TestBridge) => void;
}

/** The page in a real browser, over the example of the main process. */
export interface PageBrowser {
  open(options?: PageOptions): Promise<Page>;
  close(): Promise<void>;
}

/**
 * Builds the page and starts a browser. In development React mounts everything twice and so finds what must happen
 * once; only in production is it as fast as it will be.
 */
export async function pageBrowser(
  mode: "development" | "production" = "development",
): Promise<PageBrowser> {
  const root = fileURLToPath(new URL("..", import.meta.url));
  const common = { configFile: false, root, logLevel: "error" } as const;
  const outDir = await mkdtemp(join(tmpdir(), "tavri-page-"));
  await build({
    ...common,
    plugins: [react()],
    define: { "process.env.NODE_ENV": JSON.stringify(mode) },
    build: {
      outDir,
      minify: mode === "production",
      target: "es2024",
      rolldownOptions: { input: join(root, "testing/index.html") },
    },
  });
  const server = await preview({
    ...common,
    build: { outDir },
    preview: { host: "127.0.0.1", port: 0 },
  });
  const [address] = server.resolvedUrls?.local ?? [];
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    args: process.getuid?.() === 0 ? ["--no-sandbox"] : [],
  });
  return {
    async open({ signedOut, prepare } = {}) {
      const page = await browser.newPage({ viewport: { width: 1360, height: 880 } });
      // It ends a test that hangs: a busy computer must not reach it.
      page.setDefaultTimeout(120_000);
      if (prepare) await page.addInitScript(`globalThis.prepare = ${prepare}`);
      await page.goto(`${address}testing/${signedOut ? "?signed-out" : ""}`);
      await page.waitForSelector("#root > *");
      return page;
    },
    async close() {
      await browser.close();
      await server.close();
      await rm(outDir, { recursive: true });
    },
  };
}
