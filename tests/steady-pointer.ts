/**
 * The browser hands the mouse to a frame by the picture that it has drawn last. Right after a dialog or a frame has
 * come or gone that is the wrong one, and a test is faster than any hand. So a click waits until the pointer has arrived.
 */
import { setTimeout as wait } from "node:timers/promises";
import type { Locator, Page } from "playwright-core";

type Options = Parameters<Locator["dblclick"]>[0];

const mostTries = 100;
let isSteady = false;

/** So many frames after a picture was taken, the browser knows again where everything lies. */
const framesToSettle = 4;

/** From now on, for every locator of this process, and for the window's own mouse after a picture of it. */
export function steadyPointer(window: Page): void {
  const take = window.screenshot;
  window.screenshot = async options => {
    const picture = await take.call(window, options);
    await window.evaluate(`new Promise(resolve => {
      let left = ${framesToSettle};
      const next = () => (left-- ? requestAnimationFrame(next) : resolve());
      next();
    })`);
    return picture;
  };
  if (isSteady) return;
  isSteady = true;
  const locators: Locator = Object.getPrototypeOf(window.locator("body"));
  for (const name of ["click", "dblclick"] as const) {
    const press = locators[name];
    locators[name] = async function (options?: Options) {
      if (!options?.force) await arrive(this, options);
      return press.call(this, options);
    };
  }
}

async function arrive(target: Locator, { position, timeout }: Options = {}): Promise<void> {
  for (let tries = 0; tries < mostTries; tries++, await wait(20)) {
    await target.hover({ ...(position && { position }), ...(timeout && { timeout }) });
    if (await target.evaluate(element => element.matches(":hover"))) return;
  }
}
