/** What the pointer does on a page, with each tool. */
import type { PointerEvent as Press } from "react";
import type { PdfPoint, PdfRect } from "../../../../bridge/records/pdf.ts";
import { clamp } from "../../../../main/common/values.ts";
import { boundsOf, grown } from "../../../../main/pdf/geometry.ts";
import { failed, notices } from "../../common/index.ts";
import {
  canEdit,
  canFill,
  put,
  type ShapeTool,
  set,
  state,
  takeTool,
  withEdits,
} from "../editor.ts";
import {
  boxOf,
  colourFrom,
  type Item,
  isMovable,
  isNote,
  isResizable,
  mapped,
  newId,
  offsetAt,
  type Shape,
  type Text,
} from "../edits/items.ts";
import { markSelection } from "../edits/marks.ts";
import { checked, textOfLine } from "../edits/text.ts";
import { finishTyping, refuse, textInTurn, tryOpened } from "../edits/typing.ts";
import { rectOf } from "../reader/lines.ts";
import { boxInPixels, type ReaderPage, type View } from "../reader/page.ts";
import { texts } from "../texts.ts";
import { catchKeys, type EarlyKeys, focusPages, typeOn } from "./early-keys.ts";
import { followSelection } from "./text-selection.ts";

interface Surface {
  readonly page: ReaderPage;
  readonly view: View;
  readonly items: readonly Item[];
  setDraft(item: Item | undefined): void;
}

interface Gesture extends Surface {
  readonly element: HTMLElement;
  readonly from: PdfPoint;
  /** Follows the pointer until it is let go, and tells whether it has moved. */
  follow(onMove?: (to: PdfPoint) => void): Promise<boolean>;
}

/** How near, in pixels, counts as on something. */
const reach = 4;

export async function press(event: Press<HTMLElement>, surface: Surface): Promise<void> {
  if (event.button !== 0 || (event.target as Element).closest("a, input, textarea, select, button"))
    return;
  // Before anything is awaited: the gesture listens from here on, so a button let go while typing
  // is being finished still counts.
  const gesture = gestureOf(event, surface);
  const { tool, placing, selected, typing } = state;
  const onHandle = selected?.pageIndex === surface.page.index && isOnHandle(selected, gesture);
  // The handle goes first, as it reaches beyond the item's box and another item may lie over it.
  // Without the right to edit nothing is held, and hold can then select only what is not movable.
  const held = canEdit() ? (onHandle ? selected : itemAt(gesture, isMovable)) : undefined;
  const isTextual = tool === "highlight" || tool === "underline" || tool === "strikeout";
  // The browser would begin to select text.
  if (typing || (!isTextual && (tool !== "select" || held))) {
    event.preventDefault();
    // Only a selection of text is told by itself of a button that is let go beside the page.
    gesture.element.setPointerCapture(event.pointerId);
  } else followSelection(event);
  // Ahead of finishTyping below, since keys must be caught from the press on. typeInto ends the
  // open text itself.
  if (tool === "text" && canFill()) return type(gesture);
  if (typing && !(await finishTyping())) return;
  focusPages(gesture.element);

  if (!canEdit() || tool === "select" || tool === "picture") await hold(gesture, held, onHandle);
  else if (isTextual) await gesture.follow().then(() => markSelection(tool));
  else if (tool === "place") {
    await gesture.follow();
    takeTool("select");
    await placing?.(gesture.from, surface.page.index, surface.view);
  } else if (tool !== "text") await draw(gesture, tool);
}

function gestureOf(event: Press<HTMLElement>, surface: Surface): Gesture {
  const { currentTarget: element, clientX, clientY } = event;
  // Measured anew for each event, as the page may have scrolled since the press. Points beside the
  // page are moved to its edge.
  const pointOf = (at: { clientX: number; clientY: number }) => {
    const { x, y, width, height } = element.getBoundingClientRect();
    const within = (value: number, most: number) => clamp(value, 0, most);
    return surface.view.toPoints([within(at.clientX - x, width), within(at.clientY - y, height)]);
  };
  const listening = new AbortController();
  // Settled once, so whoever calls follow after the release still learns at once whether the
  // pointer had moved. Moves from before that call are not told again.
  const { promise: ended, resolve } = Promise.withResolvers<boolean>();
  let hasMoved = false;
  let onMove: ((to: PdfPoint) => void) | undefined;
  const move = (at: PointerEvent) => {
    // Two pixels across and two down are 2.83, still a click; three and one are 3.16, a move. Once
    // moved it stays so, even when the pointer comes back.
    hasMoved ||= Math.hypot(at.clientX - clientX, at.clientY - clientY) > 3;
    if (hasMoved) onMove?.(pointOf(at));
  };
  const end = () => {
    listening.abort();
    resolve(hasMoved);
  };
  addEventListener("pointermove", move, listening);
  for (const name of ["pointerup", "pointercancel"]) addEventListener(name, end, listening);
  const follow: Gesture["follow"] = listener => {
    onMove = listener;
    return ended;
  };
  return { ...surface, element, from: pointOf(event), follow };
}

