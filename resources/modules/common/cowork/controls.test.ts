/*
 * Renders the controls to static markup, without a browser or a room, and checks which words tell
 * the company for a given list of people and kind of room.
 */
import { createElement } from "react";
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test, vi } from "vitest";
import type { Person } from "./presence.ts";
import type { RoomClient } from "./room-client.ts";

vi.hoisted(() => Object.assign(globalThis, { tavri: { language: async () => "vi", cowork: {} } }));
const { CoworkControls } = await import("./controls.tsx");

const minh = { name: "Minh", selection: { tu: 0, den: 0 } };

test.each<[where: string, people: Person[], isOnThisComputer: boolean, text: string]>([
  ["the gateway's room", [], false, "Chỉ có bạn"],
  ["the gateway's room", [minh], false, "Minh"],
  ["a room that only this computer reaches", [], true, "Người khác chưa vào được"],
])("in %s with %j the page says who can be there", (_, people, isOnThisComputer, text) => {
  // Rendering reads only this one field; `leave` would be needed once its menu entry is run.
  const room = { isOnThisComputer } as RoomClient;
  const cowork = {
    state: "inside",
    people,
    room,
    hasFile: true,
    join() {},
    async comeBack() {},
    async invite() {},
  } as const;
  // The leading ">" asks for the words as an element's content, since the same words also stand in
  // its `title`.
  expect(renderToStaticMarkup(createElement(CoworkControls, { cowork }))).toContain(`>${text}`);
});
