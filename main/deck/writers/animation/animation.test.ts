/*
 * Tests that animation entries survive being written into a slide's timing XML and read back. Most
 * cases go through one helper that writes a list, parses the result, reads it again and returns
 * the XML for closer checks. A timing built by hand, with a preset that the table of effects
 * lacks, shows what has to stay untouched when entries around it are added, changed, moved or
 * deleted.
 */
import { expect, test } from "vitest";
import { parseXml } from "../../../common/xml/tree.ts";
import { buildSlideModel } from "../../reader/index.ts";
import { slideXml } from "../../testing/small-deck.ts";
import { ANIMATION_PRESETS, type AnimationEffect, type AnimationEntry } from "./entries.ts";
import { readSlideAnimations } from "./read-timing.ts";
import { writeSlideAnimations } from "./write-timing.ts";

const slideWith = (after = "") =>
  buildSlideModel({ path: "", slideXml: slideXml("", { after }), ctx: {} });

const entry = (spid: number, more: Partial<AnimationEntry> = {}): AnimationEntry => ({
  spid,
  effect: "fade",
  trigger: "onClick",
  durationMs: 500,
  delayMs: 0,
  ...more,
});

/** Writes a list, sees that it reads back from sound XML, and gives that XML. */
function written(after: string, entries: AnimationEntry[]): string {
  // Writing changes the slide object in place, so the same object is read again and its suffix
  // returned.
  const slide = slideWith(after);
  writeSlideAnimations(slide, entries);
  parseXml(slide.bodyPrefix + slide.bodySuffix);
  expect(readSlideAnimations(slide)).toEqual(entries);
  return slide.bodySuffix;
}

/**
 * The pattern needs the g flag, or matchAll throws, and a group, whose content is what is
 * returned.
 */
const valuesOf = (xml: string, pattern: RegExp) =>
  [...xml.matchAll(pattern)].map(match => match[1]);

const par = (node: string, delay: number | string, children: string) =>
  `<p:par><p:cTn ${node}><p:stCondLst><p:cond delay="${delay}"/></p:stCondLst><p:childTnLst>${children}</p:childTnLst></p:cTn></p:par>`;
/**
 * Preset 42 is not in ANIMATION_PRESETS, so it reads as "fade", the plainest entrance. Written
 * anew it would look different, which is how the tests can tell that the old XML was kept.
 */
const foreign = (id: number, spid: number, nodeType: string, delay: number) =>
  par(
    `id="${id}" presetID="42" presetClass="entr" grpId="0" nodeType="${nodeType}"`,
    delay,
    `<p:anim><p:cBhvr><p:cTn id="${id + 1}" dur="500"/><p:tgtEl><p:spTgt spid="${spid}"/></p:tgtEl></p:cBhvr></p:anim>`,
  );
const [first, second] = [foreign(5, 2, "clickEffect", 0), foreign(8, 3, "afterEffect", 250)];
const step = par(`id="3"`, "indefinite", par(`id="4"`, 0, first) + par(`id="7"`, 500, second));
/**
 * The ids run from 1 to 9 without repeats, so a duplicate after an edit comes from the writer.
 */
const timing = (others = "") =>
  `<p:timing><p:tnLst><p:par><p:cTn id="1" nodeType="tmRoot"><p:childTnLst><p:seq><p:cTn id="2" nodeType="mainSeq">` +
  `<p:childTnLst>${step}</p:childTnLst></p:cTn></p:seq>${others}</p:childTnLst></p:cTn></p:par></p:tnLst>` +
  `<p:bldLst><p:bldP spid="2" grpId="0" animBg="1"/><p:bldP spid="3" grpId="0"/></p:bldLst></p:timing>`;
const [one, two] = [entry(2), entry(3, { trigger: "afterPrev", delayMs: 250 })];

