/** Which text a pointer means anywhere on the paper. The browser knows it only for a place in a line. */
import { childElements } from "../showing/dom.ts";

export type Point = Pick<MouseEvent, "clientX" | "clientY">;
type Box = Pick<DOMRect, "left" | "top" | "right" | "bottom">;

/** The point in a box, or at its edge, that is nearest to another. */
export const nearestIn = (
  { left, top, right, bottom }: Box,
  { clientX, clientY }: Point,
): Point => ({
  clientX: Math.min(Math.max(clientX, left), right - 1),
  clientY: Math.min(Math.max(clientY, top), bottom - 1),
});

/** The nearest point in a paragraph: on the same sheet, in the same column, then in height, and there in the nearest cell. */
export function nearestText(text: HTMLElement, point: Point): Point {
  const sheets = text.closest(".paper")?.querySelectorAll(".sheet") ?? [];
  const sheet = nearestOf(sheets, point)?.box;
  let [place, paragraph] = [point, paragraphAt(text, point)];
  for (let around: Element | undefined = text; around && !paragraph; ) {
    const part = nearestOf(partsOf(around), point, sheet, columnsOf(around));
    if (part) place = nearestIn(part.box, point);
    if (part?.element.matches(".p")) paragraph = part.element;
    around = part?.element;
  }
  // One that runs on to the next page has no text between its lines there.
  for (const gap of paragraph?.querySelectorAll(".gap") ?? []) {
    const { top, bottom } = gap.getBoundingClientRect();
    if (place.clientY >= top && place.clientY < bottom)
      return { ...place, clientY: sheet && top < sheet.top ? bottom + 1 : top - 1 };
  }
  return place;
}

function paragraphAt(text: Element, { clientX, clientY }: Point): Element | undefined {
  const paragraph = document.elementFromPoint(clientX, clientY)?.closest(".p");
  return paragraph && text.contains(paragraph) ? paragraph : undefined;
}

/** The cells of a table, or the blocks in anything else: of thousands, those that are displayed. */
const partsOf = (element: Element): readonly Element[] =>
  element instanceof HTMLTableElement
    ? [...element.rows].flatMap(row => childElements(row))
    : childElements(element).filter(block => !block.hasAttribute("data-resting"));

/** Tells the column that a box, or a place across, lies in. */
function columnsOf(element: Element): (x: number) => number {
  const count = Number((element as HTMLElement).style.columnCount) || 1;
  const { left, width } = element.getBoundingClientRect();
  return x => Math.min(Math.max(Math.floor(((x - left) / width) * count), 0), count - 1);
}

function nearestOf(
  elements: Iterable<Element>,
  point: Point,
  sheet?: Box,
  columnAt = (_: number) => 0,
): { readonly element: Element; readonly box: Box } | undefined {
  let nearest: { element: Element; box: Box; distance: readonly number[] } | undefined;
  // One that runs on in the next column has a box in each.
  for (const element of elements)
    for (const box of element.getClientRects()) {
      const { clientX, clientY } = nearestIn(box, point);
      const isElsewhere = sheet && (box.bottom <= sheet.top || box.top >= sheet.bottom);
      const distance = [
        isElsewhere ? 1 : 0,
        Math.abs(columnAt((box.left + box.right) / 2) - columnAt(point.clientX)),
        Math.round(Math.abs(clientY - point.clientY)),
        Math.abs(clientX - point.clientX),
      ];
      if (!nearest || isLess(distance, nearest.distance)) nearest = { element, box, distance };
    }
  return nearest;
}

function isLess(one: readonly number[], other: readonly number[]): boolean {
  const at = one.findIndex((value, i) => value !== other[i]);
  return at >= 0 && (one[at] ?? 0) < (other[at] ?? 0);
}
