/*
 * Turns a paragraph with a drawing into block content by trying its kinds in a fixed order: chart,
 * SmartArt, locked canvas, then picture or shape. The readers share one `ParagraphSource`: they
 * look at `xml` for the drawings and at `own` for words outside the boxes. Where boxes or canvas
 * shapes are read for display, the media is loaded first. What can be neither shown as a picture
 * nor split into boxes ends as a broken image, an invisible marker or a drawing object.
 */
import { readChartReference } from "../charts/index.ts";
import { readDrawingAnchor, readExtent } from "../drawings/anchor.ts";
import { readAnchoredBoxes } from "../drawings/anchored-boxes.ts";
import { SHAPE_RULE_HEIGHT_EMU } from "../drawings/box-reading.ts";
import { layOutOverflow, readLockedCanvas } from "../drawings/locked-canvas.ts";
import { plainLineColor, readDrawingSize, readPicturePlacement } from "../drawings/placement.ts";
import { isInvisibleShapeDrawing } from "../drawings/shape.ts";
import { readSmartArtDrawing, readSmartArtText } from "../drawings/smart-art.ts";
import { type AnchoredBox, type BlockContent, emuToPx } from "../model/index.ts";
import { readInnerParagraph } from "../text/text-box.ts";
import { tryParseXml } from "../xml/nodes.ts";
import {
  elementBlock,
  elementsIn,
  firstTag,
  hasTag,
  rawAttribute,
  rawIntAttribute,
  tagsOf,
  withoutElements,
} from "../xml/raw.ts";
import { readableTextOf } from "../xml/raw-text.ts";
import { defined, flag, ifSet, isBlank, notEmpty, positive, some } from "../xml/values.ts";
import {
  drawingObject,
  imageBlock,
  linesOfBoxes,
  loadMedia,
  type ParagraphSource,
  textBoxBlock,
  withInlinePictures,
} from "./paragraph-source.ts";

const isAnchored = (drawing: string) => hasTag(drawing, "wp:anchor");
/**
 * No boxes at all say nothing either, as `every` holds for an empty list.
 */
const saysSomething = (boxes: readonly AnchoredBox[]) => !linesOfBoxes(boxes).every(isBlank);

export const holdsChart = (xml: string) => hasTag(xml, "c:chart|cx:chart");
export const holdsSmartArt = (xml: string) => xml.includes("r:dm=") || xml.includes("<dgm:");

/** A paragraph with a `w:drawing`. */
export async function classifyDrawingParagraph(source: ParagraphSource): Promise<BlockContent> {
  if (holdsChart(source.xml)) return chartBlock(source);
  if (holdsSmartArt(source.xml)) return smartArtBlock(source);
  // `canvasBlock` gives undefined when there is no canvas or it cannot be read, and the paragraph
  // is then treated as a picture or shape.
  return (await canvasBlock(source)) ?? pictureOrShapeBlock(source);
}

/** The paragraph's own words on a line before those of its drawing. */
function previewWith({ own }: ParagraphSource, words: string | undefined): string | undefined {
  // Own words "Sales" and drawing words "North" give two lines; an empty part leaves no blank
  // line. With neither, `words` comes back as it was given.
  return notEmpty([readableTextOf(own).trim(), words].filter(Boolean).join("\n")) ?? words;
}

async function chartBlock(source: ParagraphSource): Promise<BlockContent> {
  // The picture is sought in `written`, because `xml` has lost its fallbacks.
  const { written, xml, context } = source;
  // The newer kinds of chart come with a picture of themselves, which is truer than any likeness.
  const picture =
    xml.includes('/drawing/2014/chartex"') &&
    (await context.pictures.loadFirstBlipImage(context.rels, written));
  if (picture)
    return imageBlock(picture, {
      ...readPicturePlacement(written),
      previewText: previewWith(source, undefined),
    });
  const chartDisplay = await readChartReference(xml, context);
  // A chart that was read but has no title passes "" as its words, one that could not be read
  // passes undefined.
  return {
    type: "passthrough",
    label: "Chart",
    chartDisplay,
    previewText: previewWith(source, chartDisplay && (chartDisplay.title ?? "")),
  };
}

async function smartArtBlock(source: ParagraphSource): Promise<BlockContent> {
  const { xml, context, page } = source;
  const previewText = previewWith(source, await readSmartArtText(xml, context));
  const diagram = await readSmartArtDrawing(xml, context);
  const block: BlockContent = {
    type: "passthrough",
    label: "SmartArt",
    previewText,
    diagramDisplay: diagram,
  };
  const drawings = elementsIn(xml, "w:drawing");
  // A single drawing is the diagram itself. With more, the diagram is placed by its own anchor and
  // the shapes and pictures are added as boxes.
  if (drawings.length < 2) return block;
  const anchor = readDrawingAnchor(drawings.find(drawing => drawing.includes("r:dm=")) ?? "");
  if (diagram && anchor)
    block.diagramDisplay = defined({
      ...diagram,
      offsetXEmu: anchor.h.offsetEmu,
      offsetYEmu: anchor.v.offsetEmu,
      floating: true,
    });
  await loadMedia(source);
  return {
    ...block,
    textboxes: some(
      readAnchoredBoxes(xml, context, { shapes: true, pictures: true, section: page.section }),
    ),
  };
}

