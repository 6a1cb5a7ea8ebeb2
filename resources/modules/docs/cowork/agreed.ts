/**
 * What a commit makes of a room's text. Anybody there may have written its steps, by hand too, and each member saves
 * the XML in them. So a step that cannot be read is passed over, and XML that would tear a file gives way to what is
 * harmless. That follows from the room's text and the commit alone, never from a page's own file or words, and nothing
 * but attributes and marks is changed: all members, the author too, end with one text, and no place in it moves.
 */
import type { Node } from "prosemirror-model";
import { AttrStep, Step, Transform } from "prosemirror-transform";
import { schema } from "../model/schema.ts";
import { harmlessAttrs, harmlessMark } from "./harmless.ts";

/** The steps by which everybody gets from one text to the next. */
export function agreedSteps(before: Node, commit: readonly unknown[]): Transform {
  const text = new Transform(before);
  for (const json of commit) {
    const step = readableStep(text.doc, json);
    if (step) text.step(step);
    for (const mend of mendsFor(text.doc)) text.step(mend);
  }
  return text;
}

/** A text as everybody takes it that a member has given for the room's. Throws for what is none. */
export function agreedText(json: unknown): Node {
  const text = new Transform(schema.nodeFromJSON(json));
  for (const mend of mendsFor(text.doc)) text.step(mend);
  text.doc.check();
  return text.doc;
}

function readableStep(doc: Node, json: unknown): Step | undefined {
  try {
    const step = Step.fromJSON(schema, json);
    const after = step.apply(doc).doc;
    return after && isValid(after) ? step : undefined;
  } catch {
    return undefined;
  }
}

/** Looked at whole. A node never changes, and most of them stand in every later version of a text. */
const [valid, sound] = [new WeakSet<Node>(), new WeakSet<Node>()];

/** A step checks only the nodes that it opens. */
function isValid(node: Node): boolean {
  if (valid.has(node)) return true;
  const isWhole = node.type.validContent(node.content) && node.children.every(isValid);
  if (isWhole) valid.add(node);
  return isWhole;
}

function mendsFor(doc: Node): Step[] {
  const mends = new Transform(doc);
  const visit = (node: Node, pos: number): boolean => {
    if (sound.has(node)) return true;
    const before = mends.steps.length;
    for (const [name, value] of Object.entries(harmlessAttrs(node)))
      if (value !== node.attrs[name]) mends.step(new AttrStep(pos, name, value));
    for (const mark of node.marks) {
      const harmless = harmlessMark(mark);
      if (!harmless) mends.removeMark(pos, pos + node.nodeSize, mark);
      else if (harmless !== mark) mends.addMark(pos, pos + node.nodeSize, harmless);
    }
    let isSound = mends.steps.length === before;
    node.forEach((child, offset) => {
      isSound = visit(child, pos + 1 + offset) && isSound;
    });
    if (isSound) sound.add(node);
    return isSound;
  };
  // The document itself has no attributes, and its content begins at 0.
  visit(doc, -1);
  return mends.steps;
}
