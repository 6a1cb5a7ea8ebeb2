/**
 * Every change makes the scene of a slide anew, with all its elements, and may give them other keys. What is the same
 * to the user has the same mark here, so that a command finds what was chosen when it was given. A chain from each
 * scene to the next would do as well, but whoever holds the first one would keep them all.
 */
import type { RenderNode, SlideRender } from "../../../../main/deck/render/scene/index.ts";
import { findAgain, nodesIn } from "./nodes.ts";

const marks = new WeakMap<object, symbol>();

function markOf(thing: object): symbol {
  const mark = marks.get(thing) ?? Symbol();
  marks.set(thing, mark);
  return mark;
}

/** What an earlier thing is now, if it is still there. */
export function findSame<T extends object>(things: readonly T[], old: T): T | undefined {
  const mark = markOf(old);
  return things.find(thing => markOf(thing) === mark);
}

/** A scene takes the place of another one, and its elements those of the others. */
export function replace(old: SlideRender, scene: SlideRender): void {
  marks.set(scene, markOf(old));
  replaceNodes(nodesIn(old), nodesIn(scene));
}

function replaceNodes(old: readonly RenderNode[], nodes: readonly RenderNode[]): void {
  const found = new Map(old.map(node => [node, findAgain(nodes, node)]));
  const known = new Set(found.values());
  for (const [i, node] of old.entries()) {
    // An element's first edit may give it another key too: then only its place tells.
    const inPlace = old.length === nodes.length && !known.has(nodes[i]) ? nodes[i] : undefined;
    const now = found.get(node) ?? inPlace;
    if (!now) continue;
    marks.set(now, markOf(node));
    if (node.type === "group" && now.type === "group") replaceNodes(node.children, now.children);
  }
}
