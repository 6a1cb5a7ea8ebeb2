/** What a slide's animations play on: it must be there, or other programs drop all animations of the slide. */
import {
  childSpans,
  childXml,
  editChildren,
  editElement,
  editElements,
  editSpans,
  elementSpans,
  elementXml,
  ownAttribute,
  removeChildren,
  sliceOf,
  splice,
  withAttributes,
  xmlElement,
} from "../../../common/xml/patch.ts";
import { findElement } from "../../../common/xml/tags.ts";
import { parseIntOr } from "../../reader/values.ts";
import { findSlideBlock } from "./transition.ts";

function shapeIdsNamedIn(xml: string): Set<string> {
  return new Set(Array.from(xml.matchAll(/\sspid=["']([^"']*)/g), ([, id]) => id as string));
}

/** A slide's `bodySuffix` without the animations of shapes that are gone. */
export function pruneTiming(suffix: string, gone: ReadonlySet<string>): string {
  const span = findSlideBlock(suffix, "p:timing");
  if (!span || shapeIdsNamedIn(sliceOf(suffix, span)).isDisjointFrom(gone)) return suffix;
  const block = editElements(sliceOf(suffix, span), "p:timing", timing => {
    const pruned = editChildren(timing, "p:tnLst", list => pruneList(list, gone));
    const nodes = childXml(pruned, "p:tnLst");
    if (!nodes) return "";
    const animated = shapeIdsNamedIn(nodes);
    return editChildren(pruned, "p:bldLst", list =>
      editList(list, build => (animated.has(ownAttribute(build, "spid") ?? "") ? build : "")),
    );
  });
  return splice(suffix, span, findElement(block, "p:timing") ? block : "");
}

/** Edits the entries of a list; a list may not be empty, and goes with its last entry. */
function editList(list: string, edit: (entry: string) => string): string {
  const edited = editSpans(list, childSpans(list), entry => edit(entry));
  return childSpans(edited).length > 0 ? edited : "";
}

function pruneList(list: string, gone: ReadonlySet<string>): string {
  return editList(list, node => {
    const own = editChildren(node, "p:cTn", common => removeChildren(common, "p:childTnLst"));
    if (!shapeIdsNamedIn(own).isDisjointFrom(gone)) return "";
    if (own === node) return node;
    const pruned = editChildren(node, "p:cTn", common =>
      editChildren(common, "p:childTnLst", children => pruneList(children, gone)),
    );
    return pruned === own ? "" : pruned;
  });
}

/** In the place of the shape, for an effect on a paragraph that is gone. */
const NOTHING = "none";

/** The first and the last paragraph that an effect plays on; nothing when it plays on a whole shape. */
function paragraphsOf(target: string): readonly [first: number, last: number] | undefined {
  const range = elementXml(target, "p:pRg");
  if (range === undefined) return undefined;
  const first = parseIntOr(ownAttribute(range, "st"), 0);
  return [first, parseIntOr(ownAttribute(range, "end"), first)];
}

/** A slide's `bodySuffix` with the animations of a shape's paragraphs where those stand now; those of others go. */
export function followParagraphs(
  suffix: string,
  shapeId: string,
  places: ReadonlyMap<number, number>,
): string {
  const span = findSlideBlock(suffix, "p:timing");
  if (!span) return suffix;
  const moved = editElements(sliceOf(suffix, span), "p:spTgt", target => {
    const [first, last] = paragraphsOf(target) ?? [];
    if (ownAttribute(target, "spid") !== shapeId || first === undefined) return target;
    const now = [...places].flatMap(([old, place]) =>
      old >= first && old <= (last ?? first) ? place : [],
    );
    if (now.length === 0) return withAttributes(target, { spid: NOTHING });
    return editElement(target, "p:pRg", range =>
      withAttributes(range, { st: Math.min(...now), end: Math.max(...now) }),
    );
  });
  return pruneTiming(splice(suffix, span, moved), new Set([NOTHING]));
}

/** Edits what the effects of a timing play on. The controls of films and sounds are none: they work inside groups. */
function editEffectTargets(timing: string, edit: (target: string) => string): string {
  const controls = ["p:cMediaNode", "p:cmd"].flatMap(name => elementSpans(timing, name));
  return editSpans(timing, elementSpans(timing, "p:spTgt"), (target, _, { start, end }) =>
    controls.some(one => one.start < start && end < one.end) ? target : edit(target),
  );
}

/** A slide's `bodySuffix` in which a new group plays the animations of its members; of a text's paragraphs, the first one's. */
export function giveAnimationsToGroup(
  suffix: string,
  members: ReadonlySet<string>,
  groupId: string,
): string {
  const isMember = (xml: string | undefined) => members.has(ownAttribute(xml, "spid") ?? "");
  const firsts = new Map<string, number>();
  for (const target of elementSpans(suffix, "p:spTgt").map(span => sliceOf(suffix, span))) {
    const id = ownAttribute(target, "spid") ?? "";
    const [first = Number.POSITIVE_INFINITY] = paragraphsOf(target) ?? [];
    if (isMember(target)) firsts.set(id, Math.min(first, firsts.get(id) ?? first));
  }
  let result = suffix;
  for (const [id, first] of firsts)
    result = followParagraphs(result, id, new Map([[first, first]]));
  const span = findSlideBlock(result, "p:timing");
  if (!span || firsts.size === 0) return suffix;
  // An effect names its build, which only single shapes have.
  const unbuilt = editElements(sliceOf(result, span), "p:bldLst", list =>
    editList(list, build => (isMember(build) ? "" : build)),
  ).replace(/<p:cTn\b[^<>]*\sgrpId=[^<>]*>/g, (tag, at: number, timing: string) =>
    isMember(elementXml(timing.slice(at), "p:spTgt")) ? withAttributes(tag, { grpId: null }) : tag,
  );
  const given = editEffectTargets(unbuilt, target =>
    isMember(target) ? xmlElement("p:spTgt", { spid: groupId }) : target,
  );
  return splice(result, span, given);
}
