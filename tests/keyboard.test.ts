/** Which document, or the conversation, gets what is typed: a press decides it, never a page that is busy with itself. */
import type { Frame } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { DocumentKind } from "../bridge/records/documents.ts";
import { type RunningApplication, startApplication } from "./application.ts";
import { button, choose, showsSaved, showsUnsaved } from "./frame.ts";
import { kinds, openNew } from "./six-kinds.ts";

let app: RunningApplication;
beforeAll(async () => {
  app = await startApplication();
  await app.signIn();
});
afterAll(() => app.end("SIGKILL"));

const question = () => app.page.getByRole("textbox", { name: "Hỏi Pirro" });

/** Where a click alone lets the user write, what is written, and the key that ends it. */
interface Place {
  prepare?(page: Frame): Promise<unknown>;
  readonly at: string;
  readonly keys: readonly string[];
  readonly shows: string;
}
const places: Readonly<Record<DocumentKind, Place>> = {
  docs: { at: "[aria-label='Nội dung tài liệu']", keys: ["q"], shows: "q" },
  sheets: { at: "[role=grid]", keys: ["q", "Enter"], shows: "q" },
  slides: { at: "[aria-label='Ghi chú cho người trình bày']", keys: ["q"], shows: "q" },
  pdf: {
    prepare: page => button(page, "Sửa và thêm chữ").click(),
    at: ".sheet",
    keys: ["q", "Enter"],
    shows: "q",
  },
  markdown: { at: "[aria-label='Nội dung Markdown']", keys: ["q"], shows: "q" },
  threed: {
    prepare: page => choose(page, "Thêm", "Hình cầu"),
    at: "canvas",
    keys: ["Control+a", "Control+d"],
    shows: "Hình cầuHình cầu",
  },
};

test.each(kinds)("after the conversation a click is enough to go on in $kind", async kind => {
  const { keyboard } = app.window;
  const { prepare, at, keys, shows } = places[kind.kind];
  const page = await openNew(app, kind, "Nháp");
  await prepare?.(page);
  await question().fill("");
  await question().click();
  await keyboard.type("hỏi");
  await page.locator(at).first().click();
  for (const key of keys) await keyboard.press(key);
  await showsUnsaved(page);
  await expect.poll(() => kind.read(page)).toContain(shows);

  // Saving is for the document in front; what is typed stays where the caret is.
  await question().click();
  await keyboard.press("Control+s");
  if (kind.kind === "threed")
    await app.window.getByRole("dialog").getByText("Lưu", { exact: true }).click();
  await showsSaved(page);
  await keyboard.type(" tiếp");
  expect(await question().inputValue()).toBe("hỏi tiếp");
});
