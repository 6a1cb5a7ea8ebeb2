/** Driving the page of a DOCX. */
import { readFileSync } from "node:fs";
import type { Frame, Locator } from "playwright-core";
import { readZip } from "../main/common/archive/zip.ts";
import type { RunningApplication } from "./application.ts";

export interface DocsPage {
  readonly frame: Frame;
  readonly text: Locator;
}

const docsPage = (frame: Frame): DocsPage => ({
  frame,
  text: frame.getByRole("textbox", { name: "Nội dung tài liệu" }),
});

/** Opens a file, or without one a blank document. */
export async function openDocs(app: RunningApplication, path?: string): Promise<DocsPage> {
  return docsPage(await app.openDocument("docs", path));
}

/** The document that `open` makes the application open. */
export async function docsOpenedBy(app: RunningApplication, open: () => Promise<unknown>) {
  return docsPage(await app.inNewTab("docs", open));
}

export async function partOf(path: string, name = "word/document.xml"): Promise<string> {
  return new TextDecoder().decode((await readZip(readFileSync(path))).get(name));
}
