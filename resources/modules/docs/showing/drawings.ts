/** What a drawing shows inside its frame: a picture, shapes with text, a diagram or a chart. */
import { classifyParagraph } from "../../../../main/docx/body/classify-paragraph.ts";
import type { DocxReadContext } from "../../../../main/docx/context.ts";
import { readPicturePlacement } from "../../../../main/docx/drawings/placement.ts";
import {
  type AnchoredBox,
  type BlockContent,
  type DocxDiagramShape,
  type DocxRun,
  EMU_PER_PX,
  type FractionRect,
} from "../../../../main/docx/index.ts";
import { attributeIn, withoutElements } from "../../../../main/docx/xml/raw.ts";
import { texts } from "../texts.ts";
import { colourCss, css } from "./css.ts";
import { make } from "./dom.ts";
import { type Looks, runCss } from "./looks.ts";

export async function drawingOf(
  xml: string,
  brought: string | undefined,
  context: DocxReadContext,
  looks: Looks,
): Promise<Element[]> {
  const alt = attributeIn(xml, "wp:docPr", "descr") ?? "";
  if (brought) return pictureOf({ ...readPicturePlacement(xml), imageDataUrl: brought }, alt);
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
  if (imageDataUrl && !textboxes) return pictureOf({ ...block, imageDataUrl }, alt);
  const chart = chartDisplay && (await (await import("./chart.ts")).chartOf(chartDisplay, context));
  if (chart) return [chart];
  const boxes = diagramDisplay?.shapes.map(boxOfShape) ?? textboxes;
  if (!boxes?.length)
    return [make("span", "kept", "", block.previewText || alt || texts.keptObject)];
  const { outlineFor } = await import("./outline.ts");
  return boxes.map(box =>
    make("span", "box", boxCss(box), ...outlineFor(box), ...pictureIn(box), boxText(box, looks)),
  );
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
  const spacing = { spaceBefore: 0, spaceAfter: 0, lineRawTwips: 216, align: "center" } as const;
  return {
    paras: (shape.texts ?? []).map(text => ({ ...spacing, runs: [{ text, ...type }] })),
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

function boxText(box: AnchoredBox, looks: Looks): HTMLElement {
  const { insetTopPx = 4.8, insetRightPx = 9.6, insetBottomPx = 4.8, insetLeftPx = 9.6 } = box;
  const style = css({
    padding: `${insetTopPx}px ${insetRightPx}px ${insetBottomPx}px ${insetLeftPx}px`,
    color: colourCss(box.textColor),
    "white-space": box.nowrap && "pre",
  });
  const lines = box.paras.map(line =>
    make(
      "span",
      "p",
      looks.boxParagraphCss(line),
      ...(line.runs.length > 0 ? line.runs.filter(({ del }) => !del).map(runOf) : [make("br", "")]),
    ),
  );
  return make("span", "box-text", looks.rootCss + style, ...lines);
}

function runOf(run: DocxRun): HTMLElement {
  const { image, text } = run;
  const picture = image
    ? [
        make(
          "span",
          "frame",
          { width: `${image.widthPx}px`, height: `${image.heightPx}px` },
          ...pictureOf({ imageDataUrl: image.dataUrl }, ""),
        ),
      ]
    : [];
  return make("span", "run", runCss(run), text, ...picture);
}
