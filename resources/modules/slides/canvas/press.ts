/** A press on the slide: what it selects, and what its drag or its click will do. */
import type { PointerEvent as ReactPointerEvent } from "react";
import type { GroupNode, RenderNode } from "../../../../main/deck/render/scene/index.ts";
import { select } from "../deck/edit.ts";
import { isShape, nodesIn, takesText, textOf } from "../deck/nodes.ts";
import { deck, nothing, sceneOf } from "../deck/state.ts";
import { pointOn } from "../drawing/fitted.tsx";
import { startTyping } from "../text/typing.ts";
import { inGroup } from "./geometry.ts";
import { framing, type Gesture, moving, resizing, routing, turning } from "./gestures.ts";
import { cellAt, covers, isOnWords, nodeAt, type Pointing, paintersOf } from "./hit.ts";

/** A hand that clicks moves this far, in pixels of the screen. */
const SLACK = 3;

/**
 * Made when the button goes down. Either `drag` is called, once, when the pointer has left the
 * slack, or `click`, when the button is let go before that. Escape in time calls neither.
 */
interface Intent {
  drag(): Gesture;
  /** `isDouble`: the second of two. */
  click?(isDouble: boolean): unknown;
}

export function press(event: ReactPointerEvent<HTMLElement>, sheet: HTMLElement): void {
  const target = event.target as HTMLElement;
  // While text is typed, a press counts for the slide only if something in front of that text was
  // hit. Otherwise it is left to the field.
  const painter = target.closest(".typing") ? inFrontOfText(event) : target;
  if (!painter || target.closest("button")) return;
  const pointing = { ...pointOn(sheet, event), painted: paintersOf(painter) };
  // The right button selects and goes no further. On a handle it leaves the selection alone.
  if (event.button === 2 && !target.dataset.handle) selectForMenu(pointing);
  if (event.button !== 0) return;
  const intent = target.dataset.handle
    ? handleIntent(target.dataset.handle, event, pointing, sheet)
    : slideIntent(event, pointing, sheet);
  // Comes after the intent, which may have changed the selection: the group in whose space the
  // drag is measured is read from there.
  follow(event, sheet, intent);
}

/** What is seen in front of the text that is being typed: its field lies over all of the slide. */
function inFrontOfText({ clientX, clientY }: ReactPointerEvent): Element | undefined {
  const { group, nodes } = deck.now.selection;
  const all = nodesIn(sceneOf(deck.now));
  // Nodes are listed from back to front, so those after the typed one lie before it. For text in a
  // group, the place of the group counts.
  const front = all.slice(all.indexOf((group ?? nodes[0]) as RenderNode) + 1);
  return document.elementsFromPoint(clientX, clientY).find(element => {
    const painted = paintersOf(element);
    return front.some(({ sourceId }) => painted.has(sourceId));
  });
}

/** A right click on something that is selected means all that is. */
function selectForMenu(pointing: Pointing): void {
  const { selection } = deck.now;
  const node = nodeAt(nodesIn(sceneOf(deck.now)), pointing);
  if (!node) select(nothing);
  else if (
    node === selection.group ||
    (selection.nodes.length > 1 && selection.nodes.includes(node))
  )
    select(selection);
  else select({ nodes: [node], cell: cellAt(node, pointing.point) });
}

function handleIntent(
  name: string,
  event: ReactPointerEvent,
  pointing: Pointing,
  sheet: HTMLElement,
): Intent {
  const { selection } = deck.now;
  select(selection);
  const node = selection.nodes[0] as RenderNode;
  if (name === "edge") return { drag: () => moving(sheet) };
  if (name === "turn") return { drag: () => turning(sheet) };
  if (name === "start" || name === "end") return { drag: () => routing(node, name) };
  // The name is a pair such as "1 -1", the top right corner. The names that are words have
  // returned by now.
  const [x = 0, y = 0] = name.split(" ").map(Number);
  // It lies over the first or last letters.
  const click = typingAt(event, pointing, node, selection.group);
  return { drag: () => resizing(sheet, node, { x, y }), click };
}

