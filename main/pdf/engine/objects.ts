/** The things that a page is drawn of. Their handles hold while the page is open. */
import type { PdfColour, PdfRect } from "../../../bridge/records/pdf.ts";
import type { Matrix } from "../geometry.ts";
import { engine, readNumbers, withMemory } from "./pdfium.ts";

export const FPDF_PAGEOBJ_TEXT = 1;
export const FPDF_PAGEOBJ_IMAGE = 3;

/**
 * Alpha stands last, so the first three numbers are the plain colour.
 */
export type Rgba = [...PdfColour, alpha: number];

export interface PageObject {
  readonly obj: number;
  /** Its place among all objects of the page, from the bottom. */
  readonly index: number;
  readonly type: number;
  readonly bounds: PdfRect;
}

/**
 * Reads all handles at once, from the bottom up. Removing an object shifts the indexes of those
 * above it, but not the handles already read.
 */
export function objectHandles(page: number): number[] {
  const length = engine.FPDFPage_CountObjects(page);
  return Array.from({ length }, (_, index) => engine.FPDFPage_GetObject(page, index));
}

/** The objects whose bounds can be read. */
export function listPageObjects(page: number): PageObject[] {
  // The index is counted before unreadable objects are dropped: if the second of three has no
  // bounds, the others keep 0 and 2.
  return objectHandles(page).flatMap((obj, index) => {
    const bounds = readNumbers<PdfRect>("float", 4, at =>
      engine.FPDFPageObj_GetBounds(obj, at(0), at(1), at(2), at(3)),
    );
    return bounds ? [{ obj, index, type: engine.FPDFPageObj_GetType(obj), bounds }] : [];
  });
}

/**
 * Falls back to the identity matrix when the engine gives none.
 */
export function matrixOf(obj: number): Matrix {
  const matrix = readNumbers<Matrix>("float", 6, at => engine.FPDFPageObj_GetMatrix(obj, at(0)));
  return matrix ?? [1, 0, 0, 1, 0, 0];
}

/**
 * The engine takes six 32-bit floats, 24 bytes, so values are rounded to that precision.
 */
export function setMatrix(obj: number, matrix: Matrix): void {
  const bytes = new Uint8Array(new Float32Array(matrix).buffer);
  withMemory(bytes, address => engine.FPDFPageObj_SetMatrix(obj, address));
}

/**
 * Undefined when the engine cannot tell the colour.
 */
export function fillColourOf(obj: number): Rgba | undefined {
  return readNumbers<Rgba>("unsigned", 4, at =>
    engine.FPDFPageObj_GetFillColor(obj, at(0), at(1), at(2), at(3)),
  );
}

/** The fill colour without its alpha. */
export function colourOf(obj: number): PdfColour | undefined {
  return fillColourOf(obj)?.slice(0, 3) as PdfColour | undefined;
}

/**
 * Only takes the object off the page. The caller then owns the handle, to insert it again or
 * destroy it.
 */
export function removeObject(page: number, obj: number): void {
  if (!engine.FPDFPage_RemoveObject(page, obj)) throw new Error("FPDFPage_RemoveObject failed");
}

/**
 * Removal comes first, since the page would otherwise keep a destroyed object. If it throws,
 * nothing is destroyed; afterwards the handle must not be used.
 */
export function deleteObject(page: number, obj: number): void {
  removeObject(page, obj);
  engine.FPDFPageObj_Destroy(obj);
}
