import type { XmlElement } from "../../../common/xml/tree.ts";
import type { Color } from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { mixWithWhite } from "../theme/color-math.ts";
import type { FillSource, PreviewParagraph, PreviewShape } from "./preview-shape.ts";
import { fitFontSize, fitTextSize } from "./text-size.ts";
import { flattenNodeTexts, type SmartArtNode } from "./tree.ts";

/** What a layout family is given to draw: the top nodes, the frame's size in EMU and the colours. */
export interface Diagram {
  readonly roots: readonly SmartArtNode[];
  readonly width: number;
  readonly height: number;
  readonly palette: readonly [Color, ...Color[]];
  readonly layoutId: string;
  readonly layout: XmlElement | undefined;
  readonly ctx: SlideReadContext;
}

/** Draws the nodes of a diagram in one way, from back to front. */
export type Family = (diagram: Diagram) => PreviewShape[];

/** The colours that texts on light boxes take. */
export const darkText = "#333333";

/** A node's own fill, else the colour for its place. */
export function fillOf({ palette }: Diagram, node: SmartArtNode, place: number): FillSource {
  return node.spPr ?? (palette[place % palette.length] as Color);
}

/** The colour of a fill; nothing when it is a node's own. */
export function plain(fill: FillSource): Color | undefined {
  return typeof fill === "string" ? fill : undefined;
}

/** A pale tint of a fill, of which `share` is kept; a node's own fill stays as it is. */
export function lighten(fill: FillSource, share: number): FillSource {
  return typeof fill === "string" ? mixWithWhite(fill, share) : fill;
}

export function ownText(node: SmartArtNode, sizePt: number, bold = false): PreviewParagraph[] {
  return node.texts.map(text => ({ text, lvl: 0, sizePt, bold }));
}

/** The texts of all nodes below a node. */
export function textBelow(node: SmartArtNode, sizePt: number): PreviewParagraph[] {
  return flattenNodeTexts(node).map(paragraph => ({ ...paragraph, sizePt }));
}

/** `fitFontSize` for a node's own texts. */
export function fitOwn(node: SmartArtNode, height: number, most?: number, perText = 1): number {
  return fitFontSize(height, Math.max(node.texts.length, 1) * perText, most);
}

/** `fitFontSize` for the texts below a node. */
export function fitBelow(node: SmartArtNode, height: number, most?: number, perText = 1): number {
  return fitFontSize(height, Math.max(flattenNodeTexts(node).length, 1) * perText, most);
}

/** `fitTextSize` for a node's own texts. */
export function fitOwnIn(node: SmartArtNode, height: number, width: number, most?: number): number {
  return fitTextSize(height, width, node.texts, most);
}
