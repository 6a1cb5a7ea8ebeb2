/*
 * Reads a SmartArt diagram from the data part that its `r:dm` relationship names, either as plain
 * text or as drawn shapes. The text follows the parent and child links between the points of the
 * data. The shapes come from the drawing part whose path is derived from that of the data, with
 * pictures resolved through that part's own relationships. Both readers hand their work to
 * `readOnce` under the path of the part.
 */
import type { DocxReadContext } from "../context.ts";
import {
  type DocxDiagram,
  type DocxDiagramShape,
  type DocxThemeColors,
  emuToPx,
} from "../model/index.ts";
import { readDocxRelationships, relPartPath } from "../package/relationships.ts";
import {
  attributesOf,
  collectElements,
  firstChild,
  type Maybe,
  serializeNode,
  tryParseXml,
  type XmlElement,
} from "../xml/nodes.ts";
import { elementsIn, firstTag, rawAttribute, rawIntAttribute, tagsOf } from "../xml/raw.ts";
import { textsOf } from "../xml/raw-text.ts";
import { defined, ifSet, integerOf, isHexColor, lookup, notEmpty, oneOf } from "../xml/values.ts";
import { fillColorHex } from "./colors.ts";
import { extentBefore, readShapeText } from "./diagram-shapes.ts";
import { readFrame } from "./frame.ts";
import { readFractionRect } from "./placement.ts";

/** The fill of a shape whose colour the theme does not have. */
const unknownFill = "9AB5E4";

function dataPartPath(xml: string, { rels }: DocxReadContext): string {
  return relPartPath(rels, rawAttribute(xml, "r:dm")) ?? "";
}

/** The texts of a diagram, one a line, each before those that stand under it. */
export function readSmartArtText(
  xml: string,
  context: DocxReadContext,
): Promise<string | undefined> {
  const path = dataPartPath(xml, context);
  return context.zip.readOnce("texts", path, async () =>
    textOfData((await context.zip.text(path)) ?? ""),
  );
}

function textOfData(data: string): string | undefined {
  const texts = new Map<string, string>();
  for (const point of elementsIn(data, "dgm:pt")) {
    const tag = firstTag(point, "dgm:pt");
    // The runs of a paragraph are joined as they are and paragraphs by a space, so each point
    // stays on one line.
    const text = elementsIn(point, "a:p")
      .map(paragraph => textsOf(paragraph, "a:t").join(""))
      .join(" ")
      .trim();
    // Points of these three types serve the layout and the links, not the content.
    if (text && !oneOf(rawAttribute(tag, "type"), "pres", "parTrans", "sibTrans"))
      texts.set(rawAttribute(tag, "modelId") ?? "", text);
  }
  // The set keeps the first place of each id, so texts that no link reaches follow in the order of
  // the data. Ids without text drop out in the next step.
  const ids = new Set([...inHierarchyOrder(data), ...texts.keys()]);
  return notEmpty([...ids].flatMap(id => texts.get(id) ?? []).join("\n"));
}

function inHierarchyOrder(data: string): Set<string> {
  const links = tagsOf(data, "dgm:cxn").flatMap(tag => {
    const [parent, child] = [rawAttribute(tag, "srcId"), rawAttribute(tag, "destId")];
    // A link without a type is a parent link, as `parOf` is the default.
    const isHierarchy = (rawAttribute(tag, "type") ?? "parOf") === "parOf";
    return isHierarchy && parent && child
      ? [{ parent, child, order: rawIntAttribute(tag, "srcOrd") ?? 0 }]
      : [];
  });
  const below = Map.groupBy(links, ({ parent }) => parent);
  const children = new Set(links.map(({ child }) => child));
  // Starts from parents that are nobody's child. `pop` takes from the end, hence the reversal,
  // which keeps the first root first.
  const waiting = [...below.keys()].filter(id => !children.has(id)).reverse();
  const met = new Set<string>();
  for (let id = waiting.pop(); id !== undefined; id = waiting.pop()) {
    // An id reached twice is skipped; without this, links in a circle would never end.
    if (met.has(id)) continue;
    met.add(id);
    // Sorted and then reversed for the stack: orders 0, 1, 2 are pushed as 2, 1, 0, so child 0 and
    // what stands under it come out before child 1.
    for (const { child } of below
      .get(id)
      ?.sort((a, b) => a.order - b.order)
      .reverse() ?? [])
      waiting.push(child);
  }
  return met;
}

