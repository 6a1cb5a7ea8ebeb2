// @vitest-environment jsdom
import { AllSelection, EditorState, Selection } from "prosemirror-state";
import { expect, test, vi } from "vitest";
import { deck } from "../deck/state.ts";
import { DeckText } from "./deck-text.ts";
import type { TextPlace } from "./place.ts";

// Runs before the imports, so the global is there when the imported modules are evaluated.
vi.hoisted(() =>
  Object.assign(globalThis, {
    tavri: {
      language: async () => "vi",
      text: { read: async () => [{ runs: [{ text: "hai b" }] }] },
    },
  }),
);

test("somebody's letters do not put a caret back that has just left all that was selected", async () => {
  const text = new DeckText([{ runs: [{ text: "hai" }] }]);
  // Built on `text.doc` itself, since `takeOver` compares documents by identity and returns
  // undefined for any other.
  let state = EditorState.create({ doc: text.doc, selection: new AllSelection(text.doc) });
  // The browser tells of the key that was pressed, if it is asked.
  document.addEventListener("selectionchange", () => {
    // Moves only the selection, so the document stays the same object. `takeOver` asks for the
    // state again after `noteCaret`, to get this caret: "c" before "hai b" gives "chai b".
    state = state.apply(state.tr.setSelection(Selection.atStart(state.doc)));
  });
  const place = { given: deck.now, inMaster: false, node: {} } as TextPlace;
  const changed = await text.takeOver(place, () => state);
  expect(changed?.insertText("c").doc.textContent).toBe("chai b");
});
