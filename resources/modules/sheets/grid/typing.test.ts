// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import { Session } from "../session.ts";
import { inputAt } from "../workbook/cell-texts.ts";
import { at, openBook, range } from "../workbook/testing.ts";
import { typeInto } from "../workbook/writing.ts";
import { commitDraft, editActiveCell, retype } from "./typing.ts";

/**
 * Hoisted so that it runs before the imports: tavri.ts takes `tavri` off globalThis once, as it
 * loads.
 */
const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  class OffscreenCanvas {
    /**
     * Rulers in text-measure.ts take their context from an OffscreenCanvas, which jsdom lacks.
     */
    getContext = () => ({ measureText: () => ({ width: 0 }) });
  }
  return Object.assign(globalThis, { tavri, OffscreenCanvas }).tavri;
});

test.each([
  ["left as it was", [], "9"],
  ["corrected", ["7"], "7"],
  ["typed back to what it said", ["7", "8"], "8"],
])("a cell is opened, gets another mark meanwhile, and is %s", async (_, typed, mark) => {
  const session = new Session(await openBook(host, { "6A": { A1: 8 } }));
  const change = (text?: string) =>
    session.changeCells(
      (sheet, _, book) => (text ? typeInto(book, sheet, at("A1"), text) : sheet),
      range("A1"),
    );
  editActiveCell(session);
  await change("9");
  // A retyped draft has no `given`, so even "8", the text the cell opened with, counts as an entry
  // and replaces the 9. Without retyping, the draft still equals `given`, and commitDraft leaves
  // the 9 there.
  for (const text of typed) retype(session, text, false);
  commitDraft(session);
  // Nothing, in the turn after that.
  await change();
  expect(inputAt(session.book, session.sheet, at("A1"))).toBe(mark);
});
