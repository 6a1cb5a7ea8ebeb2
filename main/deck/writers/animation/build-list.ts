import {
  appendContent,
  childSpans,
  childXml,
  childXmls,
  editChildren,
  elementXml,
  ownAttribute,
  putChild,
  xmlElement,
} from "../../../common/xml/patch.ts";
import type { AnimationEntry } from "./entries.ts";

/** A newly written effect, and the number that tells it from the other effects of its shape. */
export interface Build {
  readonly entry: AnimationEntry;
  readonly grpId: number;
}

const timingOrder = ["p:tnLst", "p:bldLst", "p:extLst"];

/** How an effect and its build entry name each other. */
export const buildKey = (spid: unknown, grpId: unknown) => `${spid}/${grpId}`;

const keyOfBuild = (xml: string) => buildKey(ownAttribute(xml, "spid"), ownAttribute(xml, "grpId"));

/** The `buildKey` of every effect in some nodes of a timing. */
export function buildKeysIn(nodes: string): Set<string> {
  const keys = new Set<string>();
  for (const { 0: tag, index } of nodes.matchAll(/<p:cTn\b[^<>]*\sgrpId=[^<>]*>/g)) {
    const spid = ownAttribute(elementXml(nodes.slice(index), "p:spTgt"), "spid");
    keys.add(buildKey(spid, ownAttribute(tag, "grpId")));
  }
  return keys;
}

/** The timing without the text builds that none of these effects names; other kinds of builds stay. */
export function keepBuildEntries(timing: string, keys: ReadonlySet<string>): string {
  return editChildren(timing, "p:bldLst", list => {
    const kept = editChildren(list, "p:bldP", build => (keys.has(keyOfBuild(build)) ? build : ""));
    return childSpans(kept).length > 0 ? kept : "";
  });
}

/** The timing with the build entries that new effects lack. One entry serves all paragraphs of a shape. */
export function appendBuildEntries(timing: string, builds: readonly Build[]): string {
  const list = childXml(timing, "p:bldLst") ?? "<p:bldLst/>";
  const present = childXmls(list, "p:bldP");
  const keys = new Set(childXmls(list).map(keyOfBuild));
  const byParagraph = new Set(
    present
      .filter(xml => ownAttribute(xml, "build") === "p")
      .map(xml => Number(ownAttribute(xml, "spid"))),
  );
  const added = builds.map(({ entry: { spid }, grpId }) => {
    const hasParagraphs = builds.some(
      ({ entry }) => entry.spid === spid && entry.paragraph !== undefined,
    );
    if (keys.has(buildKey(spid, grpId)) || (hasParagraphs && byParagraph.has(spid))) return "";
    if (hasParagraphs) byParagraph.add(spid);
    return xmlElement("p:bldP", { spid, grpId, ...(hasParagraphs && { uiExpand: 1, build: "p" }) });
  });
  return added.some(Boolean)
    ? putChild(timing, appendContent(list, added.join("")), timingOrder)
    : timing;
}