async function canvasBlock(source: ParagraphSource): Promise<BlockContent | undefined> {
  const { xml, context } = source;
  // Tested before anything is loaded, so paragraphs without a canvas cost no media here.
  if (!hasTag(xml, "lc:lockedCanvas")) return undefined;
  await loadMedia(source);
  const canvas = readLockedCanvas(xml, context);
  if (!canvas) return undefined;
  const anchor = readDrawingAnchor(elementBlock(xml, "w:drawing"));
  return drawingObject({
    diagramDisplay: defined({
      ...canvas,
      shapes: layOutOverflow(canvas.shapes),
      offsetXEmu: anchor?.h.offsetEmu,
      floating: flag(anchor?.noWrap),
    }),
    // From the shapes as written: the layout cuts some into letters.
    previewText: previewWith(source, canvas.shapes.flatMap(({ texts = [] }) => texts).join("\n")),
  });
}

async function pictureOrShapeBlock(source: ParagraphSource): Promise<BlockContent> {
  const { xml, context, page, hasOwnText } = source;
  const picture = await context.pictures.loadFirstBlipImage(context.rels, xml);
  const hasShape = hasTag(xml, "wps:wsp");
  const drawings = elementsIn(xml, "w:drawing");
  // A picture settles the kind only when no text box beside it has words, since an image block
  // would drop them. Testing for `w:txbxContent` first spares most of the work of reading boxes.
  if (
    picture &&
    !(hasTag(xml, "w:txbxContent") && saysSomething(readAnchoredBoxes(xml, context)))
  ) {
    // Two `a:blip` tags and no anchor mean pictures that stand in the line; they must stay runs,
    // as an image block holds just one.
    const severalInLine = tagsOf(xml, "a:blip").length > 1 && !isAnchored(xml);
    if ((hasOwnText && !hasShape) || severalInLine) return withInlinePictures(source);
    // Two anchored drawings fail this test and go on to be read as boxes, each with its own
    // position.
    if (!hasShape && drawings.filter(isAnchored).length <= 1)
      return imageBlock(picture, readPicturePlacement(xml));
  }
  // The boxes read above were only searched for words. These are shown with their pictures, so the
  // media has to be there.
  await loadMedia(source);
  const boxes = readAnchoredBoxes(xml, context, { shapes: true, pictures: true, ...page });
  // Own text beside boxes without words is an ordinary paragraph, unless a shape gave boxes that
  // must be drawn behind or next to it.
  if (hasOwnText && !saysSomething(boxes) && !(hasShape && boxes.length > 0))
    return withInlinePictures(source);
  if (boxes.length > 0) {
    const ownLines = hasOwnText ? [readableTextOf(source.own).trim()] : [];
    return {
      ...textBoxBlock(source, boxes, ownLines),
      ...strayParagraphRuns(source, drawings),
      ...readPicturePlacement(xml),
    };
  }
  // Reached when a picture was loaded but no box came of the drawings.
  if (picture) return imageBlock(picture, readPicturePlacement(xml));
  // Picture markup is there, yet no picture could be loaded.
  if (hasTag(xml, "a:blip|pic:pic")) return brokenImageBlock(xml);
  return drawingObject(
    isInvisibleShapeDrawing(xml) ? { invisibleMarker: true } : readRuleProperties(xml),
  );
}

/** What stands in the line beside the boxes: text, and pictures that are no boxes. */
function strayParagraphRuns(
  { xml, own, hasOwnText, context }: ParagraphSource,
  drawings: readonly string[],
): Partial<BlockContent> {
  // The first test looks at the whole paragraph, the second at single drawings: an anchored
  // drawing must be there, and beside it a picture that is not anchored and holds no text box.
  const pictureInLine =
    isAnchored(xml) &&
    drawings.some(
      drawing => hasTag(drawing, "pic:pic") && !hasTag(drawing, "wp:anchor|w:txbxContent"),
    );
  // Anchored drawings are taken out before parsing, as they are shown as boxes already and would
  // appear twice. With no text and no such picture, nothing is parsed.
  const paragraph =
    hasOwnText || pictureInLine
      ? tryParseXml(withoutElements(own, "w:drawing", isAnchored))
      : undefined;
  if (!paragraph) return {};
  const { runs, styleId } = readInnerParagraph(paragraph, context, pictureInLine);
  // Runs with neither text nor picture are dropped. The style is given only along with runs.
  const strayRuns = some(runs.filter(({ text, image }) => text || image));
  return { strayRuns, strayStyleId: strayRuns && styleId };
}

function brokenImageBlock(xml: string): BlockContent {
  const about = firstTag(xml, "wp:docPr");
  // An empty description gives way to the name.
  const previewText = rawAttribute(about, "descr") || notEmpty(rawAttribute(about, "name"));
  return {
    type: "passthrough",
    label: "Image",
    brokenImage: true,
    previewText,
    ...readPicturePlacement(xml),
  };
}

/** A drawing that is very low is a rule. */
function readRuleProperties(xml: string): Partial<BlockContent> {
  const { cx = 0, cy = 0 } = readExtent(xml);
  // A missing extent counts as 0. A flat line with `cx` 914400 and `cy` 0 passes as a rule, while
  // a drawing with both at 0 does not.
  if (cy > SHAPE_RULE_HEIGHT_EMU || cx + cy === 0) return { decorative: false };
  const line = elementBlock(xml, "a:ln");
  // A line thinner than one pixel is raised to 1, or it could vanish.
  return {
    decorative: true,
    ruleColorHex: plainLineColor(line),
    ruleThicknessPx: ifSet(positive(rawIntAttribute(firstTag(line, "a:ln"), "w")), width =>
      Math.max(1, emuToPx(width)),
    ),
    ruleWidthPx: readDrawingSize(xml).widthPx,
  };
}
