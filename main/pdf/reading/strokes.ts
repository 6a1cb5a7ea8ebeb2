/** The lines that are drawn on a page: the borders of its tables, and everything else. */
import type { PdfRect } from "../../../bridge/records/pdf.ts";
import { FPDF_PAGEOBJ_IMAGE, matrixOf } from "../engine/objects.ts";
import { engine, readNumbers } from "../engine/pdfium.ts";
import { after, boundsOf, type Matrix } from "../geometry.ts";
import { placeAfter } from "./characters.ts";
import { visitObjects } from "./sight.ts";

/** A straight line along one axis: `at` on the other. */
export interface Stroke {
  /**
   * The coordinate that the line keeps: y for one in `across`, x for one in `upright`. A thin box
   * counts by its middle, so one from y 100 to 102 is at 101.
   */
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

/**
 * PDFium's number for a path among the objects of a page; the next three are its kinds of path
 * segments.
 */
const pathObject = 2;
const [lineTo, bezierTo, moveTo] = [0, 1, 2];
/** Some programs draw a border as a long thin box. */
const widestBorder = 2.5;

/** What shows of it in an area of the page, as it stands once the page is turned. */
export function drawnOn(page: number, quarters: number, area: PdfRect): Drawn {
  const turn = placeAfter(quarters);
  const across: Stroke[] = [];
  const upright: Stroke[] = [];
  const pictures: PdfRect[] = [];
  const figures: PdfRect[] = [];

  // The visible part of the object being read, already turned. It is set anew for each object
  // before the helpers below run, as they all test against it.
  let seen: PdfRect | undefined;
  // A touching edge is enough, and what passes is kept in full length, not cut to the visible
  // part.
  const isInSight = ([x0, y0, x1, y1]: PdfRect) =>
    seen !== undefined && x0 <= seen[2] && x1 >= seen[0] && y0 <= seen[3] && y1 >= seen[1];
  const addFigure = (bounds: PdfRect) => {
    if (isInSight(bounds)) figures.push(bounds);
  };
  // False means only that the shape is no line: thicker than 2.5 both ways, or a dot within 2.5
  // both ways. Out of sight gives true, so that the caller looks no further.
  const addStroke = (bounds: PdfRect): boolean => {
    const [x0, y0, x1, y1] = bounds;
    if (!isInSight(bounds)) return true;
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
    // These bounds include the control points of curves, so they can be larger than the curve
    // itself.
    const bounds = boundsOf(segments.flatMap(({ point }) => point));
    if (segments.some(({ kind }) => kind === bezierTo)) {
      addFigure(bounds);
      return;
    }
    // Tried on the whole path first, whether it is filled or stroked: a filled box of 200 by 1 is
    // a border too.
    if (addStroke(bounds)) return;
    const isStroked =
      readNumbers<[number, number]>("unsigned", 2, at =>
        engine.FPDFPath_GetDrawMode(path, at(0), at(1)),
      )?.[1] === 1;
    let start = segments[0]?.point;
    for (const [index, { kind, closes, point }] of segments.entries()) {
      if (kind === moveTo) start = point;
      // A move draws nothing, so only a line segment is joined to the point before it.
      const from = kind === lineTo ? segments[index - 1]?.point : undefined;
      // Closing adds the side that has no segment of its own. After (0,0), (100,0), (100,50) and a
      // closing (0,50), it is the one from (0,50) back to (0,0).
      for (const [a, b] of [[from, point], closes ? [point, start] : []]) {
        if (!a || !b || (a[0] === b[0] && a[1] === b[1])) continue;
        const isStraight = Math.min(Math.abs(a[0] - b[0]), Math.abs(a[1] - b[1])) < 0.5;
        // Slanted sides make a figure even without a stroke. Straight ones need it, or each field
        // of colour would get borders.
        if (!isStraight) addFigure(boundsOf([...a, ...b]));
        else if (isStroked) addStroke(boundsOf([...a, ...b]));
      }
    }
  };
  visitObjects(page, area, ({ object, kind, outer, part }) => {
    if (!part || (kind !== pathObject && kind !== FPDF_PAGEOBJ_IMAGE)) return;
    const matrix = after(outer, matrixOf(object));
    const place = (x: number, y: number) => turn(...placed(matrix, x, y));
    // A quarter turn changes which corner is the lower left, so the bounds are taken again.
    seen = boundsOf([...turn(part[0], part[1]), ...turn(part[2], part[3])]);
    if (kind === pathObject) readPath(object, place);
    else {
      // A picture fills the unit square of its matrix, which may turn or slant it; hence all four
      // corners.
      const box = boundsOf([place(0, 0), place(1, 0), place(0, 1), place(1, 1)].flat());
      if (isInSight(box)) pictures.push(box);
    }
  });
  return { across, upright, pictures, figures };
}

function placed([a, b, c, d, e, f]: Matrix, x: number, y: number): [number, number] {
  return [a * x + c * y + e, b * x + d * y + f];
}
