/** A slide as the assistant describes it. What can be mended is mended, what cannot is dropped with a warning. */
import { errorMessage, recordOf, recordsOf, stringOf } from "../../common/loose-values.ts";
import { clamp, defined, flag } from "../../common/values.ts";
import type { Align, TextAnchor } from "../../deck/model/index.ts";

/** Positions and sizes are pixels of this canvas. */
export const PAGE_CANVAS_WIDTH = 1280;
const PAGE_CANVAS_HEIGHT = 720;
/**
 * The cap counts elements that are kept, so one that was dropped for a bad box or type does not
 * use up a place.
 */
const MAX_PAGE_ELEMENTS = 48;
const MAX_PAGE_IMAGES = 8;
const MAX_RUN_TEXT_CHARS = 4000;

/**
 * A line may come without fill or stroke, where readContent drops any other shape that has
 * neither.
 */
const lineShapes = ["line", "lineArrow"];
const PAGE_SPEC_SHAPES = (
  "rect roundRect ellipse triangle rightArrow leftArrow upArrow downArrow chevron diamond parallelogram " +
  "trapezoid hexagon pentagon pie donut star5 heart cloud line lineArrow"
).split(" ");

interface SpecRun {
  text: string;
  sizePt?: number;
  bold?: true;
  italic?: true;
  color?: string;
  font?: string;
}

export interface SpecParagraph {
  runs: SpecRun[];
  align?: Align;
  lineSpacingPct?: number;
  spaceBeforePt?: number;
  spaceAfterPt?: number;
  bullet?: true;
}

/**
 * Once readBox has cut it, x lies in 0 to 1279, y in 0 to 719, both sides are at least 1 pixel
 * long, and the box ends inside the canvas.
 */
type SpecBox = { x: number; y: number; w: number; h: number };

type SpecContent =
  | { type: "image"; url: string }
  | { type: "text"; paragraphs: SpecParagraph[]; valign?: TextAnchor }
  | {
      type: "shape";
      shape: string;
      fill?: string;
      stroke?: { color: string; widthPt: number };
      paragraphs?: SpecParagraph[];
      valign?: TextAnchor;
    };

export type SpecElement = SpecBox & SpecContent;

export interface PageSpec {
  background?: string;
  /** From back to front. */
  elements: SpecElement[];
}

type Fields = Record<string, unknown>;
/**
 * Returning undefined lets a reader write `return warn(...)`: the fault is noted and the element
 * dropped in one expression.
 */
type Warn = (warning: string) => undefined;

/** Reads the JSON object in a text; words and fences around it do not count. */
export function parsePageSpec(
  text: string,
): { ok: true; spec: PageSpec; warnings: string[] } | { ok: false; error: string } {
  // The cut runs from the first opening brace to the last closing one. A brace in the words around
  // the object is therefore taken in as well, and the parse below then ends in the "invalid JSON"
  // reply.
  const [start, end] = [text.indexOf("{"), text.lastIndexOf("}")];
  if (start < 0 || end < start) return { ok: false, error: "no JSON object found in the output" };
  let page: Fields;
  try {
    page = recordOf(JSON.parse(text.slice(start, end + 1)));
  } catch (error) {
    return { ok: false, error: `invalid JSON: ${errorMessage(error)}` };
  }
  const given = recordsOf(page.elements);
  if (given.length === 0) return { ok: false, error: `the "elements" array is missing or empty` };
  const { elements, warnings } = readElements(given);
  if (elements.length === 0)
    return { ok: false, error: `no valid elements (${warnings.join("; ")})` };
  // A background that is no hex colour is left out without a warning; the page itself still
  // counts.
  const spec = defined({ background: normalizeHexColor(page.background), elements });
  return { ok: true, spec, warnings };
}

function readElements(given: readonly Fields[]) {
  const elements: SpecElement[] = [];
  const warnings: string[] = [];
  for (const [i, fields] of given.entries()) {
    // This stands before the element is read, so with 48 kept a further one ends the loop with a
    // single warning, whatever it holds. Exactly 48 good elements give no warning.
    if (elements.length === MAX_PAGE_ELEMENTS) {
      warnings.push(`element cap ${MAX_PAGE_ELEMENTS} reached; the rest were dropped`);
      break;
    }
    // The number is the place in the given list, not in the result, so a warning still points to
    // the right element after others were dropped.
    const warn: Warn = warning => void warnings.push(`element ${i}: ${warning}`);
    const box = readBox(fields, warn);
    // Without a box the content is not read at all, so such an element brings just the warning
    // about its box.
    const content = box && readContent(fields, warn);
    if (!box || !content) continue;
    // Images are counted among the kept elements. A ninth is dropped with a warning, but the loop
    // goes on, since text and shapes after it may still fit.
    const images = elements.filter(({ type }) => type === "image").length;
    if (content.type === "image" && images === MAX_PAGE_IMAGES)
      warn(`image cap ${MAX_PAGE_IMAGES} reached, dropped`);
    else elements.push(defined({ ...box, ...content }));
  }
  return { elements, warnings };
}

/** Cut to the canvas. */
function readBox(fields: Fields, warn: Warn): SpecBox | undefined {
  // Numbers written as strings, such as "120", are accepted too.
  const [x, y, w, h] = [fields.x, fields.y, fields.w, fields.h].map(toFiniteNumber);
  if (x === undefined || y === undefined || w === undefined || h === undefined)
    return warn("missing/non-numeric x/y/w/h, dropped");
  const across = clip(x, w, PAGE_CANVAS_WIDTH);
  const down = clip(y, h, PAGE_CANVAS_HEIGHT);
  if (across && down) return { x: across.start, y: down.start, w: across.length, h: down.length };
  return warn(`outside the ${PAGE_CANVAS_WIDTH}x${PAGE_CANVAS_HEIGHT} canvas, dropped`);
}