function slideIntent(event: ReactPointerEvent, pointing: Pointing, sheet: HTMLElement): Intent {
  const { selection, masters } = deck.now;
  const node = nodeAt(nodesIn(sceneOf(deck.now)), pointing);
  const drag = () => moving(sheet);
  if (!node) {
    select(nothing);
    return { drag: framing };
  }
  const isSelected = selection.nodes.includes(node);
  if ((event.shiftKey || event.ctrlKey || event.metaKey) && !selection.group && !masters) {
    // The pressed node is added at once, so that a drag takes it along. If it was selected before,
    // a click without a drag removes it: of A and B, a press on A and its release leave B.
    const others = selection.nodes.filter(other => other !== node);
    select({ nodes: [...others, node] });
    return { drag, click: () => isSelected && select({ nodes: others }) };
  }

  const at = { left: event.clientX, top: event.clientY };
  const alone = { nodes: [node], cell: cellAt(node, pointing.point) };
  const child = node.type === "group" && !masters ? childAt(node, pointing) : undefined;
  const inner = child && { nodes: [child], group: node };
  // Undefined where no words are hit; the clicks below then fall back on what follows their `??`.
  const type = typingAt(event, pointing, child ?? node, child && node);
  if (inner && node === selection.group) {
    select(inner);
    // `selection` is still the one from before the press, so a child's first click selects it and
    // the next one types in it.
    const isAgain = selection.nodes.includes(child) && isShape(child);
    return { drag, click: type ?? (() => isAgain && startTyping({ at })) };
  }
  // The press keeps all of them, so that a drag can move them together. Only a click narrows the
  // selection to this one.
  if (isSelected && selection.nodes.length > 1) {
    select(selection);
    return { drag, click: type ?? (() => select(alone)) };
  }
  // A drag that starts on an unselected background draws a frame over it; it takes a click to
  // select it.
  if (node.background && !isSelected) {
    select(nothing);
    return { drag: framing, click: type ?? (() => select(alone)) };
  }
  select(alone);
  // The first click selects the group as a whole, and a click on the selected group goes on to the
  // child.
  if (inner) return { drag, click: type ?? (() => isSelected && select(inner)) };
  // An empty placeholder opens at the first click, other shapes only when they were already
  // selected.
  const waitsForText = isShape(node) && node.placeholder !== undefined && !textOf(node);
  const opens = (isSelected || waitsForText) && takesText(node);
  return { drag, click: type ?? (() => opens && startTyping({ at })) };
}

/** What a click does where one points at words: it puts the caret there. */
function typingAt(
  event: ReactPointerEvent,
  pointing: Pointing,
  node: RenderNode,
  group?: RenderNode,
): Intent["click"] {
  // A child's box is in the space of its group, so both the test for words and the search for the
  // cell need the converted point.
  const point = inGroup(group, pointing.point);
  if (!isOnWords(node, { ...pointing, point })) return undefined;
  return isDouble => {
    select({ nodes: [node], group, cell: cellAt(node, point) });
    return startTyping({ at: { left: event.clientX, top: event.clientY }, isDouble });
  };
}

function childAt(group: GroupNode, pointing: Pointing) {
  const point = inGroup(group, pointing.point);
  // `nodeAt` leaves out lines that are merely near, so this also finds a line whose box holds the
  // point.
  return (
    nodeAt(group.children, { ...pointing, point }) ??
    group.children.findLast(child => covers(child, point))
  );
}

/** Until the button is let go, or Escape takes the drag back. */
function follow(event: ReactPointerEvent<HTMLElement>, sheet: HTMLElement, intent: Intent): void {
  const { clientX, clientY, currentTarget: surface } = event;
  // Held for the whole drag, so that `from` and each `to` stay in the same space.
  const { group } = deck.now.selection;
  const from = inGroup(group, pointOn(sheet, event).point);
  const listening = new AbortController();
  const options = { signal: listening.signal, capture: true };
  let gesture: Gesture | undefined;
  let isDouble = false;

  const move = (now: PointerEvent) => {
    // The slack counts only until the gesture exists: 2 across and 2 down is still a click, 3 and
    // 1 starts a drag. After that, moving back to the start is a move like any other.
    if (!gesture && Math.hypot(now.clientX - clientX, now.clientY - clientY) <= SLACK) return;
    const { point, px } = pointOn(sheet, now);
    gesture ??= intent.drag();
    gesture.move({ from, to: inGroup(group, point), px, shiftKey: now.shiftKey });
  };
  const end = (isCancelled: boolean) => {
    // Removes all the listeners at once, so that letting go after Escape does not end the gesture
    // a second time.
    listening.abort();
    if (gesture) void gesture.end(isCancelled);
    else if (!isCancelled) void intent.click?.(isDouble);
  };
  const key = (pressed: KeyboardEvent) => {
    // No command may change what the hand is holding.
    pressed.preventDefault();
    pressed.stopPropagation();
    if (pressed.key === "Escape") end(true);
  };
  // The browser sends `mousedown` after `pointerdown`, so this still hears the press that is being
  // handled. Its `detail` counts the clicks; a third one is not a double.
  const count = ({ detail }: MouseEvent) => {
    isDouble = detail === 2;
  };
  surface.setPointerCapture(event.pointerId);
  window.addEventListener("mousedown", count, options);
  window.addEventListener("pointermove", move, options);
  window.addEventListener("pointerup", () => end(false), options);
  window.addEventListener("pointercancel", () => end(true), options);
  window.addEventListener("keydown", key, options);
}
