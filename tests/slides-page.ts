import type { RunningApplication } from "./application.ts";

export type SlidesPage = Awaited<ReturnType<typeof openSlides>>;

/** Opens a deck, or a new one, in a tab of its own. */
export async function openSlides(app: RunningApplication, path?: string) {
  const page = await app.openDocument("slides", path);
  const slide = page.getByRole("application");
  await slide.waitFor();
  const { mouse, keyboard } = app.window;

  /** A place of the slide, which is 1280 wide, on the screen. */
  async function at(x: number, y: number): Promise<[number, number]> {
    const sheet = await slide.locator(".sheet").elementHandle();
    // A notice that comes or goes moves the slide.
    await sheet?.waitForElementState("stable");
    const box = (await sheet?.boundingBox()) ?? { x: 0, y: 0, width: 0 };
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
  };
}