const holds = ([x0, y0, x1, y1]: PdfRect, [x, y]: PdfPoint) =>
  x >= x0 && x <= x1 && y >= y0 && y <= y1;

function itemAt(
  { items, from, view }: Gesture,
  accepts: (item: Item) => boolean,
): Item | undefined {
  const isShown = (item: Item) => !item.isDeleted && !(isNote(item) && item.answers);
  // The last one lies on top. At a scale of 2 the reach of 4 pixels is 2 points.
  return items.findLast(
    item => isShown(item) && accepts(item) && holds(grown(boxOf(item), reach / view.scale), from),
  );
}

/** The corner by which an item is resized, bottom right as it shows, and the one that stays. */
export function cornersOf(item: Item, view: View): { handle: PdfPoint; fixed: PdfPoint } {
  const [left, top, right, bottom] = boxInPixels(view, boxOf(item));
  return { handle: view.toPoints([right, bottom]), fixed: view.toPoints([left, top]) };
}

function isOnHandle(item: Item, { view, from }: Gesture): boolean {
  const { handle } = cornersOf(item, view);
  // The handle is a point, taken as a box without size and grown by 8 pixels.
  return isResizable(item) && holds(grown([...handle, ...handle], (2 * reach) / view.scale), from);
}

/** Selects, and moves or resizes. Markups lie over text that may be meant, so they wait for a plain click. */
async function hold(gesture: Gesture, item: Item | undefined, isResizing: boolean): Promise<void> {
  set({ selected: item });
  if (!item) {
    // Had the pointer moved, text was being selected, and the markup above it stays unselected.
    if (!(await gesture.follow())) set({ selected: itemAt(gesture, item => !isMovable(item)) });
    return;
  }
  const [x, y] = gesture.from;
  // Each step starts from the item as it was at the press, so the offsets do not add up.
  await drag(gesture, to =>
    isResizing
      ? resized(item, to, gesture.view)
      : mapped(item, ([px, py]) => [px + to[0] - x, py + to[1] - y]),
  );
}

/** A picture keeps its proportions. */
function resized(item: Item, to: PdfPoint, view: View): Item {
  const { handle, fixed } = cornersOf(item, view);
  // How much a side grows, seen from the fixed corner. With a side of 100, a pointer at 150 gives
  // 1.5; one at -20 gives 0.04, so that 4 points remain and the item never flips. A side of almost
  // nothing keeps its size, as dividing by it would give huge factors.
  const factorOf = (axis: 0 | 1) => {
    const side = handle[axis] - fixed[axis];
    return Math.abs(side) < 0.01
      ? 1
      : Math.max((to[axis] - fixed[axis]) / side, 4 / Math.abs(side));
  };
  const even = Math.max(factorOf(0), factorOf(1));
  const [sx, sy] = item.is === "picture" ? [even, even] : [factorOf(0), factorOf(1)];
  return mapped(item, ([x, y]) => [fixed[0] + (x - fixed[0]) * sx, fixed[1] + (y - fixed[1]) * sy]);
}

async function drag(
  { follow, setDraft }: Gesture,
  itemFor: (to: PdfPoint) => Item,
): Promise<boolean> {
  // The cast keeps TypeScript from taking this for undefined below: it does not see what the
  // callback assigns.
  let item = undefined as Item | undefined;
  await follow(to => {
    item = itemFor(to);
    setDraft(item);
  });
  try {
    // Only the last state becomes an edit. The draft stays until then, so the item does not jump
    // back while a text is checked.
    if (item) put(item.is === "text" ? await checked(item) : item);
  } catch (error) {
    notices.problem(failed(texts.textNotChanged, error));
  }
  setDraft(undefined);
  // True for a failed change too: it was a drag, and correct must not open the text as after a
  // click.
  return item !== undefined;
}

async function draw(gesture: Gesture, kind: ShapeTool): Promise<void> {
  const { from, page } = gesture;
  const { colour, width } = state.pen;
  const shape = {
    is: "shape",
    id: newId(),
    pageIndex: page.index,
    color: colourFrom(colour, 1),
    width,
  } as const;
  const path: number[] = [...from];
  await drag(gesture, (to): Shape => {
    path.push(...to);
    // A copy, as the path goes on growing while earlier drafts have been handed out.
    if (kind === "ink") return { ...shape, kind, paths: [[...path]] };
    if (kind === "line" || kind === "arrow") return { ...shape, kind, from, to };
    return { ...shape, kind, rect: boundsOf([...from, ...to]) };
  });
}

