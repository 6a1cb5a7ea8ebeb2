// @vitest-environment jsdom
import { act, createElement } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import { type SavedDocument, useSaving } from "./saving.ts";

/** The main process: it asks the page to save before its tab closes, and is told how that went. */
const host = vi.hoisted(() => {
  const closing = { onSaveRequest: vi.fn(), saved: vi.fn(), onSettleRequest() {}, settled() {} };
  const tavri = { language: async () => "vi", places: { saveWaiting() {} }, closing };
  Object.assign(globalThis, { tavri, IS_REACT_ACT_ENVIRONMENT: true });
  return closing;
});

function Page(document: SavedDocument) {
  useSaving(document);
  return null;
}

test.each<[what: string, write: SavedDocument["write"], isDirty: boolean, isSaved: boolean]>([
  ["is written", async () => true, false, true],
  ["cannot be written", () => Promise.reject(new Error("ENOSPC")), false, false],
  ["is kept back by the user", async () => false, false, false],
  ["is typed in meanwhile", async () => true, true, false],
])("before its tab closes, a document that %s", async (_, write, isDirty, isSaved) => {
  const root = createRoot(document.createElement("div"));
  onTestFinished(() => act(() => root.unmount()));
  await act(async () => root.render(createElement(Page, { write, isDirty: () => isDirty })));
  await act(host.onSaveRequest.mock.lastCall?.[0]);
  expect(host.saved.mock.lastCall).toEqual([isSaved]);
});
