import { attributeOf, findTag } from "../../../common/xml/tags.ts";
import type { ElementAnchor, SlideElement, SlideModel } from "../../model/index.ts";
import { DeckTooLargeError, ReadingBudget } from "../budget.ts";
import type { SlideReadContext } from "../context.ts";
import { readSlideElement } from "../element/slide-element.ts";
import { malformedPart, type PptxArchive, type SlideChain } from "../package/archive.ts";
import { relsPathOf } from "../package/part-paths.ts";
import { splitSpTree } from "../package/shape-tree.ts";
import { defined, flag, isFalse } from "../values.ts";
import { hasBackground, resolveBackground } from "./background.ts";
import { collectDecorations, hidesMasterShapes } from "./decorations.ts";
import { inheritedContext } from "./inherited-context.ts";
import { readSlideRelations } from "./slide-relations.ts";

/** Reads a slide as it now is in the archive; null when its part is missing. The slides of a deck share a budget. */
export function loadSlide(
  archive: PptxArchive,
  slidePath: string,
  budget = new ReadingBudget(),
): SlideModel | null {
  const slideXml = archive.readText(slidePath);
  if (slideXml === null) return null;
  budget.spendOnXml(slideXml);
  budget.spendOnXml(archive.readText(relsPathOf(slidePath)));
  const chain = archive.resolveSlideChain(slidePath);
  const ctx = {
    ...inheritedContext(archive, chain, slideXml, budget),
    ...readSlideRelations(archive, slidePath),
    budget,
  };
  let slide: SlideModel;
  try {
    slide = buildSlideModel({ ...chain, path: slidePath, slideXml, ctx });
  } catch (error) {
    throw error instanceof DeckTooLargeError ? error : malformedPart(slidePath, error);
  }
  const decorations = collectDecorations(archive, slide, budget);
  if (decorations.length > 0) slide.decorations = decorations;
  return slide;
}

export interface SlideSource extends Pick<SlideChain, "layoutPath" | "masterPath"> {
  readonly path: string;
  readonly slideXml: string;
  readonly ctx: SlideReadContext;
}

/** Reads the text of one element as it would stand on a slide, with all that it inherits there. */
export function readElementOn(
  { path, bodySuffix }: SlideModel,
  archive: PptxArchive,
  originalXml: string,
  more: Pick<SlideReadContext, "writeEquation"> = {},
): SlideElement | undefined {
  const ctx = {
    ...more,
    ...inheritedContext(archive, archive.resolveSlideChain(path), bodySuffix),
    ...readSlideRelations(archive, path),
  };
  return readSlideElement(originalXml, { spIndex: 0, originalXml, range: [0, 0] }, ctx);
}

/** Reads the text of a slide, layout or master, without what lies behind it. Fails when it has no whole shape tree. */
export function buildSlideModel(source: SlideSource): SlideModel {
  const { path, slideXml, layoutPath, masterPath, ctx } = source;
  const split = splitSpTree(slideXml);
  const slide = defined<SlideModel>({
    path,
    originalXml: slideXml,
    bodyPrefix: split.bodyPrefix,
    bodySuffix: split.bodySuffix,
    elements: [],
    layoutPath,
    masterPath,
    background: resolveBackground(slideXml, ctx),
    bgOwn: flag(hasBackground(slideXml)),
    masterSpHidden: flag(hidesMasterShapes(slideXml, "p:sld")),
  });
  split.elements.forEach(({ start, end, gapAfter }, spIndex) => {
    const originalXml = slideXml.slice(start, end);
    const anchor: ElementAnchor = { spIndex, originalXml, range: [start, end] };
    if (gapAfter !== undefined) anchor.gapAfter = gapAfter;
    const element = readSlideElement(originalXml, anchor, ctx);
    if (element) slide.elements.push(element);
    else keepText(slide, originalXml + (gapAfter ?? ""));
  });
  return slide;
}

/** Keeps the text of an element that is not in the model, so that it is written back. */
function keepText(slide: SlideModel, text: string): void {
  const before = slide.elements.at(-1)?.anchor;
  if (before) before.gapAfter = (before.gapAfter ?? "") + text;
  else slide.bodyPrefix += text;
}

/** Whether a slide is left out of the show. */
export function isSlideHidden({ bodyPrefix }: Pick<SlideModel, "bodyPrefix">): boolean {
  const root = findTag(bodyPrefix, "p:sld");
  return root !== undefined && isFalse(attributeOf(bodyPrefix, root, "show"));
}
