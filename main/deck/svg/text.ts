/** Laid-out text as real text: each word at its place, in reading order. */
import { fontForWords } from "../../common/fonts/vietnamese-fonts.ts";
import { escapeXmlText } from "../../common/xml/tags.ts";
import {
  type LineRun,
  RAISED_SIZE,
  type Rect,
  type TextLayout,
  type TextLine,
  TURNED_ASCENT,
} from "../render/scene/index.ts";
import { DECORATIVE, defineFilter, drawReflection, glowSteps, shadowSteps } from "./effects.ts";
import { linearPaint } from "./fill.ts";
import {
  type Attributes,
  grouped,
  rectAttributes,
  rotate,
  tag,
  transforms,
  translate,
} from "./markup.ts";
import { widened } from "./outline.ts";
import type { Pen } from "./pen.ts";
import { showable } from "./pictographs.ts";

const FALLBACK_FAMILIES = "'PingFang SC', 'Microsoft YaHei', sans-serif";
/** The copies that give letters depth lie a pixel apart, or further when they would be more. */
const MOST_DEPTH_COPIES = 24;

/** The CSS list of families in which text is drawn; whoever measures for a scene in a page uses it too. */
export function fontStack(...families: string[]): string {
  // One from before Unicode has no letters of today.
  const all = families.flatMap(family => [family, fontForWords(family)?.font ?? []].flat());
  // Quotes, backslashes and control characters become spaces, since any of them could end or break
  // the quoted name: `A'B` is written as 'A B'.
  return [
    ...all.map(family => `'${family.replace(/['\\\p{Cc}]/gu, " ")}'`),
    FALLBACK_FAMILIES,
  ].join(", ");
}

/**
 * Takes raw text and escapes it, unlike `tag`, which expects markup as its content.
 */
export const plainText = (text: string, attributes: Attributes): string =>
  tag("text", attributes, escapeXmlText(text));

/** The text of a box at the origin. */
export function drawText({ lines, insets, extrusion }: TextLayout, pen: Pen): string {
  // Drawn first because depth is made only where a line gave something to show, yet it is written
  // before the lines and so lies beneath them.
  const drawn = lines.map(line => drawTextLine(line, pen)).join("");
  const depth = extrusion && drawn ? drawDepth(lines, extrusion, pen) : "";
  return grouped({ transform: transforms(translate(insets.l, insets.t)) }, depth + drawn);
}

function drawDepth(
  lines: readonly TextLine[],
  { color, dx, dy }: NonNullable<TextLayout["extrusion"]>,
  pen: Pen,
): string {
  // A fresh id instead of `define`, because `use` needs a plain `#id` and not a `url(…)` value.
  const id = pen.newId();
  // The letters are written once, in one colour and without outline or effects; the copies only
  // refer to them.
  const plain = lines
    .flatMap(({ runs }) => stretchesOf(runs))
    .map(runs => drawStretch(runs, () => ({ fill: color })));
  // An offset of (3, 4) is 5 long and gives 5 copies, from (0.6, 0.8) to (3, 4). One of (30, 40)
  // would need 50 and gets 24, about 2 pixels apart. No offset gives no copies, so the division by
  // `count` is never reached.
  const count = Math.min(Math.ceil(Math.hypot(dx, dy)), MOST_DEPTH_COPIES);
  const copies = Array.from({ length: count }, (_, i) =>
    tag("use", { href: `#${id}`, x: (dx * (i + 1)) / count, y: (dy * (i + 1)) / count }),
  );
  return tag("g", DECORATIVE, tag("defs", {}, tag("g", { id }, plain.join(""))) + copies.join(""));
}

function drawTextLine({ runs }: TextLine, pen: Pen): string {
  // All highlights of the line come before its text, so none covers letters of a neighbouring run.
  // The box is measured before any turn and therefore takes the run's own turn.
  const highlights = runs.map(run =>
    run.highlight
      ? tag("rect", {
          ...rectAttributes(boxOf([run])),
          fill: run.highlight,
          transform: turnOf(run),
        })
      : "",
  );
  return (
    highlights.join("") +
    stretchesOf(runs)
      .map(stretch => drawWithEffects(stretch, pen))
      .join("")
  );
}

