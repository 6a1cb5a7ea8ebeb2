/** Pictures for the PDF page, as PNG in Base64. What they change in a document is never saved. */
import type { PagePreview, PdfRect } from "../../../bridge/records/pdf.ts";
import { removeMatchingAnnots } from "../engine/annot-deletes.ts";
import { type OpenPage, withDocument, withPage } from "../engine/documents.ts";
import { deleteObject } from "../engine/objects.ts";
import { tryOn } from "../engine/passes.ts";
import type { PdfFile } from "../engine/pdf-file.ts";
import { engine } from "../engine/pdfium.ts";
import {
  drawPage,
  type PageDrawing,
  type Pixels,
  pixelsOf,
  pngOfPixels,
} from "../engine/pixels.ts";
import { normalAngle } from "../geometry.ts";
import { withForm } from "../reading/entries.ts";
import { changeTexts } from "../text/edits.ts";
import { changePictures } from "./edits.ts";
import { findImageAt } from "./find.ts";

/**
 * In points, as the bounds are. It caps only the enlarging: a picture 800 wide asked for at scale
 * 4 gets min(4, 2400 / 800) = 3.
 */
const longestEnlargedSide = 2400;
const longestPreviewSide = 16_384;

/** One picture of a page, enlarged by at most `scale`. */
export function renderImagePng(file: PdfFile, pageIndex: number, rect: PdfRect, scale = 1) {
  // A missing picture or a failed bitmap gives undefined, which `rendered` turns into null.
  return rendered(file, pageIndex, ({ document, page }) => {
    const found = findImageAt(page, rect);
    if (!found) return undefined;
    const [left, bottom, right, top] = found.bounds;
    const side = Math.max(right - left, top - bottom);
    // A side of 0 would make the quotient infinite, so it keeps factor 1. A side of 3000 gives
    // 0.8, which the next line passes over: a picture is never made smaller.
    const factor = side ? Math.min(scale, longestEnlargedSide / side) : 1;
    if (factor > 1) engine.FPDFPageObj_Transform(found.obj, factor, 0, 0, factor, 0, 0);
    const bitmap = engine.FPDFImageObj_GetRenderedBitmap(document, page, found.obj);
    if (!bitmap) return undefined;
    // The bitmap is PDFium's own memory, so it is destroyed even when reading its pixels throws.
    try {
      return pixelsOf(bitmap);
    } finally {
      engine.FPDFBitmap_Destroy(bitmap);
    }
  });
}

/** A part of a page without some of its pictures. Annotations show only when some are left out, or anything is changed. */
export async function renderPagePreviewPng(file: PdfFile, preview: PagePreview) {
  const {
    pageIndex,
    excludeRects,
    excludeAnnots = [],
    textEdits = [],
    imageEdits = [],
    formValues = [],
    clip,
    pxWidth,
    rotate,
  } = preview;
  // Written as negated comparisons so that NaN is turned down as well as zero and negative sizes.
  if (!clip || !(clip.width > 0 && clip.height > 0 && pxWidth > 0)) return null;
  // Pixels per point: a clip 600 points wide shown at 1200 pixels gives 2, and a clip height of
  // 400 then gives 800. Rounding could make a flat clip 0 pixels high, hence the least of 1.
  const scale = pxWidth / clip.width;
  const near = (points: number) => Math.round(points * scale);
  const [width, height] = [Math.max(1, Math.round(pxWidth)), Math.max(1, near(clip.height))];
  // Turned down before the document is opened. The negated form also catches a height that is
  // infinite or NaN.
  if (!(Math.max(width, height) <= longestPreviewSide)) return null;

  return rendered(file, pageIndex, async open => {
    const { document, page } = open;
    // Texts go first, and pictures are not tried when the texts fail. A preview with only part of
    // its edits is not drawn; the result is null.
    const isWhole =
      (await tryOn(open, textEdits, changeTexts)) &&
      (await tryOn(open, imageEdits, changePictures));
    if (!isWhole) return undefined;
    // This follows the edits, so each rect is sought on the page as edited. A rect with no picture
    // within the tolerance is passed over.
    for (const rect of excludeRects) {
      const found = findImageAt(page, rect);
      if (found) deleteObject(page, found.obj);
    }
    removeMatchingAnnots(page, excludeAnnots);
    // `rotate` counts quarter turns, and a fraction is dropped: 1.9 counts as 1. The fallback
    // turns NaN into no turn.
    const quarterTurns = normalAngle(90 * Math.trunc(rotate)) / 90 || 0;
    const sides = [engine.FPDF_GetPageWidthF(page), engine.FPDF_GetPageHeightF(page)].map(near);
    // An odd turn swaps the sides: a page of 1200 by 1600 pixels is drawn 1600 across and 1200
    // down.
    const [across = 0, down = 0] = quarterTurns % 2 ? sides.reverse() : sides;
    // The page is placed at its full size and shifted back by the clip's corner: with clip.x 50 at
    // scale 2 it starts at -100.
    const drawing: PageDrawing = {
      width,
      height,
      place: [near(-clip.x), near(-clip.y), across, down],
      quarterTurns,
      annotations: [excludeAnnots, textEdits, imageEdits, formValues].some(list => list.length),
    };
    if (!formValues.length) return drawPage(page, drawing);
    return withForm(document, async form => drawPage(page, { ...drawing, form }));
  });
}

/**
 * The PNG is made after `withDocument` has settled, so the pixels that `draw` gives must still be
 * readable by then.
 */
async function rendered(
  file: PdfFile,
  pageIndex: number,
  draw: (open: OpenPage) => Pixels | undefined | Promise<Pixels | undefined>,
): Promise<string | null> {
  const pixels = await withDocument(file, document => withPage(document, pageIndex, draw));
  return pixels ? pngOfPixels(pixels).toString("base64") : null;
}
