/*
 * Checks two rules on the memory platform: a page reaches only channels that its bridge declares,
 * and one refused close gives up the whole quit.
 */
import { expect, test } from "vitest";
import { mainBridge } from "../../bridge/main.ts";
import { memoryPlatform } from "./index.ts";

test("a page is refused what its kind does not declare", async () => {
  const platform = memoryPlatform();
  platform.channels.handle("auth:status", () => ({
    bytes: new Uint8Array([1]),
    absent: undefined,
  }));
  const main = platform.windows.create({ title: "a", bridge: mainBridge }).page;
  const stranger = platform.windows.create({ title: "b" }).page;
  // `toStrictEqual` tells an undefined member from a missing one, so this also proves that cloning
  // keeps `absent`.
  expect(await platform.channels.ask(main, "auth:status")).toStrictEqual({
    bytes: new Uint8Array([1]),
    absent: undefined,
  });
  await expect(platform.channels.ask(stranger, "auth:status")).rejects.toThrow("may not use");
});

test("a window that refuses to close gives the quit up, and the next quit may pass", () => {
  const { app, windows } = memoryPlatform();
  const window = windows.create({ title: "a" });
  const stop = window.closing.on(event => event.refuse());
  let givenUp = 0;
  app.quitGivenUp.on(() => givenUp++);
  app.quit();
  expect([app.hasQuit, givenUp]).toEqual([false, 1]);
  // Takes the refusing listener off; the same window then closes.
  stop();
  app.quit();
  expect([app.hasQuit, window.page.isDestroyed()]).toEqual([true, true]);
});
