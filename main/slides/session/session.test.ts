/*
 * These tests drive decks through a test host as pages do: a tab asks by channel name, and its
 * answers, the events that tabs hear, the session's stacks and the written XML are compared with
 * what is expected. They cover undo and batches, transactions, drags, ops relayed to a peer, the
 * conditions for a room, and text that fits its box. Edits are awaited one after the other,
 * because each works on the state that the last one left. A new host before each test keeps
 * sessions apart.
 */
import { beforeEach, expect, test } from "vitest";
import type { EditOp } from "../../deck/ops/index.ts";
import type { SlideRender } from "../../deck/render/index.ts";
import { deckOf, group, shape, writtenXml, xfrm } from "../../deck/testing/edited-deck.ts";
import { startLocalCoworkServer } from "../../work/cowork/local-server.ts";
import {
  addText,
  boxOf,
  nodesOf,
  onFirst,
  somewhere,
  startHost,
  type Tab,
  type TestHost,
  wordsShown,
} from "../testing.ts";

let host: TestHost;
beforeEach(() => {
  host = startHost();
});

const say = (el: string, text: string): EditOp => ({
  op: "setText",
  target: { slide: 0, el },
  paragraphs: [{ runs: [{ text }] }],
});

// Of 51 added texts, undo can take back 50. The oldest state has dropped out of the history, so
// the text "0" stays.
test("undo goes back fifty steps, and redo forward until the next edit", async () => {
  const tab = await host.open();
  for (let i = 0; i < 51; i++) await addText(tab, String(i));
  let steps = 0;
  while (await tab.ask("undo")) steps++;
  expect([steps, wordsShown(tab)]).toEqual([50, [["0"]]]);
  // One step forward from "0" brings "1" back, hence two nodes.
  expect(nodesOf([await tab.ask("redo")].flat()[0] as SlideRender)).toHaveLength(2);
  expect((await tab.heard("history-changed")).at(-1)).toEqual({ canUndo: true, canRedo: true });
  // An edit that finds no element answers null and must leave redo alone: of 50 steps one was used
  // above, so 49 remain. Only the real edit below empties the stack.
  expect(await tab.ask("ungroup-element", { ...onFirst, sourceId: "none" })).toBeNull();
  expect(tab.session().redoStack).toHaveLength(49);
  await addText(tab, "new");
  expect(await tab.ask("redo")).toBeNull();
  expect(await tab.heard("deck-changed")).toEqual([]);
});

// With 50 earlier steps the history is already full and grows no longer when a step is added; the
// batch must still be seen as a change and be undone as one.
test.each([0, 50])(
  "after %i steps, nested batches are one step that can be restored once",
  async steps => {
    const tab = await host.open();
    for (let i = 0; i < steps; i++) await addText(tab, "old");
    const count = () => wordsShown(tab)[0]?.length;
    await tab.ask("history-batch-begin");
    // A batch in which nothing happened gives no id, so there is nothing to restore.
    expect(await tab.ask("history-batch-end")).toBeNull();
    await tab.ask("history-batch-begin");
    await addText(tab, "a");
    await tab.ask("history-batch-begin");
    await addText(tab, "b");
    // Only the outermost end closes the batch and gives its id; the inner one answers null.
    expect(await tab.ask("history-batch-end")).toBeNull();
    const id = (await tab.ask("history-batch-end")) ?? 0;
    await tab.ask("undo");
    expect(count()).toBe(steps);
    await tab.ask("redo");
    await tab.ask("ai-snapshot-restore", id);
    // Restoring takes both texts away again and uses the id up, so the second try gives null.
    expect([count(), await tab.ask("ai-snapshot-restore", id)]).toEqual([steps, null]);
    // The restore is a step of undo itself: taking it back brings "a" and "b" again, hence two
    // more than before.
    await tab.ask("undo");
    expect(count()).toBe(steps + 2);
  },
);

// Each row has a name, the request, the part of the reply that matters and the word on the slide
// afterwards. By default one bad op holds back the whole transaction; with "per_op" the good ones
// stay. In the last row the text is set first, and must be back at "a" once the deletion has
// failed.
test.each([
  ["no ops", { ops: [] }, { applied: false, failures: [{ index: 0, error: /at most 50/ }] }, "a"],
  ["51 ops", { ops: Array(51).fill(say("e_2", "b")) }, { applied: false }, "a"],
  [
    "a trial",
    { ops: [say("e_2", "b")], dryRun: true },
    { dryRun: true, plan: ["[0] setText s0/e_2"] },
    "a",
  ],
  [
    "one bad op",
    { ops: [say("e_2", "b"), say("x", "")] },
    { applied: false, failures: [{ index: 1 }] },
    "a",
  ],
  [
    "one bad op among independent ones",
    { ops: [say("e_2", "b"), say("x", "")], isolation: "per_op" as const },
    { applied: true, records: [{ op: "setText", target: "0/e_2" }], failures: [{ index: 1 }] },
    "b",
  ],
  [
    "one that fails late",
    { ops: [say("e_2", "b"), { op: "deleteSlide", target: { slide: 0 } }] },
    { applied: false },
    "a",
  ],
])("a transaction of %s", async (_, request, reply, word) => {
  const tab = await host.open(deckOf(shape(2)));
  expect(await tab.ask("apply-txn", request)).toMatchObject(reply);
  // Only a transaction that took effect leaves a step of undo and a dirty deck; refused ones and
  // the trial leave neither.
  expect([wordsShown(tab), tab.session().undoStack.length]).toEqual([
    [[word]],
    word === "b" ? 1 : 0,
  ]);
  expect(await tab.ask("is-dirty")).toBe(word === "b");
});

