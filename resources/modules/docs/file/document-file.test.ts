/*
 * Checks that a save counts only for the document it began with, by typing from inside the mocked
 * `save` and then asking for dirtiness and recovery copies. The editor is a bare object whose
 * `doc` the test replaces.
 */
import { EditorState } from "prosemirror-state";
import { expect, test, vi } from "vitest";
import { p, say, smallDocx } from "../../../../main/docx/testing.ts";
import type { Editor } from "../editing/editor.ts";
import { readSource } from "../model/source.ts";
import { DocumentFile } from "./document-file.ts";

/**
 * Hoisted, so that the global is there before the imported modules are evaluated.
 */
const host = vi.hoisted(() => {
  const document = { isUntitled: async () => false, save: vi.fn(), writeRecovery: vi.fn() };
  Object.assign(globalThis, { tavri: { language: async () => "vi", document } });
  return document;
});

test("what is typed while a save runs is unsaved, and kept for a recovery", async () => {
  const bytes = await smallDocx(p(say("một")));
  const { doc, source } = await readSource(bytes);
  const editor = { doc, source, complete() {}, subscribe() {} };
  const type = (text: string) => {
    editor.doc = EditorState.create({ doc: editor.doc }).tr.insertText(text, 2).doc;
  };
  const opened = { path: "/a.docx", name: "a.docx", data: bytes, hash: "", encrypted: false };
  const file = new DocumentFile(editor as unknown as Editor, opened);
  await file.complete(doc);
  const isDirtyAfterSave = async () => (await file.write({ to: "same" })) && file.isDirty();

  const answer = { ok: true, passwordIntentPending: false };
  // Runs for the first save only, after `write` has taken its document: "amột" is saved while the
  // editor already holds "bamột".
  host.save.mockResolvedValue(answer).mockImplementationOnce(async () => {
    type("b");
    return answer;
  });
  type("a");
  expect(await isDirtyAfterSave()).toBe(true);
  // `subscribe` does nothing here, so no timer starts: the copy comes from `write`, which does not
  // wait for it.
  await expect.poll(() => host.writeRecovery.mock.calls.length).toBe(1);
  expect(await isDirtyAfterSave()).toBe(false);
});
