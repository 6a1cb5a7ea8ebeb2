import { setImmediate as later } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import type { PdfObstacle, PdfRect, PdfSkips } from "../../../bridge/records/pdf.ts";
import { noEdits, set } from "./editor.ts";
import { save } from "./file.ts";
import type { Reader } from "./reader/index.ts";

/**
 * Hoisted above the imports, since the modules under test may reach for these globals while they
 * load.
 */
const host = vi.hoisted(() => {
  const host = { obstacle: null as PdfObstacle | null, skips: {} as Partial<PdfSkips>, saves: 0 };
  const document = {
    setDirty() {},
    size: async () => 1,
    isUntitled: async () => false,
    // Answers a turn of the event loop later, so a trial begun by set can still be under way when
    // save asks for it.
    tryEdits: async () => later().then(() => host.obstacle),
    async save() {
      host.saves++;
      return { ok: true, ...host.skips };
    },
  };
  Object.assign(globalThis, {
    tavri: { language: async () => "vi", document },
    matchMedia: () => new EventTarget(),
    OffscreenCanvas: class {
      getContext() {}
    },
    document: { querySelectorAll: () => [] },
  });
  return host;
});
const reader = { count: 1, close() {} } as Reader;
vi.mock("./reader/index.ts", () => ({ openReader: async () => reader }));

const obstacle: PdfObstacle = { reason: "", code: "TEXT_NOT_FOUND" };
const skips = { skippedImageEdits: [{ ...obstacle, pageIndex: 0 }] };

test.each<[what: string, answers: Partial<typeof host>, isWhole: boolean]>([
  ["nothing", {}, true],
  ["an edit that the save left out", { skips }, false],
  ["an edit that was taken back before it", { obstacle }, false],
])("a save tells whether the file lacks something: %s", async (_, answers, isWhole) => {
  Object.assign(host, { obstacle: null, skips: {}, saves: 0 }, answers);
  const before = noEdits(1);
  const picture = { is: "picture", id: "a", as: "content", pageIndex: 0, turn: 0 } as const;
  const rect: PdfRect = [0, 0, 9, 9];
  const items = [{ ...picture, rect, oldRect: rect, isDeleted: true }];
  // The turn outlasts the picture's removal when that is taken back, so there is still a step to
  // save.
  const edits = { ...before, turns: { 0: 90 }, items };
  // A fresh reader object each time, as trials.ts remembers what passed by reader.
  set({ path: "a.pdf", reader: { ...reader }, isBusy: false, edits, past: [before] });
  expect([await save({ to: "same" }), host.saves]).toEqual([isWhole, 1]);
});
