/*
 * Writes a list of animation entries back into a slide's timing XML by the gentlest of three ways
 * that works. First it tries to add click steps at the end or to replace one effect; then it
 * rebuilds the main sequence around the old nodes that still fit; last it writes a whole new
 * timing. A way that cannot serve returns undefined and so hands over to the next, while an empty
 * string is a real result and means that the timing goes. New nodes take ids above those in use,
 * and the build list is brought in line with the effects.
 */
import {
  appendContent,
  childSpans,
  childXml,
  editElement,
  editElements,
  editOrAddChild,
  elementSpans,
  elementXml,
  ownAttribute,
  replaceContent,
  sliceOf,
  splice,
  withAttributes,
} from "../../../common/xml/patch.ts";
import { findTag, siblingsFrom, type XmlSpan } from "../../../common/xml/tags.ts";
import type { SlideModel } from "../../model/index.ts";
import { integerOf } from "../../reader/values.ts";
import { largestNumber } from "../package/parts.ts";
import { findSlideBlock } from "../slide/transition.ts";
import {
  appendBuildEntries,
  type Build,
  buildKey,
  buildKeysIn,
  keepBuildEntries,
} from "./build-list.ts";
import { effectParXml, type NodeIds, parXml } from "./effect-xml.ts";
import {
  type AnimationEntry,
  effectStartTimes,
  isSameEffect,
  isSameEntry,
  type TimedEntry,
  TRIGGER_NODE_TYPES,
} from "./entries.ts";
import { type EffectNode, findTimeNode, readEffectNodes } from "./read-timing.ts";

type Entries = readonly AnimationEntry[];

/**
 * The schema fixes this order for the children of p:cTn, so a child that is missing has to be
 * added at its place here.
 */
const timeNodeOrder = [
  "p:stCondLst",
  "p:endCondLst",
  "p:endSync",
  "p:iterate",
  "p:childTnLst",
  "p:subTnLst",
];

/**
 * Makes these the slide's animations, changing as little as it can: what the list cannot say (sounds, triggers, other
 * programs' effects that were not changed) stays as it is written.
 */
export function writeSlideAnimations(slide: SlideModel, entries: Entries): void {
  const suffix = slide.bodySuffix;
  const span = findSlideBlock(suffix, "p:timing");
  if (span) {
    // Alternatives hold one timing for newer programs and one for older ones: both must play the same.
    const block = editElements(sliceOf(suffix, span), "p:timing", timing => {
      return (
        patchTimingMinimal(timing, entries) ?? rewriteTiming(timing, entries) ?? timingXml(entries)
      );
    });
    // When no timing is left inside the block, the block goes too, with any alternatives that
    // wrapped it.
    slide.bodySuffix = splice(suffix, span, findTag(block, "p:timing") ? block : "");
  } else {
    const at = placeOfTiming(suffix);
    if (at !== -1) slide.bodySuffix = splice(suffix, { start: at, end: at }, timingXml(entries));
  }
  slide.structureDirty = true;
}

function spanAround(xml: string, name: string, inner: XmlSpan): XmlSpan | undefined {
  return elementSpans(xml, name).find(({ start, end }) => start < inner.start && end > inner.end);
}

/** Before the slide's own extension list, else at its end. */
function placeOfTiming(suffix: string): number {
  const { elements, close } = siblingsFrom(
    suffix,
    suffix.lastIndexOf("</p:cSld>") + "</p:cSld>".length,
  );
  return (elements.find(({ name }) => name === "p:extLst") ?? close)?.start ?? -1;
}

function idsAbove(last: number): NodeIds {
  let id = last;
  return () => ++id;
}

function freeIdsOf(timing: string): NodeIds {
  // The leading space in the pattern keeps spid and grpId out of the count. With 12 as the highest
  // id the first new one is 13.
  return idsAbove(largestNumber([timing], /\sid="(\d+)"/g));
}

/** A whole new timing element; empty for no entries. */
function timingXml(entries: Entries): string {
  if (entries.length === 0) return "";
  // Ids 1 and 2 belong to the root and the main sequence below, so the steps begin at 3.
  const steps = clickStepsXml(entries, idsAbove(2), new Set());
  const root = `<p:cTn id="1" dur="indefinite" restart="never" nodeType="tmRoot">`;
  const nodes = `<p:par>${root}<p:childTnLst>${sequenceXml(2, steps.xml)}</p:childTnLst></p:cTn></p:par>`;
  return appendBuildEntries(`<p:timing><p:tnLst>${nodes}</p:tnLst></p:timing>`, steps.builds);
}