test("a drag is one step and one entry of the journal, and other views see where it ends", async () => {
  const tab = await host.open(deckOf(shape(2)));
  const other = await host.open(tab.path);
  const drag = {
    ...somewhere,
    sourceId: nodesOf(tab.slides[0])[0]?.sourceId ?? "",
    rotationDeg: 0,
  };
  // A negative width is refused, and this must not begin a step.
  expect(await tab.ask("edit-transform", { ...drag, wPx: -5, preview: true })).toBeNull();
  for (const xPx of [1, 2, 3]) await tab.ask("edit-transform", { ...drag, xPx, preview: true });
  // Previews stay with the tab that drags; the other view hears of the deck only after the final
  // edit.
  expect(await other.heard("deck-changed")).toEqual([]);
  await tab.ask("edit-transform", drag);
  const [changed] = await other.heard("deck-changed");
  expect(boxOf(nodesOf(changed?.slides[0])[0])).toEqual([100, 100, 200, 100]);
  expect(tab.session()).toMatchObject({ undoStack: [{}], opLog: [{ seq: 1, source: "edit" }] });

  // Undo in the middle of a drag ends it. The edit that follows has to take a step of its own, or
  // the last undo would go past x = 100 to the state before the first drag.
  await tab.ask("edit-transform", { ...drag, xPx: 5, preview: true });
  await tab.ask("undo");
  await tab.ask("edit-transform", { ...drag, xPx: 6 });
  expect(boxOf(nodesOf([await tab.ask("undo")].flat()[0] as SlideRender)[0])[0]).toBe(100);
});

test("a peer with the same file follows by the relayed ops alone, and does not send them back", async () => {
  const deck = () => deckOf(shape(2) + shape(3, { at: xfrm(5000) }) + group(4, shape(5)));
  const ours = await host.open(deck());
  await ours.ask("save-toi", "ours.pptx", { loai: "may", may: "downloads" });
  const peer = await host.open(deck());
  // The ids are read before any edit; the later calls rely on them still finding their elements.
  const [one, other, whole] = nodesOf(ours.slides[0]);
  const child = whole?.type === "group" ? whole.children[0]?.sourceId : "";
  const paragraphs = [{ runs: [{ text: "child" }] }];
  await ours.ask("edit-text", {
    ...onFirst,
    groupId: whole?.sourceId,
    sourceId: child ?? "",
    paragraphs,
  });
  await ours.ask("group-elements", {
    ...onFirst,
    sourceIds: [one?.sourceId ?? "", other?.sourceId ?? ""],
  });
  const sections = await ours.ask("add-section", { atSlideIndex: 0, name: "Mở bài" });
  await ours.ask("rename-section", { id: sections?.[0]?.id ?? "", name: "Thân bài" });
  for (const ops of await ours.heard("cowork-ops"))
    expect(
      await peer.ask(
        "cowork-ap",
        ops.map(({ op }) => op),
      ),
    ).toMatchObject({ applied: true });
  // Extension lists are left out of the comparison; all other markup must be the same on both
  // sides.
  const shown = (xml: string) => xml.replace(/<a:extLst>.*?<\/a:extLst>/g, "");
  expect(shown(writtenXml(peer.session().opened))).toBe(shown(writtenXml(ours.session().opened)));
  // The peer has applied ops without relaying them again, yet its deck now differs from its file
  // and so is dirty.
  expect([await peer.heard("cowork-ops"), await peer.ask("is-dirty")]).toEqual([[], true]);
});

// The order matters: the missing file is reported first, the missing server only after the save,
// and a ticket comes once both are there.
test("a deck has a room once it has a file and this computer a server", async () => {
  const tab = await host.open();
  expect(await tab.ask("cowork-xin-phien")).toEqual({
    ok: false,
    error: "Tệp chưa lưu",
    code: "WORDED",
  });
  await tab.ask("save");
  expect(await tab.ask("cowork-xin-phien")).toEqual({
    ok: false,
    error: "Bật Oskel trước khi mời",
    code: "WORDED",
  });
  await startLocalCoworkServer();
  const ticket = await host.platform.channels.ask(tab.page, "slides:cowork-xin-phien");
  expect(ticket).toMatchObject({ ok: true, phong: /^[\da-f]{24}$/, token: expect.any(String) });
});

