/**
 * What reaches the application from outside: links of its own scheme, and documents on a command line. The page
 * learns of them at once when its signed-in screens are there, else as soon as these ask.
 */
import { statSync } from "node:fs";
import { resolve } from "node:path";
import type { Page } from "../../../platform/index.ts";
import { answer } from "../../common/channels.ts";
import { extensionOf, kindOfFile } from "../../common/file-types.ts";
import { readSession } from "../../common/session.ts";
import { shell } from "../../common/shell/state.ts";
import { openPathInTab } from "../tabs/open-document.ts";
import { linkAmong, parseDeepLink } from "./deep-link.ts";

let keptLink: string | undefined;
let keptScreen: "telvo" | "zunda" | undefined;
/** The main page, from the moment its signed-in screens ask for what was kept until it loads anew. */
let askingPage: Page | undefined;

/** The channels over which the page takes what was kept for it, each thing once. */
export function registerLinks(): void {
  answer("deeplink:pending", sender => {
    askingPage = sender;
    sender.loadStarted.once(() => {
      if (askingPage === sender) askingPage = undefined;
    });
    const link = keptLink;
    keptLink = undefined;
    return link === undefined ? null : parseDeepLink(link);
  });
  answer("files:pending-telvo", () => takeScreen("telvo"));
  answer("files:pending-zunda", () => takeScreen("zunda"));
}

/** Opens the documents and delivers the link of a command line. The main window must exist. */
export function receiveArguments(argv: readonly string[]): void {
  const link = linkAmong(argv);
  if (link) deliverDeepLink(link);
  openFilesFromArgv(argv);
}

/** Hands a link to the page, now or when it asks. */
export function deliverDeepLink(link: string): void {
  const page = listeningPage();
  if (page) page.send("deeplink", parseDeepLink(link));
  else keptLink = link;
}

/** Opens the documents among the arguments in tabs and brings their screen up. False when none opened. */
function openFilesFromArgv(argv: readonly string[]): boolean {
  const files = argv
    .slice(1)
    .filter(isDocument)
    .map(argument => resolve(argument));
  // All are tried, also after one that does not open.
  if (!files.filter(openPathInTab).length) return false;
  const screen = extensionOf(files.at(-1) ?? "") === "tv3d" ? "zunda" : "telvo";
  const page = listeningPage();
  if (page) page.send(`route:${screen}`);
  else keptScreen = screen;
  return true;
}

function listeningPage(): Page | undefined {
  const page = shell.mainWindow?.page;
  return page && page === askingPage && !page.isDestroyed() && readSession() ? page : undefined;
}

function takeScreen(screen: typeof keptScreen): boolean {
  if (keptScreen !== screen) return false;
  keptScreen = undefined;
  return true;
}

function isDocument(argument: string): boolean {
  if (argument.startsWith("-") || argument.includes("://") || !kindOfFile(argument)) return false;
  try {
    return statSync(argument).isFile();
  } catch {
    return false;
  }
}
