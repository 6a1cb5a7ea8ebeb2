/*
 * Builds the block for one `w:p` from both its parsed tree and its raw XML: the tree gives
 * properties and runs, the raw text serves for quick tests and for markers. Paragraphs that cannot
 * be parsed or are hidden leave early as passthrough blocks. For the rest, runs are collected
 * first, because the format depends on whether there are any; then list, else heading, decides the
 * type. Tracked changes to the paragraph's properties are read with the same format reader, so
 * former and present looks have the same shape.
 */
import { EMU_PER_PX } from "../../common/units.ts";
import type { DocxReadContext } from "../context.ts";
import type {
  BlockContent,
  DocxParagraphFormat,
  DocxRun,
  ParagraphChange,
  ParagraphFields,
  RunImage,
} from "../model/index.ts";
import {
  contentElements,
  firstChild,
  isOn,
  type Maybe,
  tryParseXml,
  valOf,
  type XmlElement,
} from "../xml/nodes.ts";
import { attributesIn, hasTag, rawPPrXml, stripTextBoxContent } from "../xml/raw.ts";
import { hasText, readableTextOf } from "../xml/raw-text.ts";
import { defined, filled, ifSet, integerOf, notEmpty, some } from "../xml/values.ts";
import { headingLevelOf, listKindOf, resolveNumPr } from "./lists-and-headings.ts";
import { emptyParagraphFont, readParagraphFormat, readPositionalTabs } from "./paragraph-format.ts";
import { readRevisionInfo } from "./revisions.ts";
import { collectRuns } from "./runs.ts";

/** A `w:p` as a paragraph, heading or list item; one that is hidden or not well-formed is passed through. */
export function buildParagraphBlock(
  xml: string,
  context: DocxReadContext,
  withImages = false,
): BlockContent {
  const paragraph = tryParseXml(xml);
  // A missing tree means XML that did not parse, and another name means a wrong root; the label
  // tells the two apart, and the preview comes from the raw text in both cases.
  if (paragraph?.name !== "w:p")
    return {
      type: "passthrough",
      label: paragraph ? "Unknown paragraph" : "Paragraph",
      previewText: readableTextOf(xml),
    };
  const pPr = firstChild(paragraph, "w:pPr");
  const styleId = notEmpty(valOf(pPr, "w:pStyle"));
  const display = context.styles.get(styleId ?? "")?.display;
  // Hiding needs a reason, from the style or from the mark, and also the consent of
  // `mayHideParagraph`, which can overrule both.
  if ((display?.vanish || isHiddenMarkOnly(paragraph, xml)) && mayHideParagraph(xml))
    return { type: "passthrough", label: "Hidden paragraph", invisibleMarker: true };

  const runs = collectRuns(paragraph, context, withImages);
  // This changes the images within `runs` in place, so it has to come before the runs go into the
  // block.
  if (withImages) moveOverlappingPictures(runs);
  let format = readParagraphFormat(pPr);
  // The paragraph's own setting is spread last and so wins over the off that comes from its style.
  if (display?.autoSpace === false) format = { autoSpace: false, ...format };
  // Without runs there is no text to take a size or font from, so the mark or an empty run
  // supplies them.
  if (runs.length === 0) format = filled({ ...format, ...emptyParagraphFont(paragraph) });
  if (xml.includes("<w:ptab")) format = withPositionalTabs(format, paragraph);
  const list = resolveNumPr(context, pPr);
  // A list item gets no level even if its style is that of a heading: membership in a list is
  // decided first.
  const level = list ? undefined : headingLevelOf(context, pPr);
  const block = defined<BlockContent>({
    type: list ? "listItem" : level ? "heading" : "paragraph",
    styleId,
    level,
    list,
    format,
    rawPPr: rawPPrXml(xml),
    runs,
    pPrChangeInfo: ifSet(firstChild(pPr, "w:pPrChange"), change =>
      readParagraphChange(change, context),
    ),
    paraMarkDel: ifSet(firstChild(pPr, "w:rPr", "w:del"), readRevisionInfo),
  });
  // A cheap test of the raw text spares paragraphs without markers the scans in `readMarkers`. The
  // shortened names cover both ends of a comment range, and moves from and to.
  return /<w:(?:bookmarkStart|commentRange|move)/.test(xml)
    ? { ...block, ...readMarkers(xml) }
    : block;
}

/** A paragraph that shows nothing but its mark, and that is hidden. */
function isHiddenMarkOnly(paragraph: XmlElement, xml: string): boolean {
  const mark = firstChild(paragraph, "w:pPr", "w:rPr");
  // A mark with `w:specVanish` does not hide its paragraph here, nor does a hidden mark after
  // text. Breaks, tabs, symbols and note references have no text of their own but also count as
  // content, hence the search below.
  if (!isOn(mark, "w:vanish") || isOn(mark, "w:specVanish") || hasText(xml)) return false;
  return (
    contentElements(
      paragraph,
      "w:br",
      "w:cr",
      "w:tab",
      "w:sym",
      "w:footnoteReference",
      "w:endnoteReference",
    ).length === 0
  );
}

