/** Colours, lines and words as shapes and charts have them alike. */

import { EMU_PER_POINT } from "../../../main/common/units.ts";
import { childrenNamed, firstChild, textContent } from "../../../main/common/xml/tree.ts";
import { resolveColor } from "../../../main/deck/reader/theme/color.ts";
import type { Theme } from "../../../main/deck/reader/theme/theme.ts";
import { descendants, type Found, numberIn } from "../package/xml.ts";

/** The one colour of a fill: "none" where it is switched off, nothing where the element does not say. */
export function paintOf(properties: Found, theme: Theme, placeholder?: string): string | undefined {
  if (firstChild(properties, "a:noFill")) return "none";
  const stops = descendants(firstChild(properties, "a:gradFill"), "a:gs");
  const holder =
    firstChild(properties, "a:solidFill") ??
    stops[stops.length >> 1] ??
    firstChild(properties, "a:pattFill", "a:fgClr");
  return resolveColor(holder, theme, placeholder);
}

/** In points. */
export function lineWidthOf(line: Found): number | undefined {
  const width = numberIn(line?.attributes.w, 0);
  return width && width / EMU_PER_POINT;
}

/** The size of the font that the properties of a run name, in points. */
export function fontSizeOf(properties: Found): number | undefined {
  const size = numberIn(properties?.attributes.sz, 1);
  return size && size / 100;
}

export const runsIn = (paragraph: Found) => childrenNamed(paragraph, "a:r", "a:fld", "a:br");

export const wordsOfRun = (run: Found) =>
  run?.name === "a:br" ? "\n" : textContent(firstChild(run, "a:t"));

/** The paragraphs of a body of text, a line each. */
export const wordsOf = (body: Found) =>
  childrenNamed(body, "a:p")
    .map(paragraph => runsIn(paragraph).map(wordsOfRun).join(""))
    .join("\n");