/**
 * A click opens the text under the pointer for typing, or begins a new one; dragging moves it. That takes a moment, as
 * the host is asked about the text, and a save or another text may have to end first.
 */
async function type(gesture: Gesture): Promise<void> {
  const keys = catchKeys(gesture.element, gesture.view.toPixels(gesture.from));
  try {
    await textInTurn(() => typeInto(gesture, keys));
  } finally {
    // For the ways that open nothing, such as a drag or an error. After an earlier release this
    // one changes nothing.
    keys.release();
  }
}

/** A text that is open ends first, and the click still does what it does without one. */
async function typeInto(gesture: Gesture, keys: EarlyKeys): Promise<void> {
  const find = async (except?: Text) => {
    const text = await textAt(gesture, except);
    if (text) keys.goInto(text, offsetAt(text, gesture.from));
    return text;
  };
  const { typing } = state;
  // Not awaited yet: meanwhile the text under the pointer is looked up, so that keys reach it
  // early. The text that is ending is left out of that search, and is found by the second one once
  // it has ended.
  const isFinished = finishTyping();
  const other = await find(typing);
  if (!(await isFinished)) return typeOn();
  const found = other ?? (await find());
  if (found) await correct(gesture, found, keys);
  else if (!(await gesture.follow())) void open(newText(gesture), keys.release());
}

async function textAt({ page, from }: Gesture, except?: Text): Promise<Text | undefined> {
  // A save may have read the page anew since the press.
  const read = (await (await state.reader?.page(page.index))?.lines()) ?? [];
  const lines = read.map((line, index) => textOfLine(line, page.index, index));
  return withEdits(lines, page.index).findLast((item): item is Text => {
    if (item.is !== "text" || item.isDeleted || item.id === except?.id) return false;
    // A line without edits is the very object made above, and is hit by its place in the file.
    // Others are hit by the box of what they hold now.
    return holds(item.old && lines.includes(item) ? rectOf(item.old) : boxOf(item), from);
  });
}

async function correct(gesture: Gesture, text: Text, keys: EarlyKeys): Promise<void> {
  const [x, y] = gesture.from;
  const { old } = text;
  const item = old ? { ...text, old: { ...old, paper: paperAt(gesture, rectOf(old)) } } : text;
  if (await drag(gesture, to => mapped(item, ([px, py]) => [px + to[0] - x, py + to[1] - y])))
    return;
  try {
    // The keys stay caught during this wait. They are released only as the text opens, so nothing
    // typed is lost between the two.
    const known = await checked(item);
    void open(known, keys.release());
    void tryOpened(known);
  } catch (error) {
    const typed = keys.release();
    // What was typed is kept by opening the text with it, before the refusal is told.
    if (typed.text !== item.text) await open(item, typed);
    refuse(state.typing, error);
  }
}

function newText({ page, view, from }: Gesture): Text {
  const [x, y] = view.toPixels(from);
  // In pixels, so that down is down on a turned page too. At size 10 and scale 2 the origin lies 6
  // pixels below the press.
  const origin = view.toPoints([x, y + 0.3 * state.textStyle.size * view.scale]);
  const place = { pageIndex: page.index, origin, angle: view.rotation };
  return { is: "text", id: newId(), text: "", ...place, ...state.textStyle };
}

/** With what has been typed for it already. */
async function open(item: Text, { text, caret }: ReturnType<EarlyKeys["release"]>): Promise<void> {
  set({ typing: { ...item, text }, caret, selected: undefined });
  // Without a caret the user has ended the typing or gone elsewhere, so the text is finished at
  // once. If that fails, it gets the keyboard only when the pages have it.
  if (caret || (await finishTyping())) return;
  if (document.activeElement?.matches(".pages")) typeOn();
}

/** The colour beside a text, with which it is covered until the save. */
function paperAt({ element, view }: Gesture, [x0, , , y1]: PdfRect): string {
  const canvas = element.querySelector("canvas");
  // The canvas may have more pixels than the view: with 1600 for 800, pixel 100 is read at 200.
  const [x = 0, y = 0] = view
    .toPixels([x0, y1])
    .map(pixel => (pixel * (canvas?.width ?? 0)) / view.width);
  const [r, g, b, alpha] = canvas?.getContext("2d")?.getImageData(x, y, 1, 1).data ?? [];
  // Without a canvas, or where nothing is painted, the paper counts as white.
  return alpha ? `rgb(${r} ${g} ${b})` : "#fff";
}
