/**
 * What reaches the application from outside: links of its own scheme, and documents on a command line. The page
 * learns of them at once when its signed-in screens are there, else as soon as these ask.
 */
import { statSync } from "node:fs";
import { basename, resolve } from "node:path";
import type { Page } from "../../../platform/index.ts";
import { attempt } from "../../common/attempt.ts";
import { answer } from "../../common/channels.ts";
import { extensionOf, kindOfFile } from "../../common/file-types.ts";
import { readSession } from "../../common/session.ts";
import { shell } from "../../common/shell/state.ts";
import { showNotice } from "../tabs/notices.ts";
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

/** Opens the documents among the arguments in tabs and brings their screen up. Tells of other files why they do not open. */
function openFilesFromArgv(argv: readonly string[]): void {
  const named = argv.slice(1).filter(word => !word.startsWith("-") && !word.includes("://"));
  for (const path of named) if (!isDocument(path)) tellUnopened(path);
  const files = named.filter(isDocument).map(path => resolve(path));
  // All are tried, also after one that does not open.
  if (!files.filter(file => openPathInTab(file, { fromOutside: true })).length) return;
  const screen = extensionOf(files.at(-1) ?? "") === "tv3d" ? "zunda" : "telvo";
  const page = listeningPage();
  if (page) page.send(`route:${screen}`);
  else keptScreen = screen;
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

const isFile = (path: string) => !!attempt(() => statSync(path).isFile());
const isDocument = (path: string) => kindOfFile(path) !== undefined && isFile(path);

function tellUnopened(path: string): void {
  showNotice({
    kind: "warning",
    title: "Chưa mở được tệp",
    message: isFile(path)
      ? `Tavri không mở được loại tệp của ${basename(path)}`
      : `Không có tệp ${path}`,
    detail: isFile(path)
      ? "Tavri mở tệp Word, Excel, PowerPoint, PDF, Markdown và dự án 3D. Mô hình 3D (GLB, OBJ, STL…) thêm được vào một dự án trong Zunda, bằng lệnh “Mô hình từ máy…”."
      : "Tệp đã được chuyển đi, đổi tên hoặc xoá.",
    button: "Đã hiểu",
  });
}
