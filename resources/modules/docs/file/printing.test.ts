// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import type { DocumentFile } from "./document-file.ts";
import { print } from "./printing.ts";

/** The page as the printer finds it. */
const found = vi.hoisted(() => {
  const found: unknown[] = [];
  const print = async () => {
    // Looks only after a timer, which gives a second print time to add its own pages if it did not
    // wait.
    await new Promise(resolve => setTimeout(resolve));
    found.push([document.title, document.querySelectorAll(".printed").length]);
    return {};
  };
  Object.assign(globalThis, { tavri: { language: async () => "vi", printing: { print } } });
  return found;
});

test("of two that print at once, each has its own pages alone, under the document's name", async () => {
  const [paper, text, sheets] = ["div", "div", "div"].map(name => document.createElement(name));
  const layout = { pages: [], paper, text, sheets, resting: { showAll() {} }, follow() {} };
  const editor = { layout, settled: async () => {} };
  const file = { editor, suggestTitle: () => "Kế hoạch" } as unknown as DocumentFile;
  document.title = "Văn bản";
  // Both are started before either has finished, so only the queue inside `printed` keeps them
  // apart.
  await Promise.all([print(file), print(file)]);
  expect(found).toEqual([
    ["Kế hoạch", 1],
    ["Kế hoạch", 1],
  ]);
  // Each turn reads the title as it begins: the second finds "Văn bản", put back by the first, and
  // not "Kế hoạch".
  expect(document.title).toBe("Văn bản");
});
