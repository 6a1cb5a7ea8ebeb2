import { posix } from "node:path";
import { ownAttribute, xmlElement } from "../../../common/xml/patch.ts";
import { childrenNamed, firstChild } from "../../../common/xml/tree.ts";
import type { Box } from "../../model/index.ts";
import {
  type OpenedDeck,
  type PptxArchive,
  parsePlaceholders,
  parseXfrm,
} from "../../reader/index.ts";
import { placeholderTransform } from "../../reader/text/placeholders.ts";
import { lookup } from "../../reader/values.ts";
import { uprightTransform, xfrmXml } from "../element/transform.ts";
import { targetPartOf } from "../package/relationships.ts";
import { cSldNameOr, partNumber } from "../slide/master-view.ts";

/** A placeholder of a layout, and where it stands in EMU. */
export interface LayoutPlaceholder extends Box {
  /** Both as written; empty when the placeholder has none. */
  type: string;
  idx: string;
  /** What a page shows in it while it is empty. */
  hint: string;
}

/** A layout as it is offered for a new slide. */
export interface LayoutInfo {
  path: string;
  name: string;
  layoutType: string;
  placeholders: LayoutPlaceholder[];
}

const PLACEHOLDER_HINTS = {
  title: "Click to add title",
  ctrTitle: "Click to add title",
  subTitle: "Click to add subtitle",
  obj: "Click to add content",
};

const SKIPPED_PLACEHOLDER_TYPES = ["ftr", "sldNum", "dt", "pic"];

export function layoutPlaceholder(type: string, idx: string, box: Box): LayoutPlaceholder {
  return { type, idx, ...box, hint: lookup(PLACEHOLDER_HINTS, type) ?? "Click to add text" };
}

export function isLayoutPart(archive: PptxArchive, path: string): boolean {
  return (
    /^ppt\/slideLayouts\/slideLayout\d+\.xml$/.test(path) &&
    Boolean(archive.readBytes(path)?.length)
  );
}

/** The paths of all layouts, in the order of the package. One that was deleted may still be there, but no master lists it. */
export function layoutPathsOf(archive: PptxArchive): string[] {
  const all = [...archive.entries.keys()].filter(path => isLayoutPart(archive, path));
  const listed = new Set(all.flatMap(path => listedLayouts(archive, path)));
  return listed.size > 0 ? all.filter(path => listed.has(path)) : all;
}

/** The layouts that the master of a layout lists. */
function listedLayouts(archive: PptxArchive, layoutPath: string): string[] {
  const master = archive.firstTarget(layoutPath, "slideMaster") ?? "";
  const list = firstChild(archive.readTree(master), "p:sldLayoutIdLst");
  const rels = archive.readRels(master);
  return childrenNamed(list, "p:sldLayoutId").flatMap(({ attributes }) => {
    const rel = rels.get(attributes["r:id"] ?? "");
    return (rel && targetPartOf(master, rel)) ?? [];
  });
}

/** The placeholders that a new slide takes from a layout. One without a place of its own stands where the master's does. */
export function readLayoutPlaceholders(
  archive: PptxArchive,
  layoutPath: string,
): LayoutPlaceholder[] {
  const master = archive.readTree(archive.firstTarget(layoutPath, "slideMaster"));
  const masterPlaceholders = master && parsePlaceholders(master, undefined);
  const shapes = childrenNamed(
    firstChild(archive.readTree(layoutPath), "p:cSld", "p:spTree"),
    "p:sp",
  );
  return shapes.flatMap(shape => {
    const ph = firstChild(shape, "p:nvSpPr", "p:nvPr", "p:ph")?.attributes;
    if (!ph || SKIPPED_PLACEHOLDER_TYPES.includes(ph.type ?? "")) return [];
    const xfrm = firstChild(shape, "p:spPr", "a:xfrm");
    const transform = firstChild(xfrm, "a:ext")
      ? parseXfrm(xfrm)
      : placeholderTransform({ masterPlaceholders }, ph);
    return transform ? layoutPlaceholder(ph.type ?? "", ph.idx ?? "", transform.offset) : [];
  });
}

/** The master of a slide's design; nothing for a slide that the deck lacks. */
export function masterOfSlide({ archive, deck }: OpenedDeck, index: number): string | undefined {
  const slide = deck.slides[index];
  return slide && archive.resolveSlideChain(slide.path).masterPath;
}

/** All layouts of a deck, or of one master, in the order of their numbers. */
export function listLayouts(archive: PptxArchive, ofMaster?: string): LayoutInfo[] {
  return layoutPathsOf(archive)
    .filter(path => !ofMaster || archive.firstTarget(path, "slideMaster") === ofMaster)
    .sort((one, other) => partNumber(one) - partNumber(other))
    .map(path => {
      const xml = archive.readText(path) ?? "";
      return {
        path,
        name: cSldNameOr(xml, posix.basename(path, ".xml")),
        layoutType: ownAttribute(xml, "type") ?? "custom",
        placeholders: readLayoutPlaceholders(archive, path),
      };
    });
}

/** A placeholder as an empty shape. `bodyPr`: what it says of the box around its text. */
export function placeholderShapeXml(
  placeholder: LayoutPlaceholder,
  id: number,
  bodyPr = "<a:bodyPr/>",
): string {
  const { type, idx } = placeholder;
  return (
    `<p:sp><p:nvSpPr>${xmlElement("p:cNvPr", { id, name: `ph${idx || 0}` })}<p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr>` +
    `<p:nvPr>${xmlElement("p:ph", { type: type || undefined, idx: idx || undefined })}</p:nvPr></p:nvSpPr>` +
    `<p:spPr>${xfrmXml(uprightTransform(placeholder))}</p:spPr><p:txBody>${bodyPr}<a:lstStyle/><a:p/></p:txBody></p:sp>`
  );
}
