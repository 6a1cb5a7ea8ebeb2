import type { DocxReadContext } from "../context.ts";
import { type DocxDiagram, type DocxDiagramShape, emuToPx } from "../model/index.ts";
import { attributesOf, childrenNamed, firstChild, tryParseXml } from "../xml/nodes.ts";
import { spansOf } from "../xml/raw.ts";
import { defined, notEmpty } from "../xml/values.ts";
import { averageGradientColor, fillColorHex } from "./colors.ts";
import { extentBefore, readShapeText } from "./diagram-shapes.ts";
import { readFrame } from "./frame.ts";

/** The width of a letter and the distance of lines, in shares of the size of the type. */
const letterWidth = 0.72;
const linePitch = 1.2;

/** How much higher each overflowing text begins than the middle of the one before it. */
const stackingCorrectionPx = 23;

/** The first locked canvas of a paragraph whose pictures are loaded; nothing when it shows nothing. */
export function readLockedCanvas(
  xml: string,
  { themeColors, mediaByRid }: DocxReadContext,
): DocxDiagram | undefined {
  const [span] = spansOf(xml, "lc:lockedCanvas", 1);
  const { cx: width, cy: height } = extentBefore(xml, span?.start ?? 0);
  if (!span || !width || !height) return undefined;
  const canvas = tryParseXml(xml.slice(span.start, span.end));
  const { childX, childY, childCx = 0, childCy = 0 } = readFrame(firstChild(canvas, "a:grpSpPr"));
  const sx = childCx > 0 ? width / childCx : 1;
  const sy = childCy > 0 ? height / childCy : 1;
  const shapes = childrenNamed(canvas, "a:sp", "a:pic").flatMap(element => {
    const spPr = firstChild(element, "a:spPr");
    const { x = 0, y = 0, cx, cy, rotDeg } = readFrame(spPr);
    const preset = notEmpty(attributesOf(spPr, "a:prstGeom").prst);
    const filled = element.name === "a:sp" && !firstChild(spPr, "a:noFill");
    const shape = defined<DocxDiagramShape>({
      xPx: emuToPx((x - childX) * sx),
      yPx: emuToPx((y - childY) * sy),
      wPx: emuToPx(cx * sx),
      hPx: emuToPx(cy * sy),
      rotDeg,
      prst: preset === "rect" ? undefined : preset,
      imageDataUrl: mediaByRid.get(
        attributesOf(firstChild(element, "a:blipFill"), "a:blip")["r:embed"] ?? "",
      ),
      fillHex: filled
        ? (fillColorHex(firstChild(spPr, "a:solidFill"), themeColors) ??
          averageGradientColor(spPr, themeColors))
        : undefined,
      ...readShapeText(firstChild(element, "a:txSp", "a:txBody"), fill =>
        fillColorHex(fill, themeColors),
      ),
    });
    return firstChild(spPr, "a:xfrm", "a:off") && shape.wPx > 0 && shape.hPx > 0 ? [shape] : [];
  });
  return shapes.length > 0
    ? { widthPx: emuToPx(width), heightPx: emuToPx(height), shapes, canvas: true }
    : undefined;
}

/** Shapes whose text is far too long for them are stacked from the top; a text of one letter a line becomes one shape a letter. */
export function layOutOverflow(shapes: readonly DocxDiagramShape[]): DocxDiagramShape[] {
  let nextTop: number | undefined;
  const laidOut = shapes.flatMap(shape => {
    const { xPx, wPx, hPx, texts = [], fontSizePt = 0, textColorHex } = shape;
    const text = texts.join("");
    const sizePx = (fontSizePt * 96) / 72;
    const pitch = sizePx * linePitch;
    const lines = Math.ceil(text.length / Math.max(1, Math.floor(wPx / (sizePx * letterWidth))));
    if (lines * pitch <= 2 * hPx) return [shape];
    const top = nextTop ?? 0;
    nextTop = Math.round(top + Math.ceil(lines / 2) * pitch - stackingCorrectionPx);
    const letters = [...text];
    if (lines < letters.length) return [{ ...shape, yPx: top }];
    return letters.map((letter, i) =>
      defined({
        xPx,
        yPx: Math.round(top + i * pitch),
        wPx,
        hPx: Math.ceil(pitch),
        texts: [letter],
        fontSizePt,
        textColorHex,
      }),
    );
  });
  return nextTop === undefined ? laidOut : laidOut.sort((a, b) => a.yPx - b.yPx);
}
