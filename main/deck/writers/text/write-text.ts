/** Text and its format, written into the XML and the model of a shape, the child of a group or a table. */
import { childXml, editChildren } from "../../../common/xml/patch.ts";
import type { ParagraphFormatDirty, ShapeElement } from "../../model/index.ts";
import type { OpenedDeck } from "../../reader/index.ts";
import { type AddedParagraph, animateLikeAbove } from "../animation/new-paragraphs.ts";
import { elementShapeId } from "../element/keys.ts";
import { allocateRunLinks } from "../element/links.ts";
import { type ElementPlace, holdsShape, patchElement, storedXml } from "../element/place.ts";
import { readTextsAgain } from "../element/read-texts.ts";
import { sweepAfterSlideRewrite } from "../package/sweep.ts";
import { followParagraphs } from "../slide/timing-targets.ts";
import { formatTableText, holdsTable, type TextFormatter } from "../table/cells.ts";
import {
  applyFontPatchToParagraphs,
  applyParagraphFormat,
  type ElementFontPatch,
  type ParagraphFormatPatch,
} from "./format.ts";
import {
  addedByMerge,
  type EditParagraph,
  mergeEditParagraphs,
  placesAfterMerge,
} from "./merge.ts";
import { writeEditedRuns, writeMergedText } from "./merged-xml.ts";
import { patchBodyParagraphs } from "./patch-paragraphs.ts";
import { emptyTextBody, hasEquation, rewriteTextBody } from "./text-xml.ts";

export const holdsEquation = (place: ElementPlace): boolean => hasEquation(storedXml(place));

/**
 * Replaces a shape's text, keeping the format that the edit does not name, and says which paragraph properties
 * changed. Nothing when a child cannot be found in its group.
 */
export function setElementText(
  opened: OpenedDeck,
  place: ElementPlace<ShapeElement>,
  edits: readonly EditParagraph[],
): ParagraphFormatDirty | undefined {
  const { slide, el } = place;
  const old = el.text?.paragraphs;
  const merged = mergeEditParagraphs(old ?? [], edits.length > 0 ? edits : [{ runs: [] }]);
  const { paragraphs, flags } = merged;
  const text = { ...(el.text ?? emptyTextBody()), paragraphs };
  // The first text of a drawn shape stands in its middle.
  if (!el.text && el.type === "shape" && !el.placeholder && !el.txBox) {
    text.anchor = "middle";
    for (const paragraph of paragraphs) paragraph.align ??= "center";
  }
  allocateRunLinks(opened, slide, paragraphs);
  const before = storedXml(place);
  const edit = (xml: string) =>
    old && childXml(xml, "p:txBody")
      ? editChildren(xml, "p:txBody", body => writeMergedText(body, old, merged))
      : rewriteTextBody(text, xml);
  if (!patchElement(place, edit)) return undefined;
  if (old) {
    const places = placesAfterMerge(old, merged);
    moveParagraphAnimations(place, places, addedByMerge(old, paragraphs, places));
  }
  el.text = text;
  if (!el.presetGeometry && !el.customGeometry) el.type = "text";
  sweepAfterSlideRewrite(opened, slide, before);
  readTextsAgain(opened, place);
  return flags;
}

/** Lets the animations of a text's paragraphs follow them to where they stand now; those of others go. */
export function moveParagraphAnimations(
  { slide, el, group }: ElementPlace,
  places: ReadonlyMap<number, number>,
  added: readonly AddedParagraph[] = [],
): void {
  const id = group ? el.nvId : elementShapeId(el);
  slide.bodySuffix = followParagraphs(slide.bodySuffix, `${id}`, places);
  if (added.length > 0) animateLikeAbove(slide, Number(id), added);
}

/** Formats the text of a shape, or of every cell of a table. */
export function formatText(place: ElementPlace, format: TextFormatter): boolean {
  if (holdsTable(place)) return formatTableText(place, format);
  const paragraphs = holdsShape(place) ? place.el.text?.paragraphs : undefined;
  const edit = paragraphs?.length ? format(paragraphs) : undefined;
  return edit !== undefined && patchElement(place, xml => editChildren(xml, "p:txBody", edit));
}

/** Formats every run of a shape or table; false when it has no text. */
export function setElementFont(place: ElementPlace, patch: ElementFontPatch): boolean {
  return formatText(place, paragraphs => {
    applyFontPatchToParagraphs(paragraphs, patch);
    return body => writeEditedRuns(body, paragraphs, paragraphs);
  });
}

/** Formats every paragraph of a shape or table; false when there is none that the patch changes. */
export function setElementParagraphFormat(
  place: ElementPlace,
  patch: ParagraphFormatPatch,
): boolean {
  return formatText(place, paragraphs => {
    const flags = Object.assign({}, ...paragraphs.map(one => applyParagraphFormat(one, patch)));
    return Object.keys(flags).length > 0
      ? body => patchBodyParagraphs(body, paragraphs, flags)
      : undefined;
  });
}
