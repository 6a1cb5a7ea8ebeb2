/** The lines that are drawn on a page: the borders of its tables, and everything else. */
import type { PdfRect } from "../../../bridge/records/pdf.ts";
import { matrixOf } from "../engine/objects.ts";
import { engine, readNumbers } from "../engine/pdfium.ts";
import { boundsOf, type Matrix } from "../geometry.ts";
import { placeAfter } from "./characters.ts";

/** A straight line along one axis: `at` on the other. */
export interface Stroke {
  readonly at: number;
  readonly from: number;
  readonly to: number;
}

export interface Drawn {
  readonly across: readonly Stroke[];
  readonly upright: readonly Stroke[];
  /** The boxes of the pictures. */
  readonly pictures: readonly PdfRect[];
  /** The boxes of what is neither a border nor a field of colour. */
  readonly figures: readonly PdfRect[];
}

const [textObject, pathObject, imageObject, formObject] = [1, 2, 3, 5];
const [lineTo, bezierTo, moveTo] = [0, 1, 2];
/** Some programs draw a border as a long thin box. */
const widestBorder = 2.5;

/** As it stands once the page is turned. */
export function drawnOn(page: number, quarters: number): Drawn {
  const turn = placeAfter(quarters);
  const across: Stroke[] = [];
  const upright: Stroke[] = [];
  const pictures: PdfRect[] = [];
  const figures: PdfRect[] = [];

  const addStroke = ([x0, y0, x1, y1]: PdfRect): boolean => {
    if (y1 - y0 <= widestBorder && x1 - x0 > widestBorder)
      across.push({ at: (y0 + y1) / 2, from: x0, to: x1 });
    else if (x1 - x0 <= widestBorder && y1 - y0 > widestBorder)
      upright.push({ at: (x0 + x1) / 2, from: y0, to: y1 });
    else return false;
    return true;
  };
  const readPath = (path: number, place: (x: number, y: number) => readonly [number, number]) => {
    const segments = Array.from({ length: engine.FPDFPath_CountSegments(path) }, (_, index) => {
      const segment = engine.FPDFPath_GetPathSegment(path, index);
      const [x = 0, y = 0] =
        readNumbers<[number, number]>("float", 2, at =>
          engine.FPDFPathSegment_GetPoint(segment, at(0), at(1)),
        ) ?? [];
      return {
        kind: engine.FPDFPathSegment_GetType(segment),
        closes: engine.FPDFPathSegment_GetClose(segment),
        point: place(x, y),
      };
    });
    const bounds = boundsOf(segments.flatMap(({ point }) => point));
    if (segments.some(({ kind }) => kind === bezierTo)) {
      figures.push(bounds);
      return;
    }
    if (addStroke(bounds)) return;
    const isStroked =
      readNumbers<[number, number]>("unsigned", 2, at =>
        engine.FPDFPath_GetDrawMode(path, at(0), at(1)),
      )?.[1] === 1;
    let start = segments[0]?.point;
    for (const [index, { kind, closes, point }] of segments.entries()) {
      if (kind === moveTo) start = point;
      const from = kind === lineTo ? segments[index - 1]?.point : undefined;
      for (const [a, b] of [[from, point], closes ? [point, start] : []]) {
        if (!a || !b || (a[0] === b[0] && a[1] === b[1])) continue;
        const isStraight = Math.min(Math.abs(a[0] - b[0]), Math.abs(a[1] - b[1])) < 0.5;
        if (!isStraight) figures.push(boundsOf([...a, ...b]));
        else if (isStroked) addStroke(boundsOf([...a, ...b]));
      }
    }
  };
  const visit = (object: number, outer: Matrix, depth: number) => {
    const kind = engine.FPDFPageObj_GetType(object);
    if (kind === textObject) return;
    const matrix = product(matrixOf(object), outer);
    const place = (x: number, y: number) => turn(...placed(matrix, x, y));
    if (kind === pathObject) readPath(object, place);
    else if (kind === imageObject)
      pictures.push(boundsOf([place(0, 0), place(1, 0), place(0, 1), place(1, 1)].flat()));
    else if (kind === formObject && depth < 8)
      for (let index = 0; index < engine.FPDFFormObj_CountObjects(object); index++)
        visit(engine.FPDFFormObj_GetObject(object, index), matrix, depth + 1);
  };
  for (let index = 0; index < engine.FPDFPage_CountObjects(page); index++)
    visit(engine.FPDFPage_GetObject(page, index), [1, 0, 0, 1, 0, 0], 0);
  return { across, upright, pictures, figures };
}

function placed([a, b, c, d, e, f]: Matrix, x: number, y: number): [number, number] {
  return [a * x + c * y + e, b * x + d * y + f];
}

function product(inner: Matrix, outer: Matrix): Matrix {
  const [a, b, c, d, e, f] = inner;
  const [x, y] = [placed(outer, a, b), placed(outer, c, d)];
  return [
    x[0] - outer[4],
    x[1] - outer[5],
    y[0] - outer[4],
    y[1] - outer[5],
    ...placed(outer, e, f),
  ];
}
