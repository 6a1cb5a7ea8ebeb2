/*
 * Turns the drawings of one paragraph's XML into boxes. Each drawing is parsed and walked from the
 * top down: groups pass their transform and fill to what they hold, shapes become boxes, and a
 * placer then moves each box to the drawing's anchor. A drawing that yields no box may still be
 * read as a single picture. One `BoxReading` is shared by the drawings and the VML shapes and
 * counts their texts as it goes, so the order of reading decides the text numbers.
 */
import type { DocxReadContext } from "../context.ts";
import { type AnchoredBox, type DocxRun, emuToPx } from "../model/index.ts";
import {
  attributesOf,
  childrenNamed,
  collectElements,
  elementsOf,
  firstChild,
  type Maybe,
  textContent,
  tryParseXml,
  type XmlElement,
} from "../xml/nodes.ts";
import { attributesIn, elementsIn, hasTag, withoutElements } from "../xml/raw.ts";
import { defined, flag, ifSet, integerOf, notEmpty, positive } from "../xml/values.ts";
import { readDrawingAnchor } from "./anchor.ts";
import { boxPlacers, type PlaceBox } from "./box-position.ts";
import { type AnchoredBoxOptions, type BoxReading, noInsets } from "./box-reading.ts";
import { fillColorHex } from "./colors.ts";
import { CONNECTOR_PRESETS } from "./connector.ts";
import { composeGroupTransform, type GroupTransform, readFrame } from "./frame.ts";
import { pictureTransform, readDrawingSize, readRotation } from "./placement.ts";
import { blipImage } from "./run-image.ts";
import { readShapeBox } from "./shape.ts";
import { walkVml } from "./vml.ts";

/** What lies around an element of a drawing. */
interface Surroundings {
  /**
   * Undefined outside a group that has a frame. `walkDrawing` takes its presence as the sign that
   * a box lies in a group.
   */
  readonly transform?: GroupTransform;
  /**
   * The fill of the nearest group around that has a resolvable solid one, for `readShapeBox` to
   * use.
   */
  readonly groupFill?: string;
  /** It stands in the text of another shape. */
  readonly nested: boolean;
}

/**
 * The text boxes of a paragraph, and what else the options ask for: first its drawings, then its VML shapes, then
 * the texts of its canvases. The text is given without fallbacks, and its pictures are loaded. Never fails.
 */
export function readAnchoredBoxes(
  written: string,
  context: DocxReadContext,
  options: AnchoredBoxOptions = {},
): AnchoredBox[] {
  // The words of a box that a tracked change took away need not be marked themselves.
  const xml = withoutElements(written, "w:del|w:moveFrom", gone => hasTag(gone, "w:txbxContent"));
  // Both tests look at the whole paragraph, so the square wrap and the line may belong to
  // different drawings.
  const wrappedConnector =
    hasTag(xml, "wp:wrapSquare") &&
    attributesIn(xml, "a:prstGeom", "prst").some(preset => CONNECTOR_PRESETS.includes(preset));
  // This one object must serve both `walkDrawing` and `walkVml`: `textCount` is changed while
  // reading, and a fresh one would start the numbers at 0 again.
  const reading: BoxReading = { context, options, wrappedConnector, textCount: 0 };
  const drawings = elementsIn(xml, "w:drawing");
  // This keeps one entry per drawing, undefined for one in the line, so that `anchors`, the
  // placers and `drawings` share their indexes.
  const anchors = drawings.map(readDrawingAnchor);
  const allInline = !anchors.some(Boolean);
  const ofDrawings = boxPlacers(anchors, options).flatMap((place, i) => {
    const drawing = drawings[i] as string;
    const boxes = walkDrawing(tryParseXml(drawing), reading, place, { nested: false });
    // Beside an anchored drawing, a picture in the line stays with the paragraph's text.
    const isLonePicture = boxes.length === 0 && options.pictures && (anchors[i] || allInline);
    // Only a drawing without boxes gets here, so a picture in a group, already read by
    // `readGroupPicture`, is not given twice.
    return isLonePicture ? readLonePicture(drawing, context, place) : boxes;
  });
  // Parsing the whole paragraph is left out unless a tag that the two readers below look for
  // occurs in it.
  const paragraph = hasTag(xml, "v:shape|v:rect|v:roundrect|a:txSp") ? tryParseXml(xml) : undefined;
  return [
    ...ofDrawings,
    ...walkVml(paragraph, reading),
    ...collectElements(paragraph, "a:txSp").flatMap(readTextShape),
  ].map(defined);
}

/**
 * Gives an outer box before those inside it, in document order. A box is placed before its
 * children are read, and they get only `Surroundings`, not the box.
 */
function walkDrawing(
  parent: Maybe,
  reading: BoxReading,
  place: PlaceBox,
  around: Surroundings,
): AnchoredBox[] {
  return elementsOf(parent).flatMap(element => {
    const box = readBox(element, reading, around);
    // The offsets from the group are already in the box here, and the placer adds the anchor's to
    // them.
    if (box) place(box, around.transform !== undefined);
    const below = walkDrawing(
      element,
      reading,
      place,
      surroundingsIn(element, around, reading.context),
    );
    return box ? [box, ...below] : below;
  });
}