function sequenceXml(id: number, steps: string): string {
  const on = (list: string, event: string) =>
    `<${list}><p:cond evt="${event}" delay="0"><p:tgtEl><p:sldTgt/></p:tgtEl></p:cond></${list}>`;
  return (
    `<p:seq concurrent="1" nextAc="seek"><p:cTn id="${id}" dur="indefinite" nodeType="mainSeq">` +
    `<p:childTnLst>${steps}</p:childTnLst></p:cTn>${on("p:prevCondLst", "onPrev")}${on("p:nextCondLst", "onNext")}</p:seq>`
  );
}

/**
 * The click steps of a list. `taken` are the build keys of the effects that stay; `kept` holds the old node of each
 * entry that needs no new one.
 */
function clickStepsXml(
  entries: Entries,
  nextId: NodeIds,
  taken: ReadonlySet<string>,
  kept: readonly (string | undefined)[] = [],
): { xml: string; builds: Build[] } {
  // A copy, because rewriteTiming uses its own set afterwards to choose which old build entries
  // stay; keys of new effects must not get into it.
  const keys = new Set(taken);
  const builds: Build[] = [];
  const newEffect = (timed: TimedEntry) => {
    // Takes the lowest group number still free for the shape: with 0 and 1 taken it becomes 2.
    let grpId = 0;
    while (keys.has(buildKey(timed.entry.spid, grpId))) grpId++;
    keys.add(buildKey(timed.entry.spid, grpId));
    builds.push({ entry: timed.entry, grpId });
    return effectParXml(timed, grpId, nextId);
  };
  let xml = "";
  let effects = "";
  effectStartTimes(entries).forEach((timed, i) => {
    const old = kept[i];
    effects += old === undefined ? newEffect(timed) : retimed(old, timed);
    // Effects gather until the next entry waits for a click or the list ends. The triggers
    // onClick, withPrev, onClick thus give two steps, the first with two effects.
    if ((entries[i + 1]?.trigger ?? "onClick") !== "onClick") return;
    // Only the first step can start without a click; its delay is then 0 instead of "indefinite".
    const startsAlone = xml === "" && entries[0]?.trigger !== "onClick";
    const outer = { id: nextId(), fill: "hold" };
    xml += parXml(
      outer,
      startsAlone ? 0 : "indefinite",
      parXml({ id: nextId(), fill: "hold" }, 0, effects),
    );
    effects = "";
  });
  return { xml, builds };
}

/** An effect's old node with a new trigger and start. */
function retimed(par: string, { entry, startMs }: TimedEntry): string {
  // Only the node type and the start delay are written anew; the rest of the node, such as a
  // sound, stays as it was. The delay counts from the start of the p:par around the effect.
  return editElement(par, "p:cTn", node =>
    editOrAddChild(
      withAttributes(node, { nodeType: TRIGGER_NODE_TYPES[entry.trigger] }, "last"),
      "p:stCondLst",
      timeNodeOrder,
      list =>
        editOrAddChild(list, "p:cond", ["p:cond"], cond =>
          withAttributes(cond, { delay: startMs }),
        ),
    ),
  );
}

function editNodeList(timing: string, node: XmlSpan, edit: (list: string) => string): string {
  return splice(
    timing,
    node,
    editOrAddChild(sliceOf(timing, node), "p:childTnLst", timeNodeOrder, edit),
  );
}

/** The timing with click steps added at the end, or with one effect replaced; nothing for any other change. */
function patchTimingMinimal(timing: string, entries: Entries): string | undefined {
  const nodes = readEffectNodes(timing);
  // Compares by position and only as far as the old nodes go. Three unchanged nodes and four
  // entries leave nothing changed, and the fourth entry is what gets added.
  const changed = nodes.filter(({ entry }, i) => !isSameEntry(entry, entries[i]));
  if (nodes.length === 0) return undefined;
  if (changed.length === 0) return appendSteps(timing, entries, entries.slice(nodes.length));
  const [node] = changed;
  if (!node || changed.length > 1 || entries.length !== nodes.length) return undefined;
  return replaceEffect(timing, entries, node, nodes.indexOf(node));
}

