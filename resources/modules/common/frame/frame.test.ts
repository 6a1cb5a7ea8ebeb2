// @vitest-environment jsdom
import { act, createElement } from "react";
import { createRoot } from "react-dom/client";
import { expect, onTestFinished, test, vi } from "vitest";
import { DocumentFrame, type FrameProps } from "./frame.tsx";

// Hoisted above the imports, so that `tavri` is there before the frame and what it imports are
// loaded. The two subscriptions give back a function, as a caller that ends them would need.
vi.hoisted(() => {
  const places = {
    whereabouts: async () => "reading",
    onMoved: () => () => {},
    drive: async () => ({ driveSan: true }),
  };
  const tavri = { language: async () => "vi", places, onSaveNow: () => () => {} };
  Object.assign(globalThis, { tavri, IS_REACT_ACT_ENVIRONMENT: true });
});

test("a file that is open to be read says so, and a save asks for the place of a copy", async () => {
  const place = document.body.appendChild(document.createElement("div"));
  const root = createRoot(place);
  onTestFinished(() => act(() => root.unmount()));
  // Draws into the same root with a higher count, so the frame stays mounted and sees `refusals`
  // rise from 0 to 1.
  const show = (refusals: number) => {
    const saving = { isSaving: false, refusals, save: async () => false };
    const texts = {
      path: "/a.docx",
      untitled: "",
      extension: "docx",
      suggestTitle: () => "Biên bản",
    };
    const props: FrameProps = {
      ...texts,
      state: "dirty",
      saving,
      menus: [],
      focus() {},
      children: null,
    };
    return act(async () => root.render(createElement(DocumentFrame, props)));
  };
  await show(0);
  // Two texts side by side: textContent joins them without a space.
  expect(place.querySelector("[role=status]")?.textContent).toBe("Chưa lưuchỉ để xem");
  expect(place.querySelector("dialog")).toBeNull();
  await show(1);
  // The field offers the suggested title, not “a” from the path.
  expect(place.querySelector("dialog input")).toHaveProperty("value", "Biên bản");
});
