/** Driving the page of a DOCX. */
import { readFileSync } from "node:fs";
import type { Frame, Locator } from "playwright-core";
import type { MainBridge } from "../bridge/main.ts";
import { readZip } from "../main/common/zip.ts";
import { type RunningApplication, until } from "./application.ts";

declare const tavri: MainBridge;

export interface DocsPage {
  readonly frame: Frame;
  readonly text: Locator;
  /** Chooses a command from one of the page's menus. */
  choose(menu: string, command: string): Promise<void>;
  /** Fills the open form by the labels of its fields, and applies it. */
  apply(values: Readonly<Record<string, string>>): Promise<void>;
  save(): Promise<void>;
}

const taken = new WeakSet<Frame>();

/** The next page of a document that appears. */
export async function nextDocsPage(app: RunningApplication): Promise<DocsPage> {
  const frame = await until(
    () => app.window.frames().find(one => one.url().startsWith("http://docs-") && !taken.has(one)),
    () => "No document has opened.",
  );
  taken.add(frame);
  const dialog = frame.getByRole("dialog");
  return {
    frame,
    text: frame.getByRole("textbox", { name: "Nội dung tài liệu" }),
    async choose(menu, command) {
      await frame.getByRole("button", { name: menu, exact: true }).click();
      await frame.locator(".menu").getByText(command).first().click();
    },
    async apply(values) {
      for (const [label, value] of Object.entries(values)) {
        const field = dialog.getByLabel(label).first();
        if ((await field.evaluate(({ tagName }) => tagName)) === "SELECT")
          await field.selectOption(value);
        else await field.fill(value);
      }
      await dialog.getByRole("button", { name: "Áp dụng" }).click();
      await dialog.waitFor({ state: "detached" });
    },
    async save() {
      await frame.getByRole("button", { name: "Lưu", exact: true }).click();
      await frame.getByText("Đã lưu", { exact: true }).waitFor();
    },
  };
}

/** Opens a file, or without one a blank document. */
export async function openDocs(app: RunningApplication, path?: string): Promise<DocsPage> {
  await app.page.evaluate(path => tavri.docTabs.open("docs", path), path);
  const page = await nextDocsPage(app);
  await showDocuments(app);
  return page;
}

/** A tab that was opened by a script comes into view with the first click on it. */
async function showDocuments(app: RunningApplication): Promise<void> {
  const { title = "" } =
    (await app.page.evaluate(() => tavri.docTabs.list())).find(({ active }) => active) ?? {};
  await app.page.getByText(title.slice(0, 8)).last().click();
}

export async function partOf(path: string, name = "word/document.xml"): Promise<string> {
  return new TextDecoder().decode((await readZip(readFileSync(path))).get(name));
}
