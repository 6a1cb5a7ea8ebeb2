/*
 * Checks that what is read late lands at the place kept for it, while typing and other landings
 * shift the text. A bare object with a state and a dispatch stands in for the view, and the plugin
 * in that state moves the kept places with each change. Promises resolved by hand decide which
 * reading ends first.
 */
import { EditorState, TextSelection, type Transaction } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import { expect, test, vi } from "vitest";
import { p, say, smallDocx } from "../../../../main/docx/testing.ts";
import { readSource } from "../model/source.ts";
import { keepPlace, land, landingPlaces } from "./landing.ts";

// Hoisted, so that the global is there before the imported modules run.
vi.hoisted(() => Object.assign(globalThis, { tavri: { language: async () => "vi" } }));

/** With "Lớp ", of which the last letters are selected. */
async function viewOf(selected = ""): Promise<EditorView> {
  const { doc } = await readSource(await smallDocx(p(say("Lớp "))));
  // The four letters stand from 2 to 6, so selecting all of them gives 2 to 6, and none a caret at
  // 6.
  const selection = TextSelection.create(doc, 6 - selected.length, 6);
  const view = {
    state: EditorState.create({ doc, selection, plugins: [landingPlaces()] }),
    dispatch(tr: Transaction) {
      this.state = this.state.apply(tr);
    },
  };
  return view as unknown as EditorView;
}

const insert = (tr: Transaction, made: string) => tr.insertText(made);

// biome-ignore format: a table
test.each<[what: string, selected: string, typed: (tr: Transaction) => Transaction, wanted: string]>([
  ["nothing was typed", "", tr => tr, "Lớp 12"],
  ["something was typed above it", "", tr => tr.insertText("Cả ", 2), "Cả Lớp 12"],
  ["she wrote on", "", tr => tr.insertText(" xong"), "Lớp 12 xong"],
  ["it takes the place of what is selected", "Lớp ", tr => tr, "12"],
  ["the selected words were typed over", "Lớp ", tr => tr.insertText("Tổ "), "12Tổ "],
])("two things land in their order, whichever is read first, when %s", async (_, selected, typed, wanted) => {
  for (const order of [[0, 1], [1, 0]]) {
    const view = await viewOf(selected);
    const readings = [Promise.withResolvers<string>(), Promise.withResolvers<string>()];
    const landings = readings.map(({ promise }) => land(view, promise, insert));
    // Both calls of `land` have kept their places by now, so this change moves them.
    view.dispatch(typed(view.state.tr));
    for (const i of order) {
      // The first asked for gives "1" and the second "2". If "2" lands first at 6, the first place
      // stays at 6, and "1" goes in before it.
      readings[i]?.resolve(String(i + 1));
      await landings[i];
    }
    expect(view.state.doc.textContent).toBe(wanted);
  }
});

test("what was typed while something was chosen stands behind it", async () => {
  const view = await viewOf();
  const place = keepPlace(view);
  view.dispatch(view.state.tr.insertText(" xong"));
  await land(view, Promise.resolve("12"), insert, place);
  expect(view.state.doc.textContent).toBe("Lớp 12 xong");
});
