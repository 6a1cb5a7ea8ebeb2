/*
 * Checks the writers for transitions, backgrounds and animations on short pieces of slide XML, and
 * the master and layout views on a whole package. The XML results are mostly compared as complete
 * text, so the order of attributes counts too.
 */
import { expect, test } from "vitest";
import { PptxArchive } from "../../reader/index.ts";
import { alternatives, timing } from "../../testing/edited-deck.ts";
import { schoolPackage } from "../../testing/school-deck.ts";
import {
  advanceTimeOf,
  giveAnimationsToGroup,
  listMastersAndLayouts,
  loadMasterOrLayoutView,
  pruneTiming,
  setBackgroundXml,
  setSlideShowAttr,
  setTransitionXml,
  transitionNameOf,
} from "../index.ts";

const suffix = (middle: string) =>
  `</p:spTree></p:cSld><p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>${middle}</p:sld>`;
const fade = `<p:transition spd="slow" advTm="5000"><p:fade/></p:transition>`;

// The second row drops spd but keeps advTm; in the third, "none" still leaves a bare p:transition,
// because the time needs an element to stand on.
test.each([
  ["<p:timing/>", "zoom", "<p:transition><p:zoom/></p:transition><p:timing/>"],
  [fade, "push", `<p:transition advTm="5000"><p:push dir="u"/></p:transition>`],
  [alternatives(fade), "none", `<p:transition advTm="5000"/>`],
] as const)("a transition replaces the old one and keeps its time: %#", (old, name, expected) => {
  expect(setTransitionXml(suffix(old), name)).toBe(suffix(expected));
});

test("a morph is read back, with its time in both alternatives", () => {
  // A morph is written as two p:transition elements, so the time must occur twice.
  const xml = setTransitionXml(suffix(fade), "morph");
  expect([transitionNameOf(xml), advanceTimeOf(xml), xml.match(/advTm/g)?.length]).toEqual([
    "morph",
    5000,
    2,
  ]);
});

test("a slide has one background and says once that it is hidden", () => {
  // The prefix is already hidden and has a background: a second show attribute would make the XML
  // malformed.
  const prefix = `<p:sld show="0"><p:cSld name="a"><p:bg bwMode="auto"><p:bgRef/></p:bg><p:spTree>`;
  expect(setSlideShowAttr(setBackgroundXml(prefix, "none"), true)).toBe(
    `<p:sld show="0"><p:cSld name="a"><p:bg><p:bgPr><a:noFill/><a:effectLst/></p:bgPr></p:bg><p:spTree>`,
  );
});

test.each([
  [timing(2, 3), timing(3)],
  [timing(3), timing(3)],
  [timing(2), ""],
  [alternatives(timing(2, 3)), alternatives(timing(3))],
  [alternatives(timing(2)), ""],
])("the animations of a shape that is gone go with it: %#", (before, after) => {
  // Shape 2 is gone each time. When it was the only one animated, the whole p:timing goes, along
  // with the alternatives around it.
  expect(pruneTiming(suffix(before), new Set(["2"]))).toBe(suffix(after));
});

test("a new group plays the animations of its members, but a film in it keeps its controls", () => {
  const film = `<p:cMediaNode><p:tgtEl><p:spTgt spid="3"/></p:tgtEl></p:cMediaNode>`;
  // In the replacement, $& puts the matched closing tag back, so the film becomes the last entry
  // of the list.
  const given = giveAnimationsToGroup(
    suffix(timing(2, 3, 4).replace("</p:tnLst>", `${film}$&`)),
    new Set(["2", "3"]),
    "7",
  );
  // In document order, shapes 2 and 3 have become 7, 4 is no member, and the film keeps 3; the
  // last 4 stands behind the node list, where no entry for 2 or 3 is left.
  expect(Array.from(given.matchAll(/ spid="(\d)"/g), ([, id]) => id).join("")).toBe("77434");
});

test("a layout is listed after its master, and shown with the master's places and shapes", () => {
  const archive = new PptxArchive(schoolPackage([{}], { ornaments: 2 }));
  const parts = listMastersAndLayouts(archive);
  expect(parts.map(({ name }) => name)).toEqual([
    "slideMaster1",
    "Title and Content",
    "Two Content",
    "Title Only",
  ]);
  const [master, layout] = parts.map(({ partPath }) => loadMasterOrLayoutView(archive, partPath));
  // The layout's first element has the same place as the master's.
  expect(layout?.elements[0]?.transform).toEqual(master?.elements[0]?.transform);
  expect([master?.decorations, layout?.decorations?.length]).toEqual([undefined, 2]);
});
