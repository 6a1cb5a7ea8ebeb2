/*
 * Turns the timing XML in a slide's body suffix into a flat list of animation entries, in the
 * order in which the effects stand in the main sequence. A walk over the tags keeps a stack of the
 * open p:par elements with their start delays, so an effect's start is its own delay plus the
 * delays around it within the click step. Each result also keeps the place of its XML, which lets
 * the writer replace or reuse single effects through the same walk.
 */
import { elementXml, ownAttribute, sliceOf } from "../../../common/xml/patch.ts";
import {
  attributeOf,
  findElement,
  findTag,
  nextTag,
  type XmlSpan,
} from "../../../common/xml/tags.ts";
import type { SlideModel } from "../../model/index.ts";
import { defined, flag, integerOf, parseIntOr } from "../../reader/values.ts";
import { largestNumber } from "../package/parts.ts";
import {
  type AnimationEntry,
  DEFAULT_MOTION_PATH,
  effectFromPreset,
  type TimedEntry,
  triggerTime,
} from "./entries.ts";

/** An effect of the main sequence, and where its p:par stands in the timing. */
export interface EffectNode extends TimedEntry {
  /**
   * Offsets into the very timing text that was read; they no longer fit once that text has been
   * spliced.
   */
  readonly span: XmlSpan;
  /** When the nodes around it start, within the click step. */
  readonly offsetMs: number;
}

/** A slide's animations in playing order; none when it has no main sequence. */
export function readSlideAnimations({ bodySuffix }: SlideModel): AnimationEntry[] {
  return readEffectNodes(elementXml(bodySuffix, "p:timing") ?? "").map(({ entry }) => entry);
}

/** The first p:cTn of a type, such as "mainSeq". */
export function findTimeNode(timing: string, nodeType: string): XmlSpan | undefined {
  for (let tag = findTag(timing, "p:cTn"); tag; tag = findTag(timing, "p:cTn", tag.end))
    if (attributeOf(timing, tag, "nodeType") === nodeType)
      return findElement(timing, "p:cTn", tag.start);
  return undefined;
}

/** The effects of a timing's main sequence that play on a shape. */
export function readEffectNodes(timing: string): EffectNode[] {
  const sequence = findTimeNode(timing, "mainSeq");
  const nodes: EffectNode[] = [];
  const around: { start: number; delay: number }[] = [];
  let tag = sequence && nextTag(timing, sequence.start);
  for (let next = 0; tag && sequence && tag.start < sequence.end; tag = nextTag(timing, next)) {
    next = tag.end;
    if (tag.name === "p:par" && tag.kind === "open") around.push({ start: tag.start, delay: 0 });
    if (tag.name === "p:par" && tag.kind === "close") around.pop();
    const par = around.at(-1);
    if (!par || tag.name !== "p:cTn" || tag.kind !== "open") continue;
    par.delay = startDelayAt(timing, tag.end);
    if (attributeOf(timing, tag, "presetClass") === undefined) continue;
    const span = findElement(timing, "p:par", par.start);
    if (!span) break;
    // The walk goes on behind the effect, so nodes inside it are not taken for further effects.
    // Its closing p:par is skipped as well, so it has to leave the stack here.
    around.pop();
    next = span.end;
    // The outermost node is the click step itself.
    const offsetMs = around.slice(1).reduce((sum, { delay }) => sum + delay, 0);
    // An inner p:par at 500 around an effect at 200 gives an offset of 500 and a start of 700.
    const startMs = offsetMs + par.delay;
    const entry = readEntry(sliceOf(timing, { start: tag.start, end: span.end }));
    if (!entry) continue;
    entry.delayMs = Math.max(startMs - triggerTime(entry.trigger, nodes.at(-1)), 0);
    nodes.push({ entry, startMs, span, offsetMs });
  }
  return nodes;
}

/**
 * Sticky, so it matches only right behind the opening p:cTn tag and cannot pick up the delay of a
 * node further in. An "indefinite" delay has no digits and counts as 0.
 */
const startDelay = /\s*<p:stCondLst>\s*<p:cond\b[^>]*?\sdelay="(\d+)"/y;

function startDelayAt(timing: string, at: number): number {
  startDelay.lastIndex = at;
  return Number(startDelay.exec(timing)?.[1] ?? 0);
}

/** What an effect's node says, but for its delay. */
function readEntry(node: string): AnimationEntry | undefined {
  const inner = (element: string, name: string) => ownAttribute(elementXml(node, element), name);
  const spid = integerOf(inner("p:spTgt", "spid"));
  if (spid === undefined) return undefined;
  const nodeType = ownAttribute(node, "nodeType");
  const effect = effectFromPreset(
    ownAttribute(node, "presetClass") ?? "",
    parseIntOr(ownAttribute(node, "presetID"), 0),
    parseIntOr(ownAttribute(node, "presetSubtype"), 0),
  );
  const path = inner("p:animMotion", "path") ?? DEFAULT_MOTION_PATH;
  // Any node type but withEffect and afterEffect counts as a click. The motion path loses its
  // closing E, so "M 0 0 L 1 0 E" becomes "M 0 0 L 1 0".
  return defined<AnimationEntry>({
    spid,
    effect,
    trigger:
      nodeType === "withEffect" ? "withPrev" : nodeType === "afterEffect" ? "afterPrev" : "onClick",
    durationMs:
      effect === "appear" || effect === "disappear" ? 0 : durationOf(node.slice(node.indexOf(">"))),
    delayMs: 0,
    paragraph: integerOf(inner("p:pRg", "st") ?? inner("p:pgRg", "st")),
    isControl: flag(ownAttribute(node, "presetClass") === "mediacall"),
    motionPath: effect === "motionPath" ? path.trim().replace(/E$/, "").trim() : undefined,
  });
}

function durationOf(content: string): number {
  // The longest duration inside the effect counts, doubled when it also runs backwards: 500 gives
  // 1000. The caller has cut off the effect's own opening tag, so a duration written there is not
  // seen.
  return largestNumber([content], /\sdur="(\d+)"/g) * (content.includes(' autoRev="1"') ? 2 : 1);
}
