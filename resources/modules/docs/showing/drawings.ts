/** What a drawing shows inside its frame: a picture, shapes with text, a diagram or a chart. */

import { EMU_PER_PX } from "../../../../main/common/units.ts";
import { nameOf } from "../../../../main/common/xml/patch.ts";
import { classifyParagraph } from "../../../../main/docx/body/classify-paragraph.ts";
import type { DocxReadContext } from "../../../../main/docx/context.ts";
import type {
  AnchoredBox,
  BlockContent,
  DocxDiagramShape,
  DocxRun,
  FractionRect,
  TextBoxParagraph,
} from "../../../../main/docx/index.ts";
import { parseXml } from "../../../../main/docx/xml/nodes.ts";
import {
  attributeIn,
  elementsIn,
  hasTag,
  withoutElements,
  withoutFallbacks,
} from "../../../../main/docx/xml/raw.ts";
import { texts } from "../texts.ts";
import { colourCss, css, letterCss, onGroundCss } from "./css.ts";
import { make } from "./dom.ts";
import { runCss } from "./looks.ts";
import { type Shape, vmlBoxes } from "./vml.ts";

/** What a drawing is drawn with. */
export interface Drawer {
  readonly context: DocxReadContext;
  readonly rootCss: string;
  /** The blocks in an element, with their own drawings done. */
  blocks(xml: string): Promise<Node>;
}

export async function drawingOf(xml: string, drawer: Drawer): Promise<Element[]> {
  const { context } = drawer;
  const alt = attributeIn(xml, "wp:docPr", "descr") ?? "";
  if (isVmlShape(xml)) {
    await context.pictures.addMediaForXml(context.rels, xml, context.mediaByRid);
    return shapesOf(vmlBoxes(parseXml(xml), context), drawer);
  }
  // The reader looks for the picture of a shape among the parts of the file, where that of a new one is not yet.
  const brought = context.mediaByRid.get(attributeIn(xml, "v:imagedata", "r:id") ?? "");
  if (brought && nameOf(xml) === "w:pict") return pictureOf({ imageDataUrl: brought }, alt);
  const block = await classifyParagraph(
    `<w:p><w:r>${unplaced(xml)}</w:r></w:p>`,
    { index: 0, start: 0 },
    context,
  );
  const {
    chartDisplay,
    diagramDisplay,
    textboxes,
    imageDataUrl = block.runs?.[0]?.image?.dataUrl,
  } = block;
  if (block.invisibleMarker) return [];
  if (block.decorative)
    return [
      make("span", "rule", {
        "border-top": `${block.ruleThicknessPx ?? 1}px solid ${colourCss(block.ruleColorHex) ?? "#888"}`,
      }),
    ];
  const contents = elementsIn(withoutFallbacks(xml), "w:txbxContent");
  if (imageDataUrl && !textboxes && contents.length === 0)
    return pictureOf({ ...block, imageDataUrl }, alt);
  const chart = chartDisplay && (await (await import("./chart.ts")).chartOf(chartDisplay, context));
  if (chart) return [chart];
  // The reader tells of no box that holds nothing but a picture.
  const boxes =
    textboxes ?? contents.slice(0, 1).map((): AnchoredBox => ({ paras: [], txbxIndex: 0 }));
  const shapes =
    diagramDisplay?.shapes.map(boxOfShape) ??
    boxes.map(box => ({ ...box, content: contents[box.txbxIndex ?? -1] }));
  return shapes.length > 0
    ? shapesOf(shapes, drawer)
    : [make("span", "kept", "", block.previewText || alt || texts.keptObject)];
}

async function shapesOf(shapes: readonly Shape[], drawer: Drawer): Promise<Element[]> {
  const { outlineFor } = await import("./outline.ts");
  return Promise.all(
    shapes.map(async box =>
      make(
        "span",
        "box",
        boxCss(box),
        ...outlineFor(box),
        ...pictureIn(box),
        await boxText(box, drawer),
      ),
    ),
  );
}

/** Not a lone picture, a rule or ornamental writing, which the reader knows. */
function isVmlShape(xml: string): boolean {
  if (nameOf(xml) !== "w:pict" || /<v:textpath[^>]* string=|\so:hr=/.test(xml)) return false;
  return hasTag(xml, "v:group|v:textbox") || !hasTag(xml, "v:imagedata");
}

