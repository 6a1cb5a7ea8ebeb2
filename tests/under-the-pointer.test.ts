/** What lies under the pointer stays there: a second click meant for it would change something else. */
import type { Frame, Locator } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { DocumentKind } from "../bridge/records/documents.ts";
import { type RunningApplication, startApplication } from "./application.ts";
import { type Kind, kinds, openNew, write } from "./six-kinds.ts";

let app: RunningApplication;
beforeAll(async () => {
  app = await startApplication();
  await app.signIn();
});
// A quit would ask about what is not saved.
afterAll(() => app.end("SIGKILL"));

/**
 * The element that holds the content of each kind. The Record makes a new kind a type error until
 * it has a selector here.
 */
const contents: Readonly<Record<DocumentKind, string>> = {
  docs: ".desk",
  sheets: "[role=grid]",
  slides: ".canvas",
  pdf: ".pages",
  markdown: "textarea",
  threed: "canvas",
};

/** Where the document begins, and the last of the tools, which the widths of all others move. */
function placesIn(page: Frame, content: string): Promise<unknown> {
  // Runs in the page as text, so the selector is put in as a quoted literal. A selector that finds
  // nothing throws, and cannot pass for a place that did not move.
  return page.evaluate(`[${JSON.stringify(content)}, ".document-tools > :last-child"].map(place => {
    const { x, y } = document.querySelector(place).getBoundingClientRect();
    return { x, y };
  })`);
}

test.each(kinds)(
  "nothing that is typed, selected or told moves a document of $kind",
  async kind => {
    const page = await openNew(app, kind, "Yên");
    await write(page, kind, "abc");
    const now = () => placesIn(page, contents[kind.kind]);
    // Taken with the text already in, and compared again after each choice and after the notice.
    const before = await now();
    for (const choice of await page.locator(".tool-choice:enabled").all())
      for (const end of ["first", "last"] as const) {
        await choice.click();
        await page.getByRole("menu").locator("button")[end]().click();
        // The place is measured once the menu is gone.
        await page.getByRole("menu").waitFor({ state: "detached" });
        expect(await now()).toEqual(before);
      }
    // An unhandled error is what makes the page show a notice. `void` keeps the evaluation from
    // waiting for the promise and failing itself.
    await page.evaluate("void Promise.reject(new Error())");
    await page.getByRole("alert").waitFor();
    expect(await now()).toEqual(before);
  },
);

test("what is told gives way to the selected cell", async () => {
  const page = await openNew(app, kinds[1] as Kind, "Bảng");
  await page.locator(".grid").click({ position: { x: 100, y: 30 } });
  await page.evaluate("void Promise.reject(new Error())");
  const [notice, cell] = [page.getByRole("alert"), page.getByLabel("Nội dung ô")];
  const place = async (element: Locator) =>
    (await element.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  // Kept from before the cell moves, because the notice is expected to leave this place.
  const first = await place(notice);
  // Walks the selection to the right until its left edge reaches that of the notice.
  while ((await place(cell)).x < first.x) await app.window.keyboard.press("ArrowRight");
  // The cell begins above the lower edge of the notice, so the two would meet. With a notice at 10
  // that is 40 high, the cell begins above 50, and the notice must then move below 50.
  expect((await place(cell)).y).toBeLessThan(first.y + first.height);
  await expect.poll(async () => (await place(notice)).y).toBeGreaterThan(first.y + first.height);
});