/**
 * At 9525 EMU to a pixel, 952500 is 100 px and 1905000 is 200 px. "resize" must make the height
 * seven digits long, thus more than the 100 px that "shrink" keeps. There the letters give way
 * instead: five digits of fontScale mean less than 100000, which is full size.
 */
const fits = [
  ["resize", /<a:off x="952500" y="952500"\/><a:ext cx="1905000" cy="\d{7}"/],
  ["shrink", /cy="952500"\/>.*<a:normAutofit fontScale="\d{5}"/],
] as const;
/**
 * All seven entries are the same object, so a change to one would show in all; the row with
 * another level spreads each into a copy.
 */
const sevenLines = Array(7).fill({ runs: [{ text: "line" }] });
const waysToWrite: [string, (tab: Tab, sourceId: string) => Promise<unknown>][] = [
  [
    "typing",
    (tab, sourceId) => tab.ask("edit-text", { ...onFirst, sourceId, paragraphs: sevenLines }),
  ],
  ["replacing", tab => tab.ask("find-replace", { find: "a", replace: "một dòng dài ".repeat(7) })],
  [
    "typing at another level",
    (tab, sourceId) =>
      tab.ask("edit-text", {
        ...onFirst,
        sourceId,
        paragraphs: sevenLines.map(line => ({ ...line, level: 1 })),
      }),
  ],
  [
    "an op",
    (tab, el) => tab.ask("apply-txn", { ops: [{ ...say(el, ""), paragraphs: sevenLines }] }),
  ],
];

// Two kinds of fit times four ways to write make eight tests.
test.each(
  fits.flatMap(([autofit, written]) =>
    waysToWrite.map(([way, write]) => ({ autofit, written, way, write })),
  ),
)(
  "text that is set to $autofit fits its box after $way, within the edit's step",
  async ({ autofit, written, write }) => {
    const tab = await host.open();
    const sourceId = await addText(tab, "a");
    await tab.ask("set-text-body-props", { ...onFirst, sourceId, props: { autofit } });
    // Taken after the fit is set and before the text is written. One undo must lead back to
    // exactly this, which fails if fitting the text took a step of its own.
    const before = writtenXml(tab.session().opened);
    await write(tab, sourceId);
    expect(writtenXml(tab.session().opened)).toMatch(written);
    await tab.ask("undo");
    expect(writtenXml(tab.session().opened)).toBe(before);
  },
);

test("a list in a new deck shrinks to stay in its box, and its letters grow back when lines go", async () => {
  const tab = await host.open();
  const layoutPath = "builtin:titleContent";
  const [, list] = nodesOf(await tab.ask("set-slide-layout", { ...onFirst, layoutPath }));
  const place = { ...onFirst, sourceId: list?.sourceId ?? "" };
  // Gives the first autofit tag in the written XML, or undefined while there is none.
  const scaleOf = async (count: number) => {
    const paragraphs = Array(count).fill({ runs: [{ text: "line", fontSize: 24 }] });
    await tab.ask("edit-text", { ...place, paragraphs });
    return /<a:\w+Autofit.*?>/.exec(writtenXml(tab.session().opened))?.[0];
  };
  const scales: unknown[] = [];
  // One after the other on the same box: the last 10 lines follow 18 shrunken ones, so their tag
  // stays but loses its scale, whereas the first 10 never had one.
  for (const count of [10, 14, 18, 10]) scales.push(await scaleOf(count));
  await tab.ask("set-text-body-props", { ...place, props: { autofit: "none" } });
  expect([...scales, await scaleOf(18)]).toEqual([
    undefined,
    `<a:normAutofit fontScale="85000" lnSpcReduction="10000"/>`,
    `<a:normAutofit fontScale="70000" lnSpcReduction="20000"/>`,
    "<a:normAutofit/>",
    "<a:noAutofit/>",
  ]);
});

test("text that shrinks to fit does so while its box is dragged smaller, and grows with a larger one", async () => {
  const tab = await host.open();
  const sourceId = await addText(tab, "a");
  await tab.ask("set-text-body-props", { ...onFirst, sourceId, props: { autofit: "shrink" } });
  await tab.ask("edit-text", { ...onFirst, sourceId, paragraphs: sevenLines.slice(0, 3) });
  // A missing fontScale counts as 100000, full size.
  const scale = () =>
    Number(/fontScale="(\d+)"/.exec(writtenXml(tab.session().opened))?.[1] ?? 1e5);
  const drag = { ...somewhere, sourceId, rotationDeg: 0 };
  const scales = [scale()];
  // The preview at 60 px must already shrink the text, and neither ending the drag nor moving the
  // box at that height may shrink it further. At 300 px the three lines are back at full size.
  for (const step of [{ hPx: 60, preview: true }, { hPx: 60 }, { xPx: 7, hPx: 60 }, { hPx: 300 }]) {
    await tab.ask("edit-transform", { ...drag, ...step });
    scales.push(scale());
  }
  const [before = 0, small = 0] = scales;
  expect(small).toBeLessThan(before);
  expect(scales.slice(1)).toEqual([small, small, small, 100_000]);
});
