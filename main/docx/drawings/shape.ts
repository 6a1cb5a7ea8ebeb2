/*
 * Turns a Word shape into a box with text, paint, geometry and insets, leaving its place to the
 * caller. `readShapeBox` looks for text first, since a shape without any may be a connector, a
 * thin rule or something the options leave out. `readPaint` then adds the colours, and a box with
 * neither runs nor paint is dropped. `isInvisibleShapeDrawing` is a separate test on the XML of a
 * whole paragraph.
 */
import { customGeometryToPaths } from "../../common/geometry/custom-geometry.ts";
import { EMU_PER_PX } from "../../common/units.ts";
import { toHundredths } from "../../common/values.ts";
import type { DocxReadContext } from "../context.ts";
import { type AnchoredBox, emuToPx } from "../model/index.ts";
import { readTextBoxParagraphs } from "../text/text-box.ts";
import {
  attributesOf,
  collectElements,
  firstChild,
  type Maybe,
  tryParseXml,
  type XmlElement,
} from "../xml/nodes.ts";
import { hasTag } from "../xml/raw.ts";
import { hasText } from "../xml/raw-text.ts";
import { flag, ifSet, integerOf, lookup, notEmpty, notNegative, positive } from "../xml/values.ts";
import { type BoxReading, hasRuns, readBoxText, SHAPE_RULE_HEIGHT_EMU } from "./box-reading.ts";
import { averageGradientColor, fillColorHex } from "./colors.ts";
import { CONNECTOR_PRESETS, readConnectorLine } from "./connector.ts";
import { readFrame } from "./frame.ts";

const verticalAnchors = { b: "bottom", ctr: "center" } as const;

/**
 * Keeps fractions of a pixel for insets and line widths: 91440 EMU are 9.6 pixels.
 */
const exactPx = (emu: number) => toHundredths(emu / EMU_PER_PX);

/** A `wps:wsp` as a box, not placed yet; nothing for one that shows nothing or is not asked for. */
export function readShapeBox(
  shape: XmlElement,
  reading: BoxReading,
  nested: boolean,
  groupFill: string | undefined,
): AnchoredBox | undefined {
  // Text in the shape itself goes first; the linked part is read just when there is none.
  const text = readBoxText(shape, reading, nested) ?? readLinkedText(shape, reading.context);
  const spPr = firstChild(shape, "wps:spPr");
  const preset = notEmpty(attributesOf(spPr, "a:prstGeom").prst);
  const geometry = firstChild(spPr, "a:custGeom");
  const { cx, cy, rotDeg } = readFrame(spPr);
  if (!text) {
    // Connectors are handled before the `shapes` option is checked, so they are read even when it
    // is off.
    if (preset && CONNECTOR_PRESETS.includes(preset))
      return readConnectorLine(shape, preset, reading);
    if (!reading.options.shapes || !(preset ?? geometry)) return undefined;
    // A flat rectangle without text is a rule, not a box, and gets no box here.
    if (preset === "rect" && cy <= SHAPE_RULE_HEIGHT_EMU) return undefined;
  }
  const bodyPr = firstChild(shape, "wps:bodyPr");
  const inset = (name: string) => ifSet(notNegative(integerOf(bodyPr?.attributes[name])), exactPx);
  // A shape that fits itself to its text gets no height, so the box can grow; otherwise the height
  // is also the minimum.
  const heightPx = firstChild(bodyPr, "a:spAutoFit") ? undefined : ifSet(positive(cy), emuToPx);
  // A nested shape gets no id and is read-only. An empty shape without an id is read-only too.
  const shapeId = nested ? undefined : notEmpty(attributesOf(shape, "wps:cNvPr").id);
  // Text that is typed into an empty shape goes to its middle.
  const anchor = bodyPr?.attributes.anchor ?? (!text && shapeId ? "ctr" : undefined);
  // Order matters: what `text` brings replaces the empty `paras`, and the keys after it replace
  // those of `text`. Its own `readOnly` wins if set.
  const box: AnchoredBox = {
    paras: [],
    ...text,
    readOnly: text?.readOnly ?? flag(nested || (!text && !shapeId)),
    shapeId,
    ...(spPr && readPaint(spPr, firstChild(shape, "wps:style"), reading.context, groupFill)),
    prst: preset === "rect" ? undefined : preset,
    pathData: customGeometryToPaths(geometry, cx, cy),
    rotDeg,
    widthPx: ifSet(positive(cx), emuToPx),
    heightPx,
    minHeightPx: heightPx,
    insetLeftPx: inset("lIns"),
    insetTopPx: inset("tIns"),
    insetRightPx: inset("rIns"),
    insetBottomPx: inset("bIns"),
    vAlign: lookup(verticalAnchors, anchor),
  };
  if (hasRuns(box)) return box;
  // A border width or dash without a colour does not make an empty box visible.
  return (box.fill ?? box.borderColor ?? box.fillImageDataUrl) ? { ...box, paras: [] } : undefined;
}

