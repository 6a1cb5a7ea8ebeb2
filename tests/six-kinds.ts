/** The six kinds of documents: how a few words get into each, and where they show. */
import type { Frame, Locator } from "playwright-core";
import type { MainBridge } from "../bridge/main.ts";
import type { DocumentKind } from "../bridge/records/documents.ts";
import type { RunningApplication } from "./application.ts";
import { button, choose, showsUnsaved } from "./frame.ts";

declare const tavri: MainBridge;

export interface Kind {
  readonly kind: DocumentKind;
  readonly extension: string;
  /** Gives the keyboard to the place where the words go. */
  begin(page: Frame): Promise<unknown>;
  /** The key that ends the writing, where one is needed. */
  readonly end?: string;
  /** Everything that shows in that place. */
  read(page: Frame): Promise<string>;
}

const textOf = async (place: Locator) => (await place.allTextContents()).join("");
const text = (page: Frame) => page.getByRole("textbox", { name: "Nội dung tài liệu" });
const notes = (page: Frame) => page.getByLabel("Ghi chú cho người trình bày");
const source = (page: Frame) => page.getByLabel("Nội dung Markdown");

let pdfLines = 0;

export const kinds: readonly Kind[] = [
  {
    kind: "docs",
    extension: "docx",
    begin: page => text(page).click(),
    read: page => textOf(text(page)),
  },
  {
    kind: "sheets",
    extension: "xlsx",
    async begin(page) {
      await page.getByLabel("Địa chỉ ô").fill("B2");
      await page.getByLabel("Địa chỉ ô").press("Enter");
      await page.page().keyboard.press("F2");
    },
    end: "Enter",
    read: page => textOf(page.getByRole("gridcell")),
  },
  {
    kind: "slides",
    extension: "pptx",
    begin: page => notes(page).click(),
    end: "Shift+Tab",
    read: page => notes(page).inputValue(),
  },
  {
    kind: "pdf",
    extension: "pdf",
    async begin(page) {
      await page.locator(".sheet canvas").first().waitFor();
      const tool = button(page, "Sửa và thêm chữ");
      if ((await tool.getAttribute("aria-pressed")) !== "true") await tool.click();
      await page.locator(".sheet").click({ position: { x: 60, y: 60 * ++pdfLines } });
      await page.getByLabel("Chữ đang sửa").click();
    },
    end: "Escape",
    read: page => textOf(page.locator(".sheet")),
  },
  {
    kind: "markdown",
    extension: "md",
    begin: page => source(page).click(),
    read: page => source(page).inputValue(),
  },
  {
    kind: "threed",
    extension: "tv3d",
    async begin(page) {
      await choose(page, "Thêm", "Hình cầu");
      await choose(page, "Vật thể", "Đổi tên…");
      await page.getByRole("dialog").getByLabel("Tên", { exact: true }).fill("");
    },
    end: "Enter",
    read: page => textOf(page.getByRole("complementary")),
  },
];

/** Opens a blank document that has a file, where its kind has such. */
export async function openNew(app: RunningApplication, { kind }: Kind, name: string) {
  if (kind === "threed") return app.openDocument(kind);
  const page = await app.inNewTab(kind, () =>
    app.page.evaluate(([kind, name]) => tavri.docTabs.moi(kind, name), [kind, name] as const),
  );
  await app.showTab(kind);
  return page;
}

/** Types the words, or with `keys` presses those in their place. */
export async function write(page: Frame, { begin, end }: Kind, what: string | { keys: string }) {
  const { keyboard } = page.page();
  await begin(page);
  await (typeof what === "string" ? keyboard.type(what) : keyboard.press(what.keys));
  if (end) await keyboard.press(end);
  await showsUnsaved(page);
}
