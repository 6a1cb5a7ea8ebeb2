/*
 * Applies picture edits to the pages of an open PDF. Edits go through pagePass, which hands
 * changePictures one page at a time, and each edit is attempted alone, so that one failure does
 * not stop the others. An insertion builds a new object; the other kinds first find the picture by
 * its old rectangle. Replacing, changing the layer and fitting follow in that order on the same
 * object.
 */
import type { PdfEditSkip, PdfImageEdit, PdfRect } from "../../../bridge/records/pdf.ts";
import { Failure } from "../../common/failures.ts";
import type { OpenPage } from "../engine/documents.ts";
import {
  deleteObject,
  listPageObjects,
  type PageObject,
  removeObject,
  setMatrix,
} from "../engine/objects.ts";
import { type PagePass, pagePass, skipsByIndex } from "../engine/passes.ts";
import type { PdfFile } from "../engine/pdf-file.ts";
import { engine, withMemory } from "../engine/pdfium.ts";
import { decodePicture, type Pixels, withBitmap } from "../engine/pixels.ts";
import { type Matrix, normalAngle, pictureMatrix, textInsertAxes } from "../geometry.ts";
import { isAddition } from "../objects/additions.ts";
import { findImageAt, firstTextIndex } from "./find.ts";

/** Changes the pictures that pages have, and puts new ones below the text. An edit that cannot be applied is skipped. */
export async function applyImageEdits(
  file: PdfFile,
  all: readonly PdfImageEdit[],
): Promise<{ file: PdfFile; skipped: PdfEditSkip[] }> {
  // Additions are left out of this pass, yet skips are worked out against the full list, whose
  // indexes the caller knows.
  const edits = all.filter(edit => !isAddition(edit));
  const passed = await pagePass(file, edits, changePictures);
  return { file: passed.file, skipped: skipsByIndex(all, passed) };
}

/** Changes the pictures of one page. */
export async function changePictures(pass: PagePass<PdfImageEdit>): Promise<void> {
  for (const edit of pass.edits) await pass.attempt(edit, () => apply(pass, edit));
}

async function apply({ document, page }: OpenPage, edit: PdfImageEdit): Promise<void> {
  if (edit.kind === "insertImage") {
    const pixels = await decodePicture(edit.image);
    const obj = engine.FPDFPageObj_NewImageObj(document);
    try {
      showPixels(obj, pixels);
    } catch (error) {
      // Until it is put on a page the object belongs to no one else, so it has to be freed here.
      if (obj) engine.FPDFPageObj_Destroy(obj);
      throw error;
    }
    setMatrix(obj, pictureMatrix(edit.rect, edit.rotate ?? 0));
    return putOnLayer(page, obj, edit.layer);
  }
  const found = findImageAt(page, edit.oldRect);
  if (!found)
    throw new Failure("PICTURE_NOT_LOCATED", "the image could not be located on the page");
  if (edit.kind === "deleteImage") return deleteObject(page, found.obj);
  if (edit.kind === "replaceImage") showPixels(found.obj, await decodePicture(edit.image), page);
  if (edit.layer) {
    // The object is taken off the page but not destroyed, since it goes back at once. With it
    // gone, the index of the first text is counted in the list that it is inserted into.
    removeObject(page, found.obj);
    putOnLayer(page, found.obj, edit.layer);
  }
  turnAndFit(found, edit.quarterTurns ?? 0, edit.rect);
}

/** The page, when given, forgets what it has drawn of the object before. */
function showPixels(obj: number, pixels: Pixels, page?: number): void {
  // PDFium wants an array of page handles; this is an array of one, as the bytes of a 32-bit
  // number.
  const pages = new Uint8Array(Uint32Array.of(page ?? 0).buffer);
  const isSet = withBitmap(pixels, bitmap =>
    withMemory(pages, list =>
      engine.FPDFImageObj_SetBitmap(page ? list : 0, page ? 1 : 0, obj, bitmap),
    ),
  );
  if (!isSet) throw new Error("FPDFImageObj_SetBitmap failed");
}

function putOnLayer(page: number, obj: number, layer: string | undefined): void {
  // On a page without text there is no index, and the picture goes on top of everything.
  const index = layer === "belowText" ? firstTextIndex(listPageObjects(page)) : undefined;
  if (index === undefined) engine.FPDFPage_InsertObject(page, obj);
  else if (!engine.FPDFPage_InsertObjectAtIndex(page, obj, index)) {
    throw new Error("FPDFPage_InsertObjectAtIndex failed");
  }
}

function turnAndFit({ obj, bounds }: PageObject, quarterTurns: number, rect: PdfRect): void {
  const [left, bottom, right, top] = bounds;
  const [cx, cy] = [(left + right) / 2, (bottom + top) / 2];
  const [a, b, c, d] = textInsertAxes(-90 * quarterTurns);
  // The last two numbers keep the centre where it is, so the picture turns about its own middle.
  transform(obj, [a, b, c, d, cx - a * cx - c * cy, cy - b * cx - d * cy]);

  const isAcross = normalAngle(90 * quarterTurns) % 180 !== 0;
  const [width, height] = isAcross ? [top - bottom, right - left] : [right - left, top - bottom];
  // A picture with practically no width or height cannot be scaled to the rectangle: the division
  // would give huge or infinite factors. It stays turned but not fitted.
  if (Math.min(width, height) <= 0.000001) return;
  const [sx, sy] = [(rect[2] - rect[0]) / width, (rect[3] - rect[1]) / height];
  // The lower left corner after the turn. Bounds 0, 0, 200, 100 with one quarter turn have the
  // centre 100, 50 and become 100 wide and 200 high, with the corner at 50, -50. For the rectangle
  // 10, 20, 60, 120 both scales are 0.5 and the shifts are -15 and 45, which brings that corner to
  // 10, 20.
  const [x, y] = [cx - width / 2, cy - height / 2];
  transform(obj, [sx, 0, 0, sy, rect[0] - sx * x, rect[1] - sy * y]);
}

/** Most programs clip a picture to its own place: left behind, the clip would hide it. */
function transform(obj: number, matrix: Matrix): void {
  engine.FPDFPageObj_Transform(obj, ...matrix);
  engine.FPDFPageObj_TransformClipPath(obj, ...matrix);
}
