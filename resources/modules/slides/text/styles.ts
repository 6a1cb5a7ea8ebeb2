/** The model's formats as styles, so that text stays where it stood when typing begins. `--pt` is a point. */

import { EMU_PER_POINT } from "../../../../main/common/units.ts";
import {
  MARGIN_PER_LEVEL,
  RAISED_SIZE,
  type TextLayout,
} from "../../../../main/deck/render/scene/index.ts";
import { fontStack } from "../../../../main/deck/svg/index.ts";
import type { Format, Look } from "./schema.ts";

/**
 * Both the line height and the percentage spacing multiply this: a lineHeight of 90 gives 1.08, a
 * space of 50 percent gives 0.6em.
 */
const LINE_HEIGHT = 1.2;

/** The property that names the font which stands in for one of the deck. The first letter typed may reveal it. */
const standInFor = (family: string) =>
  `--font-${family.replace(/\W/g, sign => `_${sign.charCodeAt(0)}`)}`;

/**
 * Sets the variables on the body, where the font-family of any run or paragraph style finds them.
 * Until then the fallback inside var() holds. Bullets and empty runs are passed over, and of two
 * runs with the same source font the later one wins.
 */
export function learnFonts(layout: TextLayout | undefined): void {
  for (const run of layout?.lines.flatMap(({ runs }) => runs) ?? []) {
    if (run.srcFontFamily && run.text && !run.isBullet) {
      document.body.style.setProperty(standInFor(run.srcFontFamily), fontStack(run.fontFamily));
    }
  }
}

const points = (count: number) => `calc(${count} * var(--pt))`;

/**
 * Leaves out undefined and false but keeps 0, so a caller can switch a rule off by its value.
 */
function styleOf(rules: Record<string, string | number | false | undefined>): string {
  return Object.entries(rules)
    .flatMap(([name, value]) => (value === undefined || value === false ? [] : `${name}:${value}`))
    .join(";");
}

/**
 * The share multiplies after the rounding: with a shrink of 0.9 and a step of one point, 18
 * becomes 16.2, then 16, and raised letters take their share of 16.
 */
const sizeOf = (fontSize = 18, share = 1) =>
  `calc(${share} * round(${fontSize} * var(--shrink) * var(--pt), var(--size-step)))`;

function fontOf({
  fontFamily = "Arial",
  fontSize = 18,
  bold,
  italic,
  color = "#000000",
  cap,
}: Look) {
  return {
    "font-family": `var(${standInFor(fontFamily)}, ${fontStack(fontFamily, "Arial")})`,
    "font-size": sizeOf(fontSize),
    "font-weight": bold ? "bold" : "normal",
    "font-style": italic ? "italic" : "normal",
    "text-transform": cap === "all" || cap === "small" ? "uppercase" : "none",
    color,
  };
}

export function runStyle(look: Look): string {
  const { underline, strike, highlight, baseline, letterSpacing } = look;
  // A baseline other than 0 replaces the font-size from fontOf, so its spread must come later. As
  // em is then the smaller size, dividing by RAISED_SIZE makes a baseline of 30 lift by 0.3 of the
  // full size; a negative one lowers.
  return styleOf({
    ...fontOf(look),
    "text-decoration":
      `${underline ? "underline" : ""} ${strike ? "line-through" : ""}`.trim() || undefined,
    "letter-spacing": letterSpacing ? points(letterSpacing) : undefined,
    background: highlight,
    // Both count in the size that the letters would have.
    ...(baseline && {
      "font-size": sizeOf(look.fontSize, RAISED_SIZE),
      top: `${-baseline / 100 / RAISED_SIZE}em`,
    }),
  });
}

export function paragraphStyle(format: Format, look: Look): string {
  // The level sets the margin only where the format has none; a marL of 0 stays 0.
  const { align, level = 0, marL = level * MARGIN_PER_LEVEL, indent = 0, bullet } = format;
  const { lineExact, lineHeight = 100 } = format;
  const space = (exact = 0, percent = 0) =>
    `calc(${points(exact)} + ${(LINE_HEIGHT * percent) / 100}em)`;
  // A first line may hang no further left than its margin reaches: marL 100 with indent -300 gives
  // -100. Only a negative result makes `--hang` more than 0.
  const hang = Math.max(indent, -marL) / EMU_PER_POINT;
  // Symbol fonts keep their marks at the places of letters.
  const mark = /^[^\w§-ÿ\p{Co}"\\\p{Cc}]$/u.test(bullet?.char ?? "") ? bullet?.char : "•";
  // An exact line height is not tightened, unlike one in percent. The mark can stand between
  // quotes because the pattern refuses quotes, backslashes and control characters.
  return styleOf({
    ...fontOf(look),
    "text-align": align,
    "padding-left": points(marL / EMU_PER_POINT),
    "text-indent": points(hang),
    "line-height": lineExact
      ? points(lineExact)
      : `calc(${(LINE_HEIGHT * lineHeight) / 100} * var(--tighten))`,
    "--before": space(format.spaceBefore, format.spaceBeforePct),
    "--after": space(format.spaceAfter, format.spaceAfterPct),
    "--hang": points(Math.max(-hang, 0)),
    "--bullet": `"${mark}"`,
    "--bullet-colour": bullet?.color,
  });
}
