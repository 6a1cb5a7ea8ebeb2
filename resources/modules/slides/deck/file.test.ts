/*
 * Checks that `writeDeck` sends what is still in a draft before it asks the host to save: both
 * steps write into one list, whose order is then compared.
 */
import { expect, test, vi } from "vitest";
import { inTurn } from "./changes.ts";
import { Draft } from "./draft.ts";
import { writeDeck } from "./file.ts";

/**
 * Hoisted above the imports, because `first-request.ts` calls `deck.pending` as soon as it is
 * loaded.
 */
const asked = vi.hoisted(() => {
  const asked: string[] = [];
  const deck = {
    pending: async () => null,
    isDirty: async () => false,
    isUntitled: async () => false,
    async save() {
      asked.push("save");
      return { ok: true, path: "a.pptx" };
    },
  };
  const [sections, history] = [{ list: async () => [] }, { beginBatch: async () => true }];
  const fonts = { privateFaces: async () => [] };
  const tavri = { language: async () => "vi", deck, sections, history, fonts };
  Object.assign(globalThis, { tavri });
  return asked;
});

test("a save takes along the letters that have not left the page", async () => {
  const send = async () => void asked.push("letters");
  new Draft(() => inTurn(send)).changed();
  await writeDeck({ to: "same" });
  expect(asked).toEqual(["letters", "save"]);
});
