/** The slides page of a running application, as its tests and its benchmark use it. */
import { basename } from "node:path";
import type { MainBridge } from "../bridge/main.ts";
import { type RunningApplication, until } from "./application.ts";

declare const tavri: MainBridge;

export type SlidesPage = Awaited<ReturnType<typeof openSlides>>;

/** Opens a deck, or a new one, in a tab of its own. */
export async function openSlides(app: RunningApplication, path?: string) {
  const before = app.window.frames();
  await app.page.evaluate(path => tavri.docTabs.open("slides", path), path);
  await app.page
    .getByRole("button", { name: path ? basename(path) : "Trình chiếu mới" })
    .first()
    .click();
  const page = await until(
    () =>
      app.window
        .frames()
        .find(frame => !before.includes(frame) && frame.url().includes("//slides-")),
    () => "The slides page did not appear.",
  );
  const slide = page.getByRole("application");
  await slide.waitFor();
  const { mouse, keyboard } = app.window;

  /** A place of the slide, which is 1280 wide, on the screen. */
  async function at(x: number, y: number): Promise<[number, number]> {
    const box = (await slide.locator(".sheet").boundingBox()) ?? { x: 0, y: 0, width: 0 };
    return [box.x + (x * box.width) / 1280, box.y + (y * box.width) / 1280];
  }
  return {
    page,
    slide,
    keyboard,
    at,
    /** The lines that the slide in the middle shows. */
    lines: () => slide.locator("svg text").allTextContents(),
    slideCount: () => page.getByRole("listbox").getByRole("option").count(),
    click: async (x: number, y: number) => mouse.click(...(await at(x, y))),
    async drag(x: number, y: number, toX: number, toY: number) {
      await mouse.move(...(await at(x, y)));
      await mouse.down();
      await mouse.move(...(await at(toX, toY)), { steps: 5 });
      await mouse.up();
    },
    /** With `fields`, also fills in its form and applies it. */
    async command(menu: string, name: string, fields?: Record<string, string | true>) {
      await page.getByRole("button", { name: menu, exact: true }).click();
      await page.getByRole("menu").getByText(name).click();
      if (!fields) return;
      const form = page.getByRole("dialog");
      for (const [label, value] of Object.entries(fields)) {
        const field = form.getByLabel(label, { exact: true });
        await (value === true ? field.check() : field.fill(value));
      }
      await form.getByRole("button", { name: "Áp dụng" }).click();
      await form.waitFor({ state: "detached" });
    },
    async save() {
      await page.getByRole("button", { name: "Lưu", exact: true }).click();
      await page.getByText("Đã lưu", { exact: true }).waitFor();
    },
  };
}
