import { spawn } from "node:child_process";
import { mkdirSync, mkdtempSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { fileURLToPath } from "node:url";
import { chromium, type Frame, type Page } from "playwright-core";
import type { MainBridge } from "../bridge/main.ts";
import type { DocumentKind } from "../bridge/records/documents.ts";
import { steadyPointer } from "./steady-pointer.ts";

declare const tavri: MainBridge;

const top = fileURLToPath(new URL("..", import.meta.url));

export interface StartOptions {
  /** The per-user folder; a new one when absent. */
  readonly folder?: string;
  /** An installed program, in place of the start script. */
  readonly program?: string;
  readonly args?: readonly string[];
  readonly env?: Readonly<Record<string, string>>;
}

/** The real application with the local services, without a window on a screen. */
export interface RunningApplication {
  /** What the whole window shows. */
  readonly window: Page;
  /** The main page in it. */
  readonly page: Frame;
  readonly folder: string;
  /** Of the main process. */
  readonly pid: number;
  /** What it has printed so far. */
  output(): string;
  /** Signs in to one of the accounts, and resolves when the conversation shows. */
  signIn(user?: string, password?: string): Promise<void>;
  /** The first step of signing in, for an account that is asked for more. */
  submitPassword(user: string, password?: string): Promise<void>;
  /** All tabs but the first, which is the home. */
  documentTabs(): ReturnType<MainBridge["docTabs"]["list"]>;
  /** The page of a child view, by the beginning of its site's name, once it is there. */
  frame(name: string): Promise<Frame>;
  /** The page of the tab that `open` makes, once it is there. */
  inNewTab(kind: DocumentKind, open: () => Promise<unknown>): Promise<Frame>;
  /** Opens a file, or without one a blank document, and brings it into view. */
  openDocument(kind: DocumentKind, path?: string): Promise<Frame>;
  /** Clicks on the last tab of a kind. One that a script has opened is out of view until then. */
  showTab(kind: DocumentKind): Promise<void>;
  /** Answers the window's question where a file is to be saved. */
  saveAs(path: string): Promise<void>;
  /** Leaves a picture of the window in `.tavri/screenshots`. */
  screenshot(name: string): Promise<void>;
  /** Resolves with the exit code. */
  end(signal?: "SIGTERM" | "SIGKILL"): Promise<number | null>;
}

/** Those that have been started and have not ended. */
export const runningApplications = new Set<RunningApplication>();

/** Starts the application as `npm start` does and attaches to its browser. */
export async function startApplication(options: StartOptions = {}): Promise<RunningApplication> {
  const folder = options.folder ?? mkdtempSync(join(tmpdir(), "tavri-app-"));
  const port = await freePort();
  const program = launch({ ...options, folder }, { TAVRI_DEBUG_PORT: String(port) });
  try {
    return await attachTo(program, port, folder);
  } catch (error) {
    // Nobody else has it in hand. One that failed to start may not heed a request to end.
    const force = setTimeout(() => program.end("SIGKILL"), 5000);
    await program.end();
    clearTimeout(force);
    throw error;
  }
}

async function attachTo(
  program: ReturnType<typeof launch>,
  port: number,
  folder: string,
): Promise<RunningApplication> {
  const eventually = <T>(what: string, look: Parameters<typeof until<T>>[0]) =>
    until(look, () => `${what} did not appear. The application said:\n${program.output()}`);

  await eventually("The application", () => program.output().includes("without a window"));
  const debugging = `http://127.0.0.1:${port}`;
  // A tool that attaches while the window takes its page in can hold the page up for good.
  await eventually("The main page", async () =>
    (
      await fetch(`${debugging}/json`).then(
        reply => reply.text(),
        () => "",
      )
    ).includes("//main-"),
  );
  const browser = await chromium.connectOverCDP(debugging);
  const window = await eventually("The main window", () =>
    browser
      .contexts()
      .flatMap(context => context.pages())
      .find(page => page.url().includes("?window=")),
  );
  // Without a listener the test tool would answer the platform's own dialogs.
  window.on("dialog", () => {});
  steadyPointer(window);
  const frame = (name: string) =>
    eventually(`The page ${name}`, () =>
      window.frames().find(candidate => candidate.url().startsWith(`http://${name}-`)),
    );

  const accounts = program.output().matchAll(/Sign in as (\S+) .*password (\S+)/g);
  const passwords = new Map([...accounts].map(([, user = "", password = ""]) => [user, password]));
  const page = await frame("main");

  async function inNewTab(kind: DocumentKind, open: () => Promise<unknown>): Promise<Frame> {
    const known = window.frames();
    await open();
    return eventually(`A new page of ${kind}`, () =>
      window.frames().find(one => !known.includes(one) && one.url().startsWith(`http://${kind}-`)),
    );
  }

  async function showTab(kind: DocumentKind): Promise<void> {
    if (kind === "threed") return page.getByRole("button", { name: "Zunda", exact: true }).click();
    const tabs = await page.evaluate(() => tavri.docTabs.list());
    const inRail = tabs.filter(tab => tab.kind !== "home" && tab.kind !== "threed");
    await page
      .locator(".rail-open")
      .nth(inRail.findLastIndex(tab => tab.kind === kind))
      .click();
  }

  async function submitPassword(user: string, password = passwords.get(user) ?? "") {
    await page.getByLabel("Tên đăng nhập").fill(user);
    await page.getByLabel("Mật khẩu", { exact: true }).fill(password);
    await page.getByRole("button", { name: "Đăng nhập", exact: true }).click();
  }

  const app: RunningApplication = {
    window,
    page,
    folder,
    frame,
    inNewTab,
    showTab,
    async openDocument(kind, path) {
      const opened = await inNewTab(kind, () =>
        page.evaluate(([kind, path]) => tavri.docTabs.open(kind, path), [kind, path] as const),
      );
      await showTab(kind);
      return opened;
    },
    submitPassword,
    async signIn(user = "lan.nguyen", password) {
      await submitPassword(user, password);
      await page.getByRole("textbox", { name: "Hỏi Pirro" }).waitFor();
    },
    documentTabs: async () => (await page.evaluate(() => tavri.docTabs.list())).slice(1),
    async saveAs(path) {
      await window.getByRole("textbox", { name: "Tên tệp" }).fill(path);
      await window.keyboard.press("Enter");
    },
    async screenshot(name) {
      const pictures = join(top, ".tavri", "screenshots");
      mkdirSync(pictures, { recursive: true });
      await window.screenshot({ path: join(pictures, `${name}.png`) });
    },
    pid: program.pid,
    output: program.output,
    end: program.end,
  };
  runningApplications.add(app);
  void program.exited.then(() => runningApplications.delete(app));
  return app;
}

/** Runs the start script and keeps what it prints. */
export function launch(
  options: StartOptions & { folder: string },
  more: Record<string, string> = {},
) {
  const script = options.program ? [] : [join(top, "scripts", "start.ts")];
  const child = spawn(options.program ?? process.execPath, [...script, ...(options.args ?? [])], {
    env: {
      ...process.env,
      TAVRI_HEADLESS: "1",
      TAVRI_USER_DATA: options.folder,
      // New files go to the documents of a home of its own: what an earlier run has left there raises questions.
      HOME: options.folder,
      ...more,
      ...options.env,
    },
  });
  let output = "";
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding("utf8").on("data", text => {
      output += text;
    });
  }
  const exited = new Promise<number | null>(resolve => child.once("exit", resolve));
  return {
    pid: child.pid ?? 0,
    output: () => output,
    exited,
    end(signal: "SIGTERM" | "SIGKILL" = "SIGTERM") {
      child.kill(signal);
      return exited;
    },
  };
}

/** Looks until there is something to see, for at most a minute. */
export async function until<T>(
  look: () => T | undefined | false | Promise<T | undefined | false>,
  complaint: () => string,
): Promise<T> {
  for (const start = Date.now(); Date.now() - start < 60_000; await wait(50)) {
    const found = await look();
    if (found) return found;
  }
  throw new Error(complaint());
}

function freePort(): Promise<number> {
  return new Promise(resolve => {
    const server = createServer().listen(0, "127.0.0.1", () => {
      const address = server.address();
      server.close(() => resolve(typeof address === "object" && address ? address.port : 0));
    });
  });
}
