import { EditorState, TextSelection, type Transaction } from "prosemirror-state";
import type { EditorView } from "prosemirror-view";
import { expect, test, vi } from "vitest";
import { p, say, smallDocx } from "../../../../main/docx/testing.ts";
import { readSource } from "../model/source.ts";
import { land, landingPlaces } from "./landing.ts";

vi.hoisted(() => Object.assign(globalThis, { tavri: { language: async () => "vi" } }));

// biome-ignore format: a table
test.each<[what: string, selected: string, typed: (tr: Transaction) => Transaction, wanted: string]>([
  ["nothing was typed", "", tr => tr, "Lớp 12"],
  ["something was typed above it", "", tr => tr.insertText("Cả ", 2), "Cả Lớp 12"],
  ["she wrote on", "", tr => tr.insertText(" xong"), "Lớp 12 xong"],
  ["it takes the place of what is selected", "Lớp ", tr => tr, "12"],
  ["the selected words were typed over", "Lớp ", tr => tr.insertText("Tổ "), "12Tổ "],
])("two things land in their order, whichever is read first, when %s", async (_, selected, typed, wanted) => {
  for (const order of [[0, 1], [1, 0]]) {
    const { doc } = await readSource(await smallDocx(p(say("Lớp "))));
    const selection = TextSelection.create(doc, 6 - selected.length, 6);
    const view = {
      state: EditorState.create({ doc, selection, plugins: [landingPlaces()] }),
      dispatch(tr: Transaction) {
        this.state = this.state.apply(tr);
      },
    };
    const readings = [Promise.withResolvers<string>(), Promise.withResolvers<string>()];
    const landings = readings.map(({ promise }) =>
      land(view as unknown as EditorView, promise, (tr, made) => tr.insertText(made)),
    );
    view.dispatch(typed(view.state.tr));
    for (const i of order) {
      readings[i]?.resolve(String(i + 1));
      await landings[i];
    }
    expect(view.state.doc.textContent).toBe(wanted);
  }
});