/** Text that is kept in a part of its own, where an edit of the paragraph does not reach it. */
function readLinkedText(shape: XmlElement, context: DocxReadContext): AnchoredBox | undefined {
  const root = ifSet(
    context.externalTxbxByRid.get(attributesOf(shape, "wps:txbx")["r:txbx"] ?? ""),
    tryParseXml,
  );
  return root?.name.endsWith(":txbx")
    ? { paras: readTextBoxParagraphs(root, context), readOnly: true }
    : undefined;
}

/** Fill and outline: the shape's own, else the colours that its style names. */
function readPaint(
  spPr: XmlElement,
  style: Maybe,
  { themeColors, mediaByRid }: DocxReadContext,
  groupFill: string | undefined,
): Partial<AnchoredBox> {
  const color = (holder: Maybe, name: string, ...path: string[]) =>
    fillColorHex(firstChild(holder, name, ...path), themeColors);
  // An `idx` of 0 refers to no style entry, so its colour is not used.
  const ofStyle = (name: string) =>
    positive(integerOf(attributesOf(style, name).idx)) ? color(style, name) : undefined;
  const paint: Partial<AnchoredBox> = { textColor: color(style, "a:fontRef") };
  // `a:noFill` shuts out the picture and the style's fill too, while the text colour and the
  // outline are still read.
  if (!firstChild(spPr, "a:noFill")) {
    const picture = firstChild(spPr, "a:blipFill");
    paint.fillImageDataUrl = mediaByRid.get(attributesOf(picture, "a:blip")["r:embed"] ?? "");
    paint.fillTile = paint.fillImageDataUrl && firstChild(picture, "a:tile") ? true : undefined;
    // The first colour found wins, from the shape's own fill to the group's. The style's fill is
    // left out under a picture, where it would colour a shape that has a fill already.
    paint.fill =
      color(spPr, "a:solidFill") ??
      averageGradientColor(spPr, themeColors) ??
      color(spPr, "a:pattFill", "a:fgClr") ??
      (firstChild(spPr, "a:grpFill") && groupFill) ??
      (paint.fillImageDataUrl ? undefined : ofStyle("a:fillRef"));
  }
  const line = firstChild(spPr, "a:ln");
  // A shape with no `a:ln` passes this test as well, and so takes its outline colour from
  // `a:lnRef`.
  if (!firstChild(line, "a:noFill")) {
    const dash = attributesOf(line, "a:prstDash").val || "solid";
    paint.borderColor = color(line, "a:solidFill") ?? ofStyle("a:lnRef");
    paint.borderWidthPx = ifSet(positive(integerOf(line?.attributes.w)), exactPx);
    // Any name with "dot" in it is dotted, so `lgDashDot` is dotted and `lgDash` is dashed.
    if (dash !== "solid") paint.borderDash = /dot/i.test(dash) ? "dotted" : "dashed";
  }
  return paint;
}

/** Whether a paragraph holds shapes, and none has a fill, an outline, an effect or text. */
export function isInvisibleShapeDrawing(xml: string): boolean {
  if (hasTag(xml, "a:blip") || hasText(xml)) return false;
  const properties = collectElements(tryParseXml(xml), "wps:wsp").map(shape =>
    firstChild(shape, "wps:spPr"),
  );
  // Both `a:noFill` have to be written out: where one is missing, the style may still paint the
  // shape. An empty effect list counts as no effect.
  const showsNothing = (spPr: Maybe) =>
    firstChild(spPr, "a:noFill") &&
    firstChild(spPr, "a:ln", "a:noFill") &&
    !firstChild(spPr, "a:effectLst")?.children.length;
  // `every` is true for an empty list, so a paragraph without shapes needs the check of the
  // length.
  return properties.length > 0 && properties.every(showsNothing);
}