test("every effect reads back, with each trigger", () => {
  const triggers = ["withPrev", "afterPrev", "onClick"] as const;
  // "appear" and "disappear" have no length in their XML and read back as 0. The list starts with
  // "withPrev", which covers an effect that has none before it. Shape 2 gets the entries with a
  // paragraph (0, 4, 8 and so on), yet just one build entry is expected for it.
  const entries = (Object.keys(ANIMATION_PRESETS) as AnimationEffect[]).map((effect, i) =>
    entry(2 + (i % 4), {
      effect,
      trigger: triggers[i % 3],
      delayMs: 10 * i,
      durationMs: effect.endsWith("ppear") ? 0 : 500,
      ...(effect === "motionPath" && { motionPath: "M 0 0 L 1 1" }),
      ...(i % 4 === 0 && { paragraph: i }),
    }),
  );
  const xml = written("<p:extLst/>", entries);
  expect(xml).toMatch(/<\/p:timing><p:extLst\/>/);
  expect(valuesOf(xml, /<p:bldP spid="2"( [^>]*)\//g)).toEqual([
    ` grpId="0" uiExpand="1" build="p"`,
  ]);
});

test("nodes are numbered effect by effect, then their click step", () => {
  // The first fade takes 3 for its node, 4 and 5 for showing and hiding, and 6 for its filter; 5
  // is missing because a fade in never hides. The click step around it then takes 7 and 8.
  expect(valuesOf(written("", [entry(4), entry(5)]), / id="(\d+)"/g).join()).toBe(
    "1,2,7,8,3,4,6,13,14,9,10,12",
  );
});

test("a delay counts from the end of the effect before, also where chains have nodes of their own", () => {
  // The second effect starts at 500 + 250 = 750 ms. The first ends at 500, so its delay reads as
  // 250.
  expect(readSlideAnimations(slideWith(timing()))).toEqual([one, two]);
});

// The last column lists XML that must still be there. A new effect on shape 2 gets grpId 1, since
// 0 is taken. A changed delay replaces the 250 alone, as the 500 stands on the node around it.
test.each([
  [
    "a click step added",
    [one, two, entry(2, { effect: "spin" })],
    [step, `<p:bldP spid="2" grpId="1"/>`],
  ],
  [
    "the last effect changed",
    [one, { ...two, effect: "zoom" as const }],
    [first, `<p:cTn id="7">`],
  ],
  ["a delay changed", [one, { ...two, delayMs: 100 }], [first, foreign(8, 3, "afterEffect", 100)]],
  [
    "the second deleted",
    [one],
    [first, `<p:bldLst><p:bldP spid="2" grpId="0" animBg="1"/></p:bldLst>`],
  ],
  ["the order changed", [entry(3), one], [first, foreign(8, 3, "clickEffect", 0)]],
])("another program's effects survive %s", (_, entries, kept) => {
  const xml = written(timing(), entries);
  for (const piece of kept) expect(xml).toContain(piece);
  // The space before id keeps spid from matching.
  const ids = valuesOf(xml, / id="(\d+)"/g);
  expect(new Set(ids).size).toBe(ids.length);
});

test("without animations only what else the timing holds stays", () => {
  const triggered = `<p:seq><p:cTn id="20" nodeType="interactiveSeq"/></p:seq>`;
  expect(written(timing(), [])).not.toContain("timing");
  // The build list goes too, since no effect that its entries name is left.
  expect(written(timing(triggered), [])).toContain(
    `<p:childTnLst>${triggered}</p:childTnLst></p:cTn></p:par></p:tnLst></p:timing>`,
  );
});

test("a timing in alternatives is written in each of them, and goes with them", () => {
  const block = `<mc:AlternateContent><mc:Choice>${timing()}</mc:Choice><mc:Fallback>${timing()}</mc:Fallback></mc:AlternateContent>`;
  // Shape 3 must be gone from both branches, from the effects as well as from the build lists.
  expect(written(block, [one])).not.toContain(`spid="3"`);
  expect(written(block, [])).not.toContain("mc:");
});
