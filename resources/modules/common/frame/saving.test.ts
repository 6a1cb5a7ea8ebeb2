// @vitest-environment jsdom
import { act, createElement } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import { notices, useNotices } from "../notices.ts";
import { type SavedDocument, useSaving } from "./saving.ts";

/** The main process: it asks the page to save before its tab closes, and is told how that went. */
const host = vi.hoisted(() => {
  // Mocks where a test reads the calls; the other two do nothing, but `useSaving` calls them as
  // soon as it is mounted.
  const closing = { onSaveRequest: vi.fn(), saved: vi.fn(), onSettleRequest() {}, settled() {} };
  const tavri = { language: async () => "vi", places: { saveWaiting() {} }, closing };
  // Has to be there before the imports run, hence `vi.hoisted`: `host.ts` reads `tavri` and
  // `language.ts` awaits the language while they load.
  Object.assign(globalThis, { tavri, IS_REACT_ACT_ENVIRONMENT: true });
  return closing;
});

/**
 * Renders nothing but the told texts, so the page's `textContent` can be compared whole.
 */
function Page(document: SavedDocument) {
  useSaving(document);
  return useNotices()
    .map(({ text }) => text)
    .join(" | ");
}

async function pageOf(document: SavedDocument) {
  const place = window.document.createElement("div");
  const root = createRoot(place);
  onTestFinished(() => act(() => root.unmount()));
  await act(async () => root.render(createElement(Page, document)));
  return place;
}
/**
 * Calls the handler that the page mounted last has registered, as the host does before closing.
 * `act` waits for its promise, so `saved` has been called by then.
 */
const save = () => act(host.onSaveRequest.mock.lastCall?.[0]);

// The last row shows why `isDirty` is asked after the write: `write` gives true, yet `true &&
// !true` tells the host false.
test.each<[what: string, write: SavedDocument["write"], isDirty: boolean, isSaved: boolean]>([
  ["is written", async () => true, false, true],
  ["cannot be written", () => Promise.reject(new Error("ENOSPC")), false, false],
  ["is kept back by the user", async () => false, false, false],
  ["is typed in meanwhile", async () => true, true, false],
])("before its tab closes, a document that %s", async (_, write, isDirty, isSaved) => {
  await pageOf({ write, isDirty: () => isDirty });
  await save();
  expect(host.saved.mock.lastCall).toEqual([isSaved]);
  // Notices outlive the page, and the failure of the second row would show in later tests.
  notices.clear("problem");
});

const copy = () => notices.lasting({ kind: "problem", text: "copy" });
const note = () => notices.note("note");
const problem = () => notices.problem("problem");
const done = () => notices.done("done");
const aWhile = () => vi.advanceTimersByTimeAsync(5000);
/**
 * Gives a function, so that the event is sent when its step comes and not while the table is
 * built.
 */
const type = (inputType: string) => () =>
  dispatchEvent(new InputEvent("beforeinput", { inputType }));
const letter = type("insertText");

// The steps of a row run in order on one page, and `told` is all that is left. In the fifth,
// "next" takes the place of "problem" and "note" goes, while the lasting "copy" stays: "copy |
// next".
test.each<[what: string, tell: (() => unknown)[], told: string]>([
  ["a save after what has become of her words", [copy, save], "copy"],
  ["a save after another failure", [problem, save], "problem"],
  ["something that passes after a failure", [problem, note], "problem | note"],
  ["two things that pass", [note, () => notices.note("next")], "next"],
  ["a failure after all else", [copy, problem, note, () => notices.problem("next")], "copy | next"],
  ["the same once more", [copy, note, copy], "copy"],
  [
    "a letter and an edit while she reads what is done",
    [done, letter, () => notices.clear("note")],
    "done",
  ],
  ["a letter once she has read it", [done, aWhile, letter], ""],
  ["a letter of an input method then", [done, aWhile, type("insertCompositionText")], ""],
  ["a letter deleted then", [done, aWhile, type("deleteContentBackward")], "done"],
  ["a letter long after a hint", [note, aWhile, letter], "note"],
])("what is told after %s", async (_, tell, told) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  vi.spyOn(window.document, "hasFocus").mockReturnValue(true);
  const page = await pageOf({ write: async () => true, isDirty: () => false });
  // One `act` for each step, so that the page has rendered before the next one.
  for (const one of tell) await act(async () => void (await one()));
  expect(page.textContent).toBe(told);
  await act(async () => {
    // Telling the same text again adds no second notice, so `copy()` serves to get hold of the
    // lasting one.
    notices.clear(copy());
    for (const kind of ["problem", "note"] as const) notices.clear(kind);
  });
  expect(page.textContent).toBe("");
});

test("a save takes away what the one before has told", async () => {
  // Only the first write fails; later calls fall back to the function that gives true.
  const write = vi.fn(async () => true).mockRejectedValueOnce(new Error("ENOSPC"));
  const page = await pageOf({ write, isDirty: () => false });
  await save();
  expect(page.textContent).toContain("Chưa lưu được");
  await save();
  expect(page.textContent).toBe("");
});