/** The frame stands in its place already: without that place the reader tells where shapes lie inside it. */
function unplaced(xml: string): string {
  return withoutElements(withoutElements(xml, "wp:positionH"), "wp:positionV").replace(
    /<v:(?:group|shape|rect|roundrect|oval|line)\s[^>]*>/,
    tag => tag.replace(/(?<=[";])\s*(?:margin-)?(?:left|top):[^;"]*/g, "margin-right:0"),
  );
}

/** A picture from outside the file is never fetched: that would tell its server who reads the document. */
function imageOf(
  url: string,
  alt: string,
  { l, t, r, b }: FractionRect = { l: 0, t: 0, r: 0, b: 0 },
): HTMLElement {
  if (!url.startsWith("data:image/")) return make("span", "kept", "", alt || texts.keptObject);
  const [width, height] = [100 / (1 - l - r), 100 / (1 - t - b)];
  const style = {
    width: `${width}%`,
    height: `${height}%`,
    left: `${-l * width}%`,
    top: `${-t * height}%`,
  };
  return Object.assign(make("img", "", style), { src: url, alt, draggable: false });
}

function pictureOf(
  picture: Partial<BlockContent> & { imageDataUrl: string },
  alt: string,
): Element[] {
  const { imageDataUrl, imageCrop, imageBorder: border } = picture;
  const style = {
    transform: turned(picture.imageRotDeg, picture.imageFlipH, picture.imageFlipV),
    outline: border && `${border.widthPt}pt solid ${colourCss(border.color) ?? "#000"}`,
  };
  return [make("span", "picture", style, imageOf(imageDataUrl, alt, imageCrop))];
}

const pictureIn = ({ fillImageDataUrl }: AnchoredBox) =>
  fillImageDataUrl ? pictureOf({ imageDataUrl: fillImageDataUrl }, "") : [];

function turned(degrees = 0, flipH = false, flipV = false): string | undefined {
  return degrees || flipH || flipV
    ? `rotate(${degrees}deg) scale(${flipH ? -1 : 1}, ${flipV ? -1 : 1})`
    : undefined;
}

function boxOfShape(shape: DocxDiagramShape): AnchoredBox {
  const type = {
    sizeHalfPoints: shape.fontSizePt && shape.fontSizePt * 2,
    color: shape.textColorHex,
  };
  return {
    paras: (shape.texts ?? []).map(text => ({ align: "center", runs: [{ text, ...type }] })),
    offsetXEmu: shape.xPx * EMU_PER_PX,
    offsetYEmu: shape.yPx * EMU_PER_PX,
    widthPx: shape.wPx,
    heightPx: shape.hPx,
    prst: shape.prst,
    rotDeg: shape.rotDeg,
    fill: shape.fillHex,
    fillImageDataUrl: shape.imageDataUrl,
    borderColor: shape.lnHex,
    borderWidthPx: shape.lnWPx,
    vAlign: "center",
    insetLeftPx: 2,
    insetRightPx: 2,
  };
}

function boxCss(box: AnchoredBox): string {
  const height = box.heightPx ?? box.minHeightPx;
  return css({
    left: `${(box.offsetXEmu ?? 0) / EMU_PER_PX}px`,
    top: `${(box.offsetYEmu ?? 0) / EMU_PER_PX}px`,
    width: box.widthPx === undefined ? "100%" : `${box.widthPx}px`,
    [box.heightPx === undefined ? "min-height" : "height"]:
      height === undefined ? "100%" : `${height}px`,
    transform: turned(box.rotDeg),
    "justify-content": box.vAlign && (box.vAlign === "center" ? "center" : "end"),
  });
}

async function boxText(box: Shape, { rootCss, blocks }: Drawer): Promise<HTMLElement> {
  const { insetTopPx = 4.8, insetRightPx = 9.6, insetBottomPx = 4.8, insetLeftPx = 9.6 } = box;
  const style = css({
    padding: `${insetTopPx}px ${insetRightPx}px ${insetBottomPx}px ${insetLeftPx}px`,
    ...onGroundCss(box.fill),
    ...letterCss(box.textColor),
    "white-space": box.nowrap && "pre",
    // What a box cannot hold does not show, on paper neither: else it would cover the text below. One line always does.
    ...(box.heightPx && {
      "max-height": `max(${box.heightPx}px, calc(1lh + ${insetTopPx + insetBottomPx}px))`,
      overflow: "clip",
    }),
  });
  const text = box.content ? [await blocks(box.content)] : box.paras.map(lineOf);
  return make("span", "box-text", rootCss + style, ...text);
}

/** Of a diagram, or of ornamental writing. */
function lineOf({ align, runs }: TextBoxParagraph): HTMLElement {
  const style = { "text-align": align, margin: 0, "--lines": 0.9, "--mark": 0 };
  const show = (run: DocxRun) =>
    make("span", "run", runCss({ fontAscii: run.font, ...run }), run.text);
  return make("span", "p", style, ...runs.map(show));
}