function surroundingsIn(
  element: XmlElement,
  around: Surroundings,
  { themeColors }: DocxReadContext,
): Surroundings {
  // The transform and the group's fill stay in force for what stands in the shape's text.
  if (element.name === "wps:wsp") return { ...around, nested: true };
  if (element.name !== "wpg:wgp" && element.name !== "wpg:grpSp") return around;
  const properties = firstChild(element, "wpg:grpSpPr");
  // A group without a frame or without a resolvable fill hands on what it got from outside. A
  // frame at x 10 that shows 100 units in 200 EMU gives sx 2 and tx 10.
  return {
    transform: composeGroupTransform(properties, around.transform) ?? around.transform,
    groupFill: fillColorHex(firstChild(properties, "a:solidFill"), themeColors) ?? around.groupFill,
    nested: around.nested,
  };
}

function readBox(
  element: XmlElement,
  reading: BoxReading,
  { transform, groupFill, nested }: Surroundings,
): AnchoredBox | undefined {
  // A picture outside a framed group is passed over here and left to `readLonePicture`.
  if (element.name === "pic:pic" && transform && reading.options.pictures)
    return readGroupPicture(element, transform, reading.context);
  const box =
    element.name === "wps:wsp" ? readShapeBox(element, reading, nested, groupFill) : undefined;
  if (!box || !transform) return box;
  // Undefined and 0 pass through unchanged. A width of 10 px in a group with sx 2 becomes 20.
  const scaled = (px: number | undefined, factor: number) => px && Math.round(px * factor);
  // The order of the spreads matters: the place in the group must replace any offsets the shape
  // reader set, since those do not know the transform.
  return {
    ...box,
    ...placeInGroup(firstChild(element, "wps:spPr"), transform),
    widthPx: scaled(box.widthPx, transform.sx),
    heightPx: scaled(box.heightPx, transform.sy),
    minHeightPx: scaled(box.minHeightPx, transform.sy),
  };
}

/**
 * With sx 2 and tx 10, a shape at x 100 comes to 10 + 100 * 2 = 210 EMU from the drawing's left
 * edge.
 */
function placeInGroup(properties: Maybe, { sx, sy, tx, ty }: GroupTransform): Partial<AnchoredBox> {
  const { x, y } = readFrame(properties);
  return {
    floating: true,
    offsetXEmu: ifSet(x, x => Math.round(tx + x * sx)),
    offsetYEmu: ifSet(y, y => Math.round(ty + y * sy)),
  };
}

function readGroupPicture(
  picture: XmlElement,
  transform: GroupTransform,
  { mediaByRid }: DocxReadContext,
): AnchoredBox | undefined {
  const blip = attributesOf(firstChild(picture, "pic:blipFill"), "a:blip");
  // An embedded image is preferred to a linked one.
  const fillImageDataUrl = mediaByRid.get(blip["r:embed"] ?? blip["r:link"] ?? "");
  const properties = firstChild(picture, "pic:spPr");
  const { cx, cy, rotDeg } = readFrame(properties);
  // `readFrame` gives 0 for a missing extent, so a picture without a size is dropped here as well.
  if (!fillImageDataUrl || cx <= 0 || cy <= 0) return undefined;
  return {
    paras: [],
    readOnly: true,
    fillImageDataUrl,
    widthPx: emuToPx(cx * transform.sx),
    heightPx: emuToPx(cy * transform.sy),
    rotDeg,
    ...noInsets,
    ...placeInGroup(properties, transform),
  };
}

/** A drawing that is one picture. */
function readLonePicture(
  drawing: string,
  { mediaByRid }: DocxReadContext,
  place: PlaceBox,
): AnchoredBox[] {
  const fillImageDataUrl = blipImage(drawing, mediaByRid);
  // A shape that gave no box, such as a level rule, also leads here, so a drawing with a shape in
  // it must be turned away even if an image is found.
  if (
    !fillImageDataUrl ||
    hasTag(drawing, "wps:wsp") ||
    !hasTag(drawing, "pic:pic") ||
    !hasTag(drawing, "wp:extent")
  )
    return [];
  const rotDeg = readRotation(pictureTransform(drawing));
  const box: AnchoredBox = {
    paras: [],
    readOnly: true,
    fillImageDataUrl,
    ...readDrawingSize(drawing),
    rotDeg,
    ...noInsets,
  };
  // No group offset has been set, so the box starts at the drawing's own corner.
  place(box, false);
  return [box];
}

/** The text of a shape on a canvas, which has no size or place of its own. */
function readTextShape(shape: XmlElement): AnchoredBox[] {
  // Runs with no text are dropped, then paragraphs left with no runs. A run of spaces counts as
  // text and stays.
  const paras = childrenNamed(firstChild(shape, "a:txBody"), "a:p").flatMap(paragraph => {
    const runs = childrenNamed(paragraph, "a:r")
      .map(readDrawingRun)
      .filter(({ text }) => text);
    // Only centring is kept; other alignments are left unset.
    const align = attributesOf(paragraph, "a:pPr").algn === "ctr" ? ("center" as const) : undefined;
    return runs.length > 0 ? [defined({ runs, align })] : [];
  });
  return paras.length > 0 ? [{ paras, readOnly: true }] : [];
}

function readDrawingRun(run: XmlElement): DocxRun {
  const rPr = firstChild(run, "a:rPr");
  const font = notEmpty(attributesOf(rPr, "a:latin").typeface);
  // `sz` is in hundredths of a point, so dividing by 50 gives half-points: 1200 is 12 pt, or 24
  // half-points.
  return defined({
    text: textContent(firstChild(run, "a:t")),
    sizeHalfPoints: ifSet(positive(integerOf(rPr?.attributes.sz)), hundredths =>
      Math.round(hundredths / 50),
    ),
    bold: flag(rPr?.attributes.b === "1"),
    // "+mn-lt" and its like name a font of the theme.
    font: font?.startsWith("+") ? undefined : font,
  });
}
