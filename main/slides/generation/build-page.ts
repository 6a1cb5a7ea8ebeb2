/** From the description of a slide to a deck that holds it, made of the same ops as any user's slide. */

import { EMU_PER_POINT, EMU_PER_PX } from "../../common/units.ts";
import { defined } from "../../common/values.ts";
import { getFontMetrics } from "../../deck/fonts/index.ts";
import type { Box, Paragraph, SlideModel } from "../../deck/model/index.ts";
import { applyOps } from "../../deck/ops/index.ts";
import { type OpenedDeck, openDeck } from "../../deck/reader/index.ts";
import { renderSlide } from "../../deck/render/index.ts";
import {
  absorbBackgroundRects,
  createBlankPptx,
  materializeSlide,
  serializeDeck,
} from "../../deck/writers/index.ts";
import { cropToFill, fetchImage, type WebImage } from "../media/web-images.ts";
import {
  PAGE_CANVAS_WIDTH,
  type PageSpec,
  type SpecElement,
  type SpecParagraph,
} from "./page-spec.ts";

const anchors = { top: "t", middle: "ctr", bottom: "b" } as const;
/** How much of its growth a box gains above. */
const upwardShare = { top: 0, middle: 0.5, bottom: 1 } as const;
/**
 * The negative indent cancels the margin for the first line, so the bullet stands at the left edge
 * and wrapped lines start 228,600 EMU in, which is 18 points.
 */
const hangingBullet = {
  bullet: { type: "char", char: "•" },
  marL: 228_600,
  indent: -228_600,
} as const;

/** The file of a deck with this one slide, and the addresses of the pictures that had to be left out. */
export async function buildPageFromSpec(
  spec: PageSpec,
): Promise<{ bytes: Uint8Array; imageFailures: string[] }> {
  const [opened, images] = await Promise.all([createBlankPptx().then(openDeck), fetchImages(spec)]);
  const { size } = opened.deck;
  // Heights are scaled by the width's factor too, so shapes keep their proportions. On a slide
  // 12,192,000 EMU wide, a canvas of 1280 pixels gives 9,525 EMU a pixel, and x = 100 becomes
  // 952,500.
  const emu = (pixels: number) => Math.round((pixels * size.cx) / PAGE_CANVAS_WIDTH);
  const imageFailures: string[] = [];
  // Goes in ahead of the elements so that it lies beneath them. absorbBackgroundRects later turns
  // such a full-size rectangle into the slide's background.
  if (spec.background)
    add(opened, "addElement", {
      kind: "rect",
      offset: { x: 0, y: 0, ...size },
      fill: spec.background,
    });
  for (const element of spec.elements) {
    const offset = { x: emu(element.x), y: emu(element.y), cx: emu(element.w), cy: emu(element.h) };
    if (element.type !== "image") add(opened, "addElement", { ...shapeOf(element), offset });
    else if (!addPicture(opened, images.get(element.url), offset)) imageFailures.push(element.url);
  }
  const slide = materializeSlide(opened, 0) as SlideModel;
  absorbBackgroundRects(slide, size);
  // Comes after the elements are in and the background is absorbed, since it lays out the finished
  // slide, and before serializeDeck, which writes the corrected boxes.
  fitTextBoxesToContent(opened, slide);
  return { bytes: await serializeDeck(opened), imageFailures };
}

/**
 * The set makes an address that several elements share be fetched once. A picture that could not
 * be had stays in the map as undefined, which addPicture reports as a failure.
 */
async function fetchImages({ elements }: PageSpec): Promise<Map<string, WebImage | undefined>> {
  const urls = new Set(elements.flatMap(element => (element.type === "image" ? element.url : [])));
  return new Map(
    await Promise.all([...urls].map(async url => [url, await fetchImage(url)] as const)),
  );
}

/** The id of what an op has made, if it did. */
function add(opened: OpenedDeck, op: string, fields: object): string | undefined {
  // The fields are spread last, so a caller's own target replaces the default one. The crop in
  // addPicture relies on this to name its element.
  const { records } = applyOps(opened, { ops: [{ op, target: { slide: 0 }, ...fields }] });
  return records?.[0]?.created?.[0];
}

function addPicture(opened: OpenedDeck, image: WebImage | undefined, offset: Box): boolean {
  const el = image && add(opened, "addPicture", { bytes: image.bytes, ext: image.ext, offset });
  // A square picture in a box of 200 by 100 loses a quarter at the top and a quarter at the
  // bottom. The crop doesn't count for the result: a picture that is in the deck is no failure.
  const srcRect = el && cropToFill(image, offset);
  if (srcRect) add(opened, "setPictureSrcRect", { target: { slide: 0, el }, srcRect });
  return !!el;
}

function shapeOf(element: Exclude<SpecElement, { type: "image" }>): object {
  const anchor = anchors[element.valign ?? (element.type === "text" ? "top" : "middle")];
  // Without paragraphs this stays undefined, and spreading it below adds nothing. The zero insets
  // make the text start at the very edge of the box that the spec gives.
  const words = element.paragraphs && {
    paragraphs: specParagraphsToModel(element.paragraphs),
    bodyPr: { wrap: "square", anchor, insetsEmu: { l: 0, t: 0, r: 0, b: 0 } },
  };
  if (element.type === "text") return { kind: "textbox", ...words };
  const { shape: kind, fill, stroke } = element;
  const line = stroke && { color: stroke.color, widthEmu: stroke.widthPt * EMU_PER_POINT };
  return { kind, fill, stroke: line, ...words };
}

function specParagraphsToModel(paragraphs: readonly SpecParagraph[]): Paragraph[] {
  return paragraphs.map(paragraph =>
    defined({
      runs: paragraph.runs.map(({ sizePt, font, ...run }) =>
        defined({ ...run, fontSize: sizePt, fontFamily: font, latinFont: font, eaFont: font }),
      ),
      align: paragraph.align,
      lineHeight: paragraph.lineSpacingPct,
      spaceBefore: paragraph.spaceBeforePt,
      spaceAfter: paragraph.spaceAfterPt,
      ...(paragraph.bullet && hangingBullet),
    }),
  );
}

/** Text boxes grow to their text, which stays where it was. None shrinks. */
function fitTextBoxesToContent({ deck: { size } }: OpenedDeck, slide: SlideModel): void {
  // The slide is laid out at its own width in pixels, so that a node's pixels times EMU_PER_PX are
  // the EMU of the element.
  const options = { fitWidthPx: size.cx / EMU_PER_PX, metrics: getFontMetrics() };
  for (const node of renderSlide(slide, size, options).nodes) {
    const element = slide.elements.find(({ id }) => id === node.sourceId);
    if (node.type !== "text" || !node.text || !element) continue;
    const { contentHeight, inkBottom = 0, insets, anchor } = node.text;
    // A box 100 high whose text needs 180 grows by 80. Anchored in the middle it moves up 40, at
    // the bottom 80, at the top not at all, so the text keeps its place.
    const needed = Math.max(contentHeight, inkBottom) + insets.t + insets.b;
    const growth = needed - node.box.h;
    // Passes over boxes that are large enough, where growth is negative, and differences under
    // half a pixel.
    if (growth < 0.5) continue;
    const { offset } = element.transform;
    offset.y -= Math.round(growth * upwardShare[anchor] * EMU_PER_PX);
    offset.cy = Math.round(needed * EMU_PER_PX);
    // The transform is changed in the model itself and not by an op, so the element has to be
    // marked as changed here.
    element.dirtyTransform = true;
  }
}
