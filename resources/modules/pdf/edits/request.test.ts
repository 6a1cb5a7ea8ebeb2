/*
 * Checks how requestOf turns edits into the host's request. The first test gives it one picture in
 * four states and expects a different kind of image edit for each. The second deletes and reorders
 * pages, and follows the fills through that. The browser's globals are replaced before the imports
 * run, since the modules use some of them while loading.
 */
import { expect, test, vi } from "vitest";
import type { PdfRect, StaticFormFill } from "../../../../bridge/records/pdf.ts";
import { noEdits } from "../editor.ts";
import type { Picture } from "./items.ts";
import { requestOf } from "./request.ts";

// What the page's modules want when they load.
vi.hoisted(() =>
  Object.assign(globalThis, {
    tavri: { language: async () => "vi" },
    matchMedia: () => new EventTarget(),
    Image: class {
      /**
       * A picture of one pixel is smaller than print needs, so fittedPng returns the address "png"
       * unchanged and no canvas is required.
       */
      width = 1;
      height = 1;
      decode() {}
    },
    OffscreenCanvas: class {
      getContext() {}
    },
  }),
);

/**
 * Only signatures look at a page, so these tests would fail if a picture of the content asked for
 * one.
 */
const reader = { count: 3, page: () => Promise.reject(new Error("No page is needed.")) };
const oldRect: PdfRect = [0, 0, 10, 20];
const rect: PdfRect = [5, 5, 25, 15];
const picture = { is: "picture", id: "a", as: "content", pageIndex: 0, rect, turn: 0 } as const;
const place = { pageIndex: 0, rect, layer: undefined };

// Pictures turn counter-clockwise on the page, and those of the file clockwise in the request.
test.each<[what: string, changes: Partial<Picture>, edit: object]>([
  [
    "new",
    { image: "png", turn: 90 },
    { kind: "insertImage", ...place, image: "png", rotate: 90, place: 0 },
  ],
  [
    "turned",
    { oldRect, turn: 90 },
    { kind: "transformImage", ...place, oldRect, quarterTurns: -1 },
  ],
  [
    "replaced",
    { oldRect, image: "png", turn: -90 },
    { kind: "replaceImage", ...place, oldRect, image: "png", quarterTurns: 1 },
  ],
  ["deleted", { oldRect, isDeleted: true }, { kind: "deleteImage", pageIndex: 0, oldRect }],
])("a picture of the page that is %s", async (_, changes, edit) => {
  const edits = { ...noEdits(3), items: [{ ...picture, ...changes }] };
  expect((await requestOf(edits, reader, async () => [])).imageEdits).toEqual([edit]);
});

test("deleted pages take their edits along, and fills follow their pictures", async () => {
  const fill = (id: string): StaticFormFill => ({ id, kind: "check", pageIndex: 0, rect: oldRect });
  const moved = { ...picture, oldRect, fill: fill("moved") };
  const items = [
    moved,
    { ...moved, id: "b", fill: fill("deleted"), isDeleted: true },
    { ...picture, id: "c", pageIndex: 1 },
  ];
  const stored = ["moved", "deleted", "untouched"].map(fill);
  const request = await requestOf(
    { ...noEdits(3), items, order: [2, 0] },
    reader,
    async () => stored,
  );
  expect(request).toMatchObject({ deletedPages: [1], pageOrder: [2, 0] });
  // The picture "c" lies on the deleted page 1, so it leaves no edit.
  expect(request.imageEdits?.map(({ kind }) => kind)).toEqual(["transformImage", "deleteImage"]);
  // The moved fill takes its picture's new box, the deleted one is gone, and the one without a
  // picture keeps its old box.
  expect(request.staticFormFills).toEqual([fill("untouched"), { ...fill("moved"), rect }]);
});