/** Not when some of its text is shown after all, or it holds something that counts even when hidden. */
function mayHideParagraph(xml: string): boolean {
  // One `w:vanish` that is switched off, anywhere in the paragraph, is enough to keep it, since
  // that text overrides a hidden style. So is a drawing, a section's end, a bookmark, a comment's
  // edge or a numbering.
  return (
    !attributesIn(xml, "w:vanish", "w:val").some(value => ["0", "false", "off"].includes(value)) &&
    !hasTag(
      xml,
      "w:(?:drawing|pict|object|sectPr|bookmarkStart|commentRangeStart|commentRangeEnd|numPr)",
    )
  );
}

function withPositionalTabs(format: DocxParagraphFormat | undefined, paragraph: XmlElement) {
  return filled({
    ...format,
    tabStops: some([...(format?.tabStops ?? []), ...readPositionalTabs(paragraph)]),
  });
}

/** A wrapped picture that may not overlap another one, and would, goes below it. */
function moveOverlappingPictures(runs: readonly DocxRun[]): void {
  const wrapped = runs.flatMap(({ image }) =>
    image?.wrap && image.wrap !== "front" && image.wrap !== "behind" ? [image] : [],
  );
  // Offsets are in EMU and heights in pixels, so offsets are converted before the two are added. A
  // missing value counts as 0.
  const top = (image: RunImage) => (image.offsetYEmu ?? 0) / EMU_PER_PX;
  const bottom = (image: RunImage) => top(image) + (image.heightPx ?? 0);
  // Pictures that must not overlap are compared with those that may, not with one another.
  const fixed = wrapped.filter(({ noOverlap }) => !noOverlap);
  for (const image of wrapped.filter(({ noOverlap }) => noOverlap)) {
    // Vertical extents alone are compared, and strictly: pictures at 0 to 100 and 100 to 180
    // pixels touch but do not meet.
    const met = fixed.find(other => top(image) < bottom(other) && top(other) < bottom(image));
    if (!met) continue;
    image.wrap = "front";
    image.offsetXEmu = 0;
    image.offsetYEmu = ((met.heightPx ?? 0) + 2) * EMU_PER_PX;
  }
}

/** Bookmarks, the comments that reach into other paragraphs, and moved text. */
function readMarkers(xml: string): ParagraphFields {
  // A text box holds paragraphs of its own, whose bookmarks and comments must not be counted for
  // the paragraph around it.
  const own = stripTextBoxContent(xml);
  const names = [...new Set(attributesIn(own, "w:bookmarkStart", "w:name"))].filter(Boolean);
  // A comment that starts and ends in this paragraph is reported on neither side. With starts 1
  // and 2 and ends 2 and 3, `commentStarts` is 1 and `commentEnds` is 3.
  const starts = new Set(attributesIn(own, "w:commentRangeStart", "w:id"));
  const ends = new Set(attributesIn(own, "w:commentRangeEnd", "w:id"));
  return defined<ParagraphFields>({
    bookmarks: some(names.filter(name => !name.startsWith("_"))),
    hiddenBookmarks: some(names.filter(name => name.startsWith("_"))),
    commentStarts: some([...starts].filter(id => !ends.has(id))),
    commentEnds: some([...ends].filter(id => !starts.has(id))),
    moveRevision: hasTag(xml, "w:moveFrom") ? "from" : hasTag(xml, "w:moveTo") ? "to" : undefined,
  });
}

function readParagraphChange(change: XmlElement, context: DocxReadContext): ParagraphChange {
  const pPr = firstChild(change, "w:pPr");
  const styleId = notEmpty(valOf(pPr, "w:pStyle"));
  // Style and kind are laid over the format, and the whole is left out when the old properties say
  // nothing.
  const old = filled({ ...readParagraphFormat(pPr), styleId, ...formerKind(pPr, context) });
  return defined({ ...readRevisionInfo(change), old });
}

/**
 * The list is taken from the old properties alone, without the numbering that a style may bring,
 * unlike in `resolveNumPr`.
 */
function formerKind(pPr: Maybe, context: DocxReadContext): ParagraphChange["old"] {
  const numPr = firstChild(pPr, "w:numPr");
  const numId = valOf(numPr, "w:numId");
  const ilvl = integerOf(valOf(numPr, "w:ilvl")) ?? 0;
  if (numId) return { type: "docListItem", numId, ilvl, kind: listKindOf(context, numId, ilvl) };
  const level = headingLevelOf(context, pPr);
  if (level) return { type: "docHeading", level };
  // A plain former paragraph is reported when it named a style; otherwise the kind stays open.
  return valOf(pPr, "w:pStyle") ? { type: "docParagraph" } : undefined;
}
