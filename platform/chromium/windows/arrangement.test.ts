/*
 * Checks the order in which an Arrangement passes changes on, with a browser that only records
 * them: what a leftFullScreen listener asks for must follow the change that left the full screen.
 */
import { expect, test } from "vitest";
import type { Browser, OpenedWindow } from "../browser/browser.ts";
import { Arrangement } from "./arrangement.ts";

test("what is asked for on leaving the full screen reaches the browser after the leaving", async () => {
  const asked: unknown[] = [];
  const browser = {
    arrange: async (_: unknown, change: { windowState?: string; left?: number }) =>
      void asked.push(change.windowState ?? change.left),
    boundsOf: async () => undefined,
  } as unknown as Browser;
  const bounds = { x: 0, y: 0, width: 800, height: 600 };
  const window = new Arrangement(browser, Promise.resolve({} as OpenedWindow), bounds);
  window.enter("fullscreen");
  window.leftFullScreen.once(() => {
    window.place({ ...bounds, x: 1920 });
    window.enter("fullscreen");
  });
  window.enter("normal");
  // The second "normal" and 1920 both come from place(), which first returns the window to its
  // normal state.
  await expect.poll(() => asked).toEqual(["fullscreen", "normal", "normal", 1920, "fullscreen"]);
});