/**
 * Keeps the part of a span that lies within 0 to side. From -50 with extent 200 it gives start 0
 * and length 150; from 1200 with extent 200 on a side of 1280 it gives length 80. A zero or
 * negative extent yields nothing.
 */
function clip(from: number, extent: number, side: number) {
  const start = clamp(from, 0, side - 1);
  const length = Math.min(extent - (start - from), side - start);
  // The length alone would not do: from 1280 on a side of 1280, start is held at 1279 and one
  // pixel would seem to remain. Hence the test of `from` as well.
  return from < side && length >= 1 ? { start, length } : undefined;
}

function readContent(fields: Fields, warn: Warn): SpecContent | undefined {
  const { type } = fields;
  if (type === "image") {
    const url = stringOf(fields.url).trim();
    return /^https?:\/\//.test(url) ? { type, url } : warn("image url must be http(s), dropped");
  }
  const paragraphs = readParagraphs(fields.paragraphs);
  // A word that is not in the list leaves the anchor unset, without a warning.
  const valign = oneOf(fields.valign, ["top", "middle", "bottom"]);
  if (type === "text")
    return paragraphs
      ? { type, paragraphs, valign }
      : warn("text element without any text, dropped");
  if (type !== "shape") return warn(`unknown type "${type}", dropped`);
  const name = typeof fields.shape === "string" ? fields.shape.trim() : "rect";
  // warn gives undefined, so an unknown name is noted and then falls through to "rect". Names must
  // match in case; a shape that is no string became "rect" above without a warning.
  const shape =
    oneOf(name, PAGE_SPEC_SHAPES) ?? warn(`unknown shape "${name}", using rect`) ?? "rect";
  const fill = normalizeHexColor(fields.fill);
  const stroke = readStroke(recordOf(fields.stroke));
  // Tested after the fallback, so an unknown name that became "rect" needs a fill or stroke as
  // well. Text does not save a shape: its paragraphs go with it.
  if (!fill && !stroke && !lineShapes.includes(shape))
    return warn("shape without fill or stroke, dropped");
  return { type, shape, fill, stroke, paragraphs, valign };
}

function readStroke(fields: Fields) {
  const color = normalizeHexColor(fields.color);
  // The colour decides whether there is a stroke. A width that is missing or no number becomes 1,
  // and any other is held between 0.25 and 24 points.
  return color ? { color, widthPt: within(fields.widthPt, 0.25, 24) ?? 1 } : undefined;
}

/** Nothing when they say nothing. */
function readParagraphs(value: unknown): SpecParagraph[] | undefined {
  // Paragraphs without text stay, with one empty run, because they make the gaps between the
  // others. The whole list is given up only when no run in it has more than white space.
  const paragraphs = recordsOf(value).map(fields => {
    const runs = recordsOf(fields.runs).map(readRun);
    // A line spacing of 0 is taken as not given, since `within` would otherwise raise it to 60.
    // Space before and after keep their 0, which is a value of its own there.
    return defined({
      runs: runs.length > 0 ? runs : [{ text: "" }],
      align: oneOf(fields.align, ["left", "center", "right", "justify"]),
      lineSpacingPct: within(toFiniteNumber(fields.lineSpacingPct) || undefined, 60, 300),
      spaceBeforePt: within(fields.spaceBeforePt, 0, 96),
      spaceAfterPt: within(fields.spaceAfterPt, 0, 96),
      bullet: flag(fields.bullet === true),
    });
  });
  return paragraphs.some(({ runs }) => runs.some(run => run.text.trim())) ? paragraphs : undefined;
}

/**
 * A size of 0 counts as not given instead of being raised to 6. Bold and italic need a real true;
 * the string "true" does not switch them on. Text beyond 4000 characters is cut without a warning.
 */
function readRun(fields: Fields): SpecRun {
  return defined({
    text: stringOf(fields.text).slice(0, MAX_RUN_TEXT_CHARS),
    sizePt: within(toFiniteNumber(fields.sizePt) || undefined, 6, 160),
    bold: flag(fields.bold === true),
    italic: flag(fields.italic === true),
    color: normalizeHexColor(fields.color),
    font: stringOf(fields.font).trim().slice(0, 80) || undefined,
  });
}

/**
 * The const type parameter keeps the words as literals, so callers get a union such as "top" |
 * "middle" | "bottom" without a cast.
 */
function oneOf<const Word extends string>(
  value: unknown,
  words: readonly Word[],
): Word | undefined {
  return words.find(word => word === value);
}

function toFiniteNumber(value: unknown): number | undefined {
  // Number turns an empty string into 0, which thus passes as a number, while "12px" becomes NaN
  // and is refused. Number.isFinite converts nothing, so null and booleans are refused too.
  const number = typeof value === "string" ? Number(value) : value;
  return Number.isFinite(number) ? (number as number) : undefined;
}

/**
 * A number out of range is moved to the nearer bound, not refused: 500 within 6 and 160 gives 160.
 */
function within(value: unknown, least: number, most: number): number | undefined {
  const number = toFiniteNumber(value);
  return number === undefined ? undefined : clamp(number, least, most);
}

/**
 * "1af" becomes "#11AAFF", as $& stands for the matched digit and is written twice. Eight digits
 * are kept whole; other lengths, and names such as "red", give undefined.
 */
function normalizeHexColor(value: unknown): string | undefined {
  const digits = stringOf(value).trim().replace(/^#/, "").toUpperCase();
  if (/^[\dA-F]{3}$/.test(digits)) return `#${digits.replace(/./g, "$&$&")}`;
  return /^[\dA-F]{6}([\dA-F]{2})?$/.test(digits) ? `#${digits}` : undefined;
}
