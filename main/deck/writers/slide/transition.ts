/** How a slide comes on and when it goes. Each function takes a slide's `bodySuffix`. */
import {
  editElements,
  elementSpans,
  elementXml,
  ownAttribute,
  sliceOf,
  splice,
  withAttributes,
  xmlElement,
} from "../../../common/xml/patch.ts";
import { findElement, findTag, type XmlSpan } from "../../../common/xml/tags.ts";
import { NAMESPACES } from "../namespaces.ts";

/**
 * Each key is also the local name of its element, since transitionNameOf searches for the keys
 * with p: in front.
 */
const TRANSITION_XML = {
  fade: "<p:fade/>",
  push: `<p:push dir="u"/>`,
  wipe: `<p:wipe dir="l"/>`,
  split: `<p:split orient="horz" dir="out"/>`,
  circle: "<p:circle/>",
  cover: `<p:cover dir="l"/>`,
  pull: `<p:pull dir="l"/>`,
  dissolve: "<p:dissolve/>",
  zoom: "<p:zoom/>",
  random: "<p:random/>",
};

/**
 * Programs that know p159 take the morph, others the fade. Both branches hold a p:transition, and
 * each needs the advance time.
 */
const MORPH_TRANSITION_XML =
  `<mc:AlternateContent xmlns:mc="${NAMESPACES.mc}"><mc:Choice xmlns:p159="${NAMESPACES.p159}" Requires="p159">` +
  `<p:transition xmlns:p14="${NAMESPACES.p14}" spd="slow" p14:dur="800"><p159:morph option="byObject"/></p:transition>` +
  `</mc:Choice><mc:Fallback><p:transition spd="slow"><p:fade/></p:transition></mc:Fallback></mc:AlternateContent>`;

type PlainTransition = keyof typeof TRANSITION_XML;
export type TransitionName = PlainTransition | "morph" | "none";

const plainNames = Object.keys(TRANSITION_XML) as PlainTransition[];
export const TRANSITION_NAMES: readonly TransitionName[] = [...plainNames, "morph", "none"];

/** Where a slide's p:transition or p:timing stands, with the alternatives around it when it is written in some. */
export function findSlideBlock(xml: string, name: string): XmlSpan | undefined {
  const span = findElement(xml, name);
  const surrounds = (block: XmlSpan) => span && block.start < span.start && span.end < block.end;
  // The surrounding alternatives are preferred, so that cutting the block leaves no empty shell or
  // second branch behind.
  return span && (elementSpans(xml, "mc:AlternateContent").find(surrounds) ?? span);
}

function insertTransition(xml: string, transition: string): string {
  const closing = /<\/p:cSld\s*>/.exec(xml);
  // A transition belongs behind p:clrMapOvr or, without one, behind p:cSld. The suffix starts
  // inside p:cSld, so its closing tag is all there is to search for. With neither, the XML stays
  // as it is.
  const at = findElement(xml, "p:clrMapOvr")?.end ?? (closing && closing.index + closing[0].length);
  return at === null ? xml : splice(xml, { start: at, end: at }, transition);
}

/** Replaces the transition; only the time after which the slide goes on by itself is kept. */
export function setTransitionXml(xml: string, name: TransitionName): string {
  const old = findSlideBlock(xml, "p:transition");
  let result = old ? splice(xml, old, "") : xml;
  if (name === "morph") result = insertTransition(result, MORPH_TRANSITION_XML);
  else if (name !== "none")
    result = insertTransition(result, xmlElement("p:transition", {}, TRANSITION_XML[name]));
  // The time is read from the untouched xml, as result has lost the old transition. With "none"
  // and a time of 5000, this adds a bare p:transition again; with no time it adds nothing.
  return setAdvanceTimeXml(result, advanceTimeOf(xml));
}

export function transitionNameOf(xml: string): TransitionName {
  const span = findSlideBlock(xml, "p:transition");
  const block = span ? sliceOf(xml, span) : "";
  // Morph is tested first: its fallback contains p:fade and would otherwise be read as a fade.
  if (/<(\w+:)?morph[\s/>]/.test(block)) return "morph";
  const tag = findTag(
    block,
    plainNames.map(name => `p:${name}`),
  );
  // slice(2) cuts off the p: prefix. A transition that holds only a time, or a kind not in the
  // table, counts as "none".
  return tag ? (tag.name.slice(2) as PlainTransition) : "none";
}

/** After how many milliseconds the slide goes on by itself; null when it waits. */
export function advanceTimeOf(xml: string): number | null {
  const time = ownAttribute(elementXml(xml, "p:transition"), "advTm") ?? "";
  // "5000" gives 5000; a missing value or one with anything but digits gives null.
  return /^\d+$/.test(time) ? Number(time) : null;
}

export function setAdvanceTimeXml(xml: string, advTm: number | null): string {
  // Every p:transition is edited, which keeps alternatives in step; null takes the attribute away
  // but leaves the element.
  if (findTag(xml, "p:transition"))
    return editElements(xml, "p:transition", transition =>
      withAttributes(transition, { advTm }, "last"),
    );
  return advTm === null ? xml : insertTransition(xml, xmlElement("p:transition", { advTm }));
}