/** Runs that one text element can hold; never empty. */
type Stretch = [LineRun, ...LineRun[]];

/**
 * Direction and turn are set once on the text element, from its first run, so runs like these
 * cannot share one.
 */
const standsAlone = (run: LineRun) => run.rtl || run.rotate90 || run.rotate270 || run.isBullet;
/**
 * Compared as text, because equal effects may be separate objects. A run without effects gives a
 * falsy value.
 */
const effectsOf = ({ shadow, glow, reflection }: LineRun) =>
  (shadow || glow || reflection) && JSON.stringify([shadow, glow, reflection]);

/** Cuts a list wherever two neighbours do not belong together. */
function cutWhere(runs: readonly LineRun[], apart: (a: LineRun, b: LineRun) => unknown): Stretch[] {
  // A run is compared only with the one right before it. The first always opens a stretch, so no
  // stretch is empty and an empty list gives none.
  const stretches: Stretch[] = [];
  for (const [i, run] of runs.entries()) {
    const before = runs[i - 1];
    if (!before || apart(before, run)) stretches.push([run]);
    else stretches.at(-1)?.push(run);
  }
  return stretches;
}

function stretchesOf(runs: readonly LineRun[]): Stretch[] {
  // `filter` makes a new array, so sorting leaves the layout's own runs untouched. Runs without a
  // logical order count as -1 and come first, keeping their order among themselves.
  const read = runs
    .filter(({ text }) => text)
    .sort((a, b) => (a.logicalOrder ?? -1) - (b.logicalOrder ?? -1));
  return cutWhere(
    read,
    (a, b) => standsAlone(a) || standsAlone(b) || effectsOf(a) !== effectsOf(b),
  );
}

/** Before any turn. */
function boxOf(runs: Stretch): Rect {
  // Reading order need not run from left to right, so both ends are searched for.
  const x = runs.reduce((least, run) => Math.min(least, run.x), runs[0].x);
  const end = runs.reduce((most, run) => Math.max(most, run.x + run.widthPx), x);
  // The run with the largest font sets the height. With a baseline at 30, an ascent of 16 and a
  // font size of 20, the box starts at y = 14 and is 16 + 5 = 21 high.
  const { baselineY, ascentPx, fontSizePx } = runs.reduce((a, b) =>
    b.fontSizePx > a.fontSizePx ? b : a,
  );
  return { x, y: baselineY - ascentPx, w: end - x, h: ascentPx + 0.25 * fontSizePx };
}

function turnOf({ rotate90, rotate270, x, baselineY, fontSizePx }: LineRun): string | undefined {
  if (!rotate90 && !rotate270) return undefined;
  // The pivot lies at the run's left end, above the baseline by a share of the font size.
  return rotate(rotate90 ? 90 : -90, x, baselineY - TURNED_ASCENT * fontSizePx);
}

