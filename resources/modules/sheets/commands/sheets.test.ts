// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import type { Command } from "../../common/index.ts";
import { commitDraft } from "../grid/typing.ts";
import { Session } from "../session.ts";
import { at, openBook } from "../workbook/testing.ts";
import { sheetCommands } from "./sheets.ts";

/**
 * Hoisted so that the globals stand before the imported modules run. The language is Vietnamese,
 * which is why the tests look for "Trang3" and "Nhân bản".
 */
const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  class OffscreenCanvas {
    getContext = () => ({ measureText: () => ({ width: 0 }) });
  }
  return Object.assign(globalThis, { tavri, OffscreenCanvas }).tavri;
});

test("a new sheet shows before its file is tried, and one that is refused gives way to the sheet before", async () => {
  const session = new Session(await openBook(host, { "6A": { A1: 1 }, "6B": { A1: 1 } }));
  // Starting from the second sheet shows that the way back leads to the sheet before, not merely
  // to the first one.
  const [, second] = session.book.sheets;
  session.showSheet(second?.id ?? "");
  // The trial is held open by this promise, so the new sheet can be seen in front before the
  // refusal arrives.
  const tried = Promise.withResolvers<object>();
  Object.assign(host.workbook, { try: () => tried.promise });
  const adding = sheetCommands(session).add.run({});
  await vi.waitFor(() => expect(session.sheet.name).toBe("Trang3"));
  tried.resolve({ refusal: "Too large", code: "TOO_LARGE" });
  await expect(adding).rejects.toThrow();
  expect(session.sheet.name).toBe("6B");
});

test("a copied sheet is shown where the user was in the other", async () => {
  const session = new Session(await openBook(host, { "6A": { A1: 1 } }));
  session.select(at("B7"));
  const copy = sheetCommands(session).entries.find(
    entry => typeof entry === "object" && "label" in entry && entry.label === "Nhân bản",
  ) as Command;
  await copy.run({});
  // The copy is shown from a timer, so the test waits for it and does not rely on run alone.
  await vi.waitFor(() => expect(session.sheet.name).toBe("6A (2)"));
  expect(session.selection.active).toEqual(at("B7"));
});

test("a text that its cell refuses does not go along to a new sheet", async () => {
  const layout = { sheetProtection: { protected: true, hasPassword: false } };
  const book = await openBook(host, { "6A": { A1: 1 } }, {}, layout);
  const session = new Session(book);
  session.setDraft({ text: "75", isFresh: true });
  commitDraft(session);
  await sheetCommands(session).add.run({});
  // Lets the timer that would show the new sheet fire. The sheet is added all the same, hence two
  // sheets, but the refused "75" keeps the first in front.
  await new Promise(resolve => setTimeout(resolve));
  expect([session.book.sheets.length, session.sheet.name, session.draft?.text]).toEqual([
    2,
    "6A",
    "75",
  ]);
});
