/*
 * Works out the page of a section from its own properties, or from those of the source where it
 * has none. Sizes are clamped first, because the margins are then shrunk to fit the clamped size.
 */
import type { Node } from "prosemirror-model";
import { type DocxSection, readSectionProperties } from "../../../../main/docx/index.ts";
import { clamp } from "../../../../main/docx/xml/values.ts";
import type { Source } from "../model/source.ts";

/** One inch and 22, the bounds of the format. */
export const PAPER_TWIPS = { least: 1440, most: 31_680 };
const LEAST_TEXT = 720;

export const sectPrOf = (section: Node, source: Source): string =>
  section.attrs.sectPr ?? source.around.sectPr;

/** A section's page, with room for text on it whatever the file says. */
export function sectionOf(section: Node, source: Source): DocxSection {
  const page = readSectionProperties(sectPrOf(section, source));
  const pageWidth = clamp(page.pageWidth, PAPER_TWIPS.least, PAPER_TWIPS.most);
  const pageHeight = clamp(page.pageHeight, PAPER_TWIPS.least, PAPER_TWIPS.most);
  const margins = (size: number, ...written: [number, number]) => {
    // With a width of 1440 and margins of 1440 each, the share is 720 / 2880 = 0.25, so each
    // margin becomes 360 and 720 is left for text. Two margins of 0 divide to Infinity, which the
    // minimum turns into 1.
    const share = Math.min(1, (size - LEAST_TEXT) / (Math.abs(written[0]) + Math.abs(written[1])));
    return written.map(margin => Math.abs(margin) * share) as [number, number];
  };
  const [marginLeft, marginRight] = margins(pageWidth, page.marginLeft, page.marginRight);
  const [marginTop, marginBottom] = margins(pageHeight, page.marginTop, page.marginBottom);
  return { ...page, pageWidth, pageHeight, marginLeft, marginRight, marginTop, marginBottom };
}