function drawWithEffects(runs: Stretch, pen: Pen): string {
  // The first run speaks for all, since `stretchesOf` cuts wherever effects differ.
  const [{ shadow, glow, reflection, baselineY, fontSizePx }] = runs;
  const box = boxOf(runs);
  // A gradient spans the box of the whole stretch, so it runs on across words instead of starting
  // anew in each.
  const paint = ({ color, gradient, outline }: LineRun): Attributes => ({
    fill: gradient ? linearPaint(gradient, box, pen) : color,
    stroke: outline?.color,
    "stroke-width": outline?.widthPx,
    "stroke-linejoin": outline && "round",
  });
  const behind = [shadow && shadowSteps(shadow), glow && glowSteps(glow)].filter(steps => !!steps);
  // With a font size of 20, a shadow blurred by 4 and offset by (3, 4), and no glow, the reach is
  // 20 + 8 + 5 = 33. Too small a value would cut off the effect at the filter's edge.
  const reach =
    fontSizePx +
    2 * ((shadow?.blurPx ?? 0) + (glow?.blurPx ?? 0)) +
    Math.hypot(shadow?.offsetX ?? 0, shadow?.offsetY ?? 0);
  // With both effects, the shadow becomes `behind0`, and the glow is laid over it as `behind1`.
  // The feOffset moves nothing; it only gives the result its name.
  const layers = behind.map((steps, i) => {
    const over = i ? tag("feComposite", { in2: "behind0" }) : "";
    return steps + over + tag("feOffset", { result: `behind${i}` });
  });
  // Puts the letters over the last layer. Without any layer the steps are meaningless, and no
  // filter is defined from them.
  const steps =
    layers.join("") +
    tag("feComposite", { in: "SourceGraphic", in2: `behind${layers.length - 1}` });
  const text = drawStretch(
    runs,
    paint,
    layers.length ? defineFilter(widened(box, reach), steps, pen) : undefined,
  );
  if (!reflection) return text;
  // `endPos` is a share of the height handed on below, here the baseline: a font size of 20 with a
  // baseline at 100 gives 12 / 100 = 0.12.
  const fading = {
    startAlpha: 0.45,
    endPos: (0.6 * fontSizePx) / baselineY,
    distPx: 0.05 * fontSizePx,
  };
  return (
    tag("g", DECORATIVE, drawReflection(text, fading, { h: baselineY }, widened(box, reach), pen)) +
    text
  );
}

function drawStretch(runs: Stretch, paint: (run: LineRun) => Attributes, filter?: string): string {
  // Two levels of tspan: the outer one carries font and paint for neighbours from the same source
  // run and family, the inner ones place the words.
  const [first] = runs;
  const spans = cutWhere(
    runs,
    (a, b) => a.srcRunIdx !== b.srcRunIdx || a.fontFamily !== b.fontFamily,
  ).map(words => {
    // Text that runs from right to left starts at its right edge: x = 10 and a width of 30 give
    // 40.
    const placed = withTheirSpaces(words).map(run =>
      tag(
        "tspan",
        { x: run.rtl ? run.x + run.widthPx : run.x, y: run.baselineY },
        escapeXmlText(showable(run)),
      ),
    );
    return tag("tspan", { ...fontOf(words[0]), ...paint(words[0]) }, placed.join(""));
  });
  // Without `preserve`, the spaces joined to the words could be collapsed.
  const attributes = {
    "xml:space": "preserve",
    direction: first.rtl ? "rtl" : "ltr",
    transform: turnOf(first),
    filter,
  };
  return tag("text", attributes, spans.join(""));
}

/** A space that shows nothing needs no place of its own: a page then has half the pieces to lay out and paint. */
function withTheirSpaces(words: Stretch): LineRun[] {
  // An underlined or struck space does show something, so it keeps its own place.
  const isPlainSpace = ({ text, underline, strike }: LineRun) =>
    text === " " && !underline && !strike;
  // "a", " ", " ", "b" become "a" with two spaces, then "b". The joined piece keeps the position
  // and width of its first run.
  return cutWhere(words, (_, next) => !isPlainSpace(next)).map(runs => ({
    ...runs[0],
    text: runs.map(({ text }) => text).join(""),
  }));
}

function fontOf(run: LineRun): Attributes {
  const lines = [run.underline && "underline", run.strike && "line-through"]
    .filter(Boolean)
    .join(" ");
  // Raised and lowered text shrink alike, as any `baselinePct` other than 0 counts. Letter spacing
  // and the share from justifying are added up, and a sum of 0 leaves the attribute out.
  return {
    "font-family": fontStack(run.fontFamily),
    "font-size": run.fontSizePx * (run.baselinePct ? RAISED_SIZE : 1),
    "font-weight": run.bold ? "bold" : "normal",
    "font-style": run.italic ? "italic" : undefined,
    "text-decoration": lines || undefined,
    "letter-spacing": (run.letterSpacingPx ?? 0) + (run.justifyExtraPx ?? 0) || undefined,
    // Widths were measured letter by letter.
    style: `font-variant-ligatures:no-common-ligatures${run.kerningOff ? ";font-kerning:none" : ""}`,
    "data-link": run.link,
  };
}
