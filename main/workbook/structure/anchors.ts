/*
 * Moves drawing objects with their cells by rewriting the row or column numbers in their anchors;
 * the other axis is untouched. On a swap the whole object moves by one distance, while on other
 * shifts each corner moves for itself, so an object can grow or shrink.
 */
import { lastIndex } from "../references/reference.ts";
import { type AxisShift, shiftIndex, shiftSpan } from "../references/shift.ts";
import { anchorPattern } from "../visuals/anchors.ts";

const markerPattern = /<((?:\w+:)?(?:from|to))>.*?<\/\1>/gs;
const numberIn = (name: string) => new RegExp(`(?<=<(?:\\w+:)?${name}>)[^<]+`);
const indexPatterns = { row: numberIn("row"), column: numberIn("col") };
const offsetPatterns = { row: numberIn("rowOff"), column: numberIn("colOff") };

/** A drawing whose objects follow their cells. */
export function shiftDrawingAnchors(xml: string, shift: AxisShift): string {
  return xml.replace(anchorPattern, anchor => shiftAnchor(anchor, shift));
}

/** The anchor of an object after a shift. One whose cells are removed stays, flat, at the cut. */
export function shiftAnchor(anchor: string, shift: AxisShift): string {
  const index = indexPatterns[shift.axis];
  const indexOf = (marker: string) => Number(index.exec(marker)?.[0]);
  const [from, to] = anchor.match(markerPattern)?.map(indexOf) ?? [];
  // With from 2 and to 4, a span start that moves to 5 gives a distance of 3, and the markers
  // become 5 and 7.
  if (shift.swap && from !== undefined) {
    const distance = (shiftSpan(from, to ?? from, shift)?.start ?? from) - from;
    return anchor.replace(markerPattern, marker =>
      marker.replace(index, String(indexOf(marker) + distance)),
    );
  }
  return anchor.replace(markerPattern, marker => {
    const moved = shiftIndex(indexOf(marker), shift);
    if (moved !== null) return marker.replace(index, String(moved));
    // A marker at 3 inside a deletion that starts at 2 goes to 2 with offset 0; without a
    // deletion, the last index is used.
    const edge = shift.deleted?.start ?? lastIndex[shift.axis];
    return marker.replace(index, String(edge)).replace(offsetPatterns[shift.axis], "0");
  });
}
