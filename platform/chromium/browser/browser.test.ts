/*
 * Drives a real headless browser through one shared Browser, so its state carries over from test
 * to test. A window is recognised by the title its page reports, and a changed `root` means that
 * another process was started.
 */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { findBrowser } from "../../../scripts/find-browser.mjs";
import { eventually } from "../testing/eventually.ts";
import { Browser, type OpenedWindow } from "./browser.ts";

const profile = mkdtempSync(join(tmpdir(), "tavri-browser-"));
const browser = new Browser({ program: findBrowser() ?? "", profile, headless: true });
afterAll(() => browser.close());

const open = (title: string) =>
  browser.openWindow(`data:text/html,<title>${title}</title>`, { width: 400, height: 300 });
const titleOf = ({ session }: OpenedWindow) => eventually(() => session.run("document.title"));

test("dates are typed as in Vietnam, whatever the system speaks", async () => {
  // The text ends the title early and opens an empty one behind the input; document.title reads
  // the first.
  const window = await open("dates</title><input type=date autofocus><title>");
  await titleOf(window).toBe("dates");
  for (const text of "05012027")
    await window.session.send("Input.dispatchKeyEvent", { type: "char", text });
  const value = () => window.session.run("document.querySelector('input').value");
  // 05 is the day and 01 the month; read month first, the same keys would give 2027-05-01.
  await eventually(value).toBe("2027-01-05");
});

test("the browser stays for a window that is on its way when the last one closes", async () => {
  const last = await open("last");
  const { root } = browser;
  await last.session.send("Inspector.enable");
  const next = new Promise<OpenedWindow>((resolve, reject) => {
    last.session.events.on(({ method }) => {
      // `open` registers its address before its first await, so the window is already expected
      // when the old session is detached.
      if (method === "Inspector.detached") open("next").then(resolve, reject);
    });
  });
  browser.closeWindow(last);
  await titleOf(await next).toBe("next");
  expect(browser.root).toBe(root);
});

test("a window that meets a leaving browser starts another", async () => {
  await open("early");
  const { root } = browser;
  const late = open("late");
  // Not awaited: `leaving` is set at once, while "late" is still being opened, so that attempt
  // fails and `#open` tries again.
  void browser.close();
  await titleOf(await late).toBe("late");
  expect(browser.root).not.toBe(root);
});