function appendSteps(timing: string, entries: Entries, added: Entries): string | undefined {
  const sequence = findTimeNode(timing, "mainSeq");
  // True when an added entry plays on a whole shape and another entry on one of its paragraphs, or
  // the other way round; such a list goes to the full rewrite.
  const mixesTargets = added.some(({ spid, paragraph }) =>
    entries.some(
      other => other.spid === spid && (other.paragraph === undefined) !== (paragraph === undefined),
    ),
  );
  // Only whole steps can be appended. An added effect that plays with or after the previous one
  // would belong inside the last old step.
  if (!sequence || added[0]?.trigger !== "onClick" || mixesTargets) return undefined;
  const steps = clickStepsXml(added, freeIdsOf(timing), buildKeysIn(timing));
  const longer = editNodeList(timing, sequence, list => appendContent(list, steps.xml));
  return appendBuildEntries(longer, steps.builds);
}

function replaceEffect(
  timing: string,
  entries: Entries,
  node: EffectNode,
  index: number,
): string | undefined {
  const { entry, startMs } = effectStartTimes(entries)[index] as TimedEntry;
  const { spid, trigger, paragraph } = node.entry;
  const isAlike = entry.spid === spid && entry.trigger === trigger && entry.paragraph === paragraph;
  // The effect must be the last of its step, since a new duration or delay could shift the effects
  // that start after it.
  const endsStep = (entries[index + 1]?.trigger ?? "onClick") === "onClick";
  // The nodes around the effect already start at offsetMs, and its own delay cannot go below 0.
  // With an offset of 500 a start of 700 leaves a delay of 200, while a start of 300 needs the
  // full rewrite.
  if (!isAlike || !endsStep || startMs < node.offsetMs) return undefined;
  const old = sliceOf(timing, node.span);
  const timed = { entry, startMs: startMs - node.offsetMs };
  if (isSameEffect(entry, node.entry)) return splice(timing, node.span, retimed(old, timed));
  // Keeps the group number of the old node, so that the build entry of this effect still refers to
  // it. Without one, the number of earlier entries on the shape is used.
  const grpId =
    integerOf(ownAttribute(elementXml(old, "p:cTn"), "grpId")) ??
    entries.slice(0, index).filter(other => other.spid === spid).length;
  return splice(timing, node.span, effectParXml(timed, grpId, freeIdsOf(timing)));
}

/** The timing with a new main sequence: empty when nothing is left of it, nothing when it has no place for one. */
function rewriteTiming(timing: string, entries: Entries): string | undefined {
  const sequence = findTimeNode(timing, "mainSeq");
  const holder = sequence ?? findTimeNode(timing, "tmRoot");
  if (!holder) return undefined;
  // The timing without its main sequence, cut out with the p:seq around it so that no empty shell
  // is left. Whatever remains belongs to other sequences.
  const others = sequence
    ? splice(timing, spanAround(timing, "p:seq", sequence) ?? sequence, "")
    : timing;
  if (entries.length === 0) {
    const root = findTimeNode(others, "tmRoot");
    // If the root holds nothing else, the empty result removes the timing. Otherwise the other
    // sequences stay, with just the build entries that they use.
    const rest = childSpans(childXml(root && sliceOf(others, root), "p:childTnLst") ?? "");
    return rest.length === 0 ? "" : keepBuildEntries(others, buildKeysIn(others));
  }
  const kept = unchangedNodes(timing, entries);
  // Entries without an old node are undefined in `kept`, and join turns those into nothing.
  const taken = buildKeysIn(others + kept.join(""));
  const nextId = freeIdsOf(timing);
  const { xml, builds } = clickStepsXml(entries, nextId, taken, kept);
  const written = editNodeList(timing, holder, list =>
    sequence ? replaceContent(list, xml) : appendContent(list, sequenceXml(nextId(), xml)),
  );
  // Old build entries are sorted out before the new ones come in: the new keys are not in `taken`,
  // so the other order would drop them again.
  return appendBuildEntries(keepBuildEntries(written, taken), builds);
}

/** For each entry the text of an old node that plays its effect; no node serves twice. */
function unchangedNodes(timing: string, entries: Entries): (string | undefined)[] {
  const free = readEffectNodes(timing);
  const take = (fits: (old: AnimationEntry) => boolean) => {
    const index = free.findIndex(({ entry }) => fits(entry));
    const [node] = index === -1 ? [] : free.splice(index, 1);
    return node && sliceOf(timing, node.span);
  };
  // Exact matches are handed out for all entries before looser ones. In a single pass an early
  // entry could take, as merely the same effect, the node that a later entry matches exactly.
  const same = entries.map(entry => take(old => isSameEntry(entry, old)));
  return entries.map((entry, i) => same[i] ?? take(old => isSameEffect(entry, old)));
}
