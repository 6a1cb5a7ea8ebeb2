// @vitest-environment jsdom
import { act, createElement } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import { type Cowork, useSavedInRoom } from "./use-cowork.ts";

/**
 * Hoisted, so it runs before the imports: use-cowork.ts takes `tavri` off globalThis while it
 * loads. The mock is handed out so that a test can swap one answer.
 */
const isOnDrive = vi.hoisted(() => {
  const isOnDrive = vi.fn(async () => true);
  const tavri = { language: async () => "vi", cowork: { isOnDrive } };
  Object.assign(globalThis, { tavri, IS_REACT_ACT_ENVIRONMENT: true });
  return isOnDrive;
});

function Page({ document, room }: { document: object; room: object }) {
  const saved = useSavedInRoom(document as never, { room } as unknown as Cowork);
  return saved.isDirty() ? "Chưa lưu" : "Đã lưu";
}

test.each<[string, boolean, (room: { filesWithAll: string[] }) => void]>([
  ["is saved as soon as a colleague has saved all of it", false, () => {}],
  [
    "has more when its user types meanwhile",
    true,
    room => {
      room.filesWithAll = [];
    },
  ],
])("a document in a room %s", async (_, stays, meanwhile) => {
  // Empty at first, so the first effect stops before it asks Drive.
  const room = { filesWithAll: [] as string[] };
  let isDirty = true;
  const document = {
    isDirty: () => isDirty,
    takeAsSaved() {
      isDirty = false;
    },
  };
  const place = window.document.createElement("div");
  const root = createRoot(place);
  onTestFinished(() => act(() => root.unmount()));
  const show = () => act(async () => root.render(createElement(Page, { document, room })));
  await show();
  expect(place.textContent).toBe("Chưa lưu");
  room.filesWithAll = ["hers"];
  // The room changes while the question about Drive is still open. With `[]` in place of
  // `["hers"]`, the second look at `filesWithAll` finds no common file, and the document stays
  // dirty.
  isOnDrive.mockImplementationOnce(async () => {
    meanwhile(room);
    return true;
  });
  // The effect has no dependency list, so a second render with the same props runs it again.
  await show();
  expect(place.textContent).toBe(stays ? "Chưa lưu" : "Đã lưu");
});
