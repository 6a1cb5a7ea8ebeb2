/*
 * Turns a paragraph with an embedded object or a VML drawing into one block. Paragraphs with a
 * w:object take one route and the rest take the other. A route that answers undefined hands the
 * paragraph to the passthrough block for embedded objects, so undefined here means "not shown this
 * way", not an error. Tags are looked up in the raw text, and only text left beside boxes is
 * parsed here.
 */
import { readAnchoredBoxes } from "../drawings/anchored-boxes.ts";
import { noInsets } from "../drawings/box-reading.ts";
import { readImageAlign, readVmlPicturePlacement } from "../drawings/placement.ts";
import { hasTextPath, isInvisibleVmlDrawing } from "../drawings/vml.ts";
import { parseVmlStyle, pointsOf, readVmlPictureSize } from "../drawings/vml-values.ts";
import { type AnchoredBox, type BlockContent, pointsToPx } from "../model/index.ts";
import { readInnerParagraph } from "../text/text-box.ts";
import { tryParseXml } from "../xml/nodes.ts";
import {
  attributeIn,
  elementsIn,
  hasTag,
  rawAttribute,
  tagsOf,
  withoutElements,
} from "../xml/raw.ts";
import { readableTextOf } from "../xml/raw-text.ts";
import { ifSet, isBlank, positive } from "../xml/values.ts";
import {
  drawingObject,
  imageBlock,
  loadMedia,
  type ParagraphSource,
  textBoxBlock,
  withInlinePictures,
} from "./paragraph-source.ts";

/** A paragraph with an embedded object or a VML drawing. */
export async function classifyVmlParagraph(source: ParagraphSource): Promise<BlockContent> {
  const block = hasTag(source.xml, "w:object")
    ? await objectBesideText(source)
    : await vmlBlock(source);
  return block ?? embeddedObjectBlock(source);
}

/** An object of another program, shown by the picture that was saved with it. */
export async function embeddedObjectBlock({
  xml,
  context,
}: ParagraphSource): Promise<BlockContent> {
  const { widthPx, heightPx } = readVmlPictureSize(xml);
  return {
    type: "passthrough",
    label: "Embedded object",
    previewText: readableTextOf(xml),
    oleProgId: attributeIn(xml, "o:OLEObject", "ProgID"),
    imageDataUrl: await context.pictures.loadImageByRel(context.rels, previewIdOf(xml)),
    imageWidthPx: widthPx,
    imageHeightPx: heightPx,
    imageAlign: readImageAlign(xml),
  };
}

const previewIdOf = (xml: string) => attributeIn(xml, "v:imagedata", "r:id");

/** Objects in a line of text stay in it, when each has a picture. */
async function objectBesideText(source: ParagraphSource): Promise<BlockContent | undefined> {
  const { xml, context } = source;
  // An object alone in its paragraph goes to the passthrough block, which keeps its ProgID and its
  // size.
  if (!source.hasOwnText && !hasTag(xml, "w:drawing")) return undefined;
  // The check below looks in mediaByRid, so the pictures must be loaded first.
  await loadMedia(source);
  // One object without a loaded picture is enough to send the whole paragraph to the passthrough
  // block.
  const allShown = elementsIn(xml, "w:object").every(object =>
    context.mediaByRid.has(previewIdOf(object) ?? ""),
  );
  return allShown ? withInlinePictures(source) : undefined;
}

async function vmlBlock(source: ParagraphSource): Promise<BlockContent | undefined> {
  const { xml, context, hasOwnText } = source;
  const hasPicture = hasTag(xml, "v:imagedata");
  // Has to come before the search for boxes: a picture among the paragraph's own words stays in
  // their line.
  if (hasPicture && hasOwnText) return withInlinePictures(source);
  const boxes = hasTag(xml, "w:txbxContent") || hasTextPath(xml) ? await readBoxes(source) : [];
  if (boxes.length > 0)
    return {
      ...textBoxBlock(source, [...boxes, ...strayTextBox(source)]),
      imageAlign: readImageAlign(source.own),
    };
  const picture = await context.pictures.loadImageByRel(context.rels, previewIdOf(xml));
  if (picture) return imageBlock(picture, readVmlPicturePlacement(xml));
  // Text that no box took up must not vanish behind a marker or a rule: the passthrough block
  // carries it as its preview.
  if (source.hasText) return undefined;
  if (isInvisibleVmlDrawing(xml)) return drawingObject({ invisibleMarker: true });
  return ifSet(
    tagsOf(xml, "v:rect").find(tag => rawAttribute(tag, "o:hr") === "t"),
    ruleBlock,
  );
}

async function readBoxes(source: ParagraphSource): Promise<AnchoredBox[]> {
  const { xml, own, context, page } = source;
  // Shapes and pictures are asked for only when a w:drawing and a picture both stand in the
  // paragraph's own markup.
  if (!hasTag(own, "w:drawing") || !hasTag(own, "pic:pic|a:blip"))
    return readAnchoredBoxes(xml, context);
  await loadMedia(source);
  return readAnchoredBoxes(xml, context, { shapes: true, pictures: true, ...page });
}

/** The paragraph's own text as one more box. */
function strayTextBox({ own, context }: ParagraphSource): AnchoredBox[] {
  // The w:pict elements are cut out first, or the text of their boxes would appear a second time.
  const paragraph = ifSet(tryParseXml(withoutElements(own, "w:pict")), element =>
    readInnerParagraph(element, context),
  );
  return paragraph?.runs.some(({ text }) => !isBlank(text))
    ? [{ paras: [paragraph], readOnly: true, ...noInsets }]
    : [];
}

function ruleBlock(tag: string): BlockContent {
  const height = positive(pointsOf(parseVmlStyle(rawAttribute(tag, "style")).get("height")));
  // A fill such as "#ff0000 [3204]" gives "FF0000", while a colour written as a name gives none. A
  // height of 0.5 points is under one pixel and is raised to 1, so the rule stays visible.
  return drawingObject({
    decorative: true,
    ruleColorHex: /^#?([\da-f]{6})/i.exec(rawAttribute(tag, "fillcolor") ?? "")?.[1]?.toUpperCase(),
    ruleThicknessPx: height && Math.max(1, pointsToPx(height)),
  });
}