/** The shapes of a diagram as the program that saved it drew them; they lie in a part beside its data. */
export async function readSmartArtDrawing(
  xml: string,
  context: DocxReadContext,
): Promise<DocxDiagram | undefined> {
  const dataPath = dataPartPath(xml, context);
  // `data1.xml` becomes `drawing1.xml`. A path of another form, or the empty one of an unknown
  // relationship, stays as it is, and that is how the check below knows there is no drawing to
  // read.
  const path = dataPath.replace(/data(\d*)\.xml$/, "drawing$1.xml");
  const { cx = 0, cy = 0 } = extentBefore(xml, xml.indexOf("r:dm="));
  const [widthPx, heightPx] = [emuToPx(cx), emuToPx(cy)];
  if (path === dataPath || !widthPx || !heightPx) return undefined;
  const shapes = await context.zip.readOnce("shapes", path, () => readShapes(path, context));
  return shapes.length > 0 ? { widthPx, heightPx, shapes } : undefined;
}

async function readShapes(path: string, context: DocxReadContext): Promise<DocxDiagramShape[]> {
  const root = ifSet(await context.zip.text(path), tryParseXml);
  if (!root) return [];
  // Ids in the drawing belong to its own relationships, not to those of the document.
  const rels = await readDocxRelationships(context.zip, path);
  const shapes: DocxDiagramShape[] = [];
  for (const element of collectElements(root, "dsp:sp")) {
    const shape = readShape(element, context.themeColors);
    if (!shape) continue;
    const fill = firstChild(element, "dsp:spPr", "a:blipFill");
    const picture = rels.get(attributesOf(fill, "a:blip")["r:embed"] ?? "");
    // An external target is not a part of the package, so its shape is kept without a picture.
    if (fill && picture && picture.targetMode !== "External") {
      shape.imageDataUrl = await context.pictures.ofPart(resolvePath(path, picture.target));
      if (shape.imageDataUrl) shape.fillRect = readFractionRect(serializeNode(fill), "a:fillRect");
    }
    shapes.push(defined(shape));
  }
  return shapes;
}

function resolvePath(from: string, target: string): string {
  // A leading slash starts at the root of the package, otherwise at the folder of `from`:
  // `../media/image1.png` from `word/diagrams/drawing1.xml` gives `word/media/image1.png`.
  const segments = target.startsWith("/") ? [] : from.split("/").slice(0, -1);
  for (const segment of target.split("/"))
    if (segment === "..") segments.pop();
    else if (segment && segment !== ".") segments.push(segment);
  return segments.join("/");
}

/**
 * Reads colours that are written out; `readShape` deals with scheme colours itself, and text gets
 * none from the scheme.
 */
function plainColor(fill: Maybe): string | undefined {
  const color = attributesOf(fill, "a:srgbClr").val;
  return isHexColor(color) ? color : undefined;
}

function readShape(shape: XmlElement, theme: DocxThemeColors | null): DocxDiagramShape | undefined {
  const spPr = firstChild(shape, "dsp:spPr");
  const { x = 0, y = 0, cx, cy, rotDeg } = readFrame(spPr);
  const [wPx, hPx] = [emuToPx(cx), emuToPx(cy)];
  const prst = notEmpty(attributesOf(spPr, "a:prstGeom").prst);
  // A line may be flat: 100 by 0 pixels is kept for it, while any other shape needs both sides
  // above 0.
  const isLine = prst === "line" || prst?.includes("Connector");
  if (
    !firstChild(spPr, "a:xfrm", "a:off") ||
    (isLine ? Math.max(wPx, hPx) : Math.min(wPx, hPx)) <= 0
  )
    return undefined;
  const line = firstChild(spPr, "a:ln");
  const lnHex = firstChild(line, "a:noFill")
    ? undefined
    : fillColorHex(firstChild(line, "a:solidFill"), theme);
  const fill = firstChild(spPr, "a:solidFill");
  // A slot that the theme lacks, or a missing theme, gives the stand-by fill, so the shape does
  // not vanish.
  const ofScheme = ifSet(attributesOf(fill, "a:schemeClr").val, slot => {
    const color = lookup<string | undefined>(theme ?? {}, slot);
    return isHexColor(color) ? color : unknownFill;
  });
  // A written colour wins over the scheme's. The outline has a width just when it has a colour,
  // and then at least 1 pixel, even if none is written.
  return {
    xPx: emuToPx(x),
    yPx: emuToPx(y),
    wPx,
    hPx,
    prst,
    rotDeg,
    lnHex,
    lnWPx: ifSet(lnHex, () => Math.max(1, emuToPx(integerOf(line?.attributes.w) ?? 0))),
    fillHex: plainColor(fill) ?? ofScheme,
    ...readShapeText(firstChild(shape, "dsp:txBody"), plainColor),
  };
}
