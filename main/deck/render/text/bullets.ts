/*
 * Makes a measured run for each paragraph's number or bullet sign, leaving it at 0, 0 for a later
 * step to place. The result keeps one entry per paragraph, undefined where there is none, so
 * indexes still match the paragraphs.
 */
import { hasSigns } from "../../../common/fonts/symbol-font.ts";
import type { Paragraph } from "../../model/index.ts";
import type { FontStyle } from "../metrics.ts";
import type { LineRun } from "../scene/index.ts";
import { hasVisibleText } from "./characters.ts";
import { paragraphNumbers } from "./numbering.ts";
import { DEFAULT_TEXT_COLOR, drawnFamily, runFontStyle, type TextPass } from "./pieces.ts";
import { pictographBulletChar } from "./symbols.ts";

/** A bullet or number that is not placed yet. */
export interface Bullet {
  run: LineRun;
  style: FontStyle;
}

/** The bullet or number of each paragraph; empty ones have none. */
export function paragraphBullets(
  paragraphs: readonly Paragraph[],
  pass: TextPass,
): (Bullet | undefined)[] {
  const numbers = paragraphNumbers(paragraphs);
  return paragraphs.map((paragraph, i) => {
    const { bullet } = paragraph;
    if (!bullet || bullet.type === "none" || !hasVisibleText(paragraph)) return undefined;
    // A number goes before a bullet character; the test is against undefined, so that any text
    // counts as a number.
    if (numbers[i] !== undefined) return measuredBullet(numbers[i], paragraph, pass);
    const character = bullet.char || "•";
    const pictograph = pictographBulletChar(bullet.font, character);
    // The bullet's own font is passed on only when a pictograph was found; otherwise the family of
    // the first run is used.
    return measuredBullet(pictograph ?? character, paragraph, pass, pictograph && bullet.font);
  });
}

function measuredBullet(
  text: string,
  paragraph: Paragraph,
  pass: TextPass,
  family?: string,
): Bullet {
  const { metrics } = pass;
  const {
    bullet,
    runs: [first],
  } = paragraph;
  const base = runFontStyle(first, pass);
  // A size of 75 percent on text of 20 pixels gives 15. The width and ascent below are measured
  // with this size, not with that of the text.
  const fontSizePx = (base.fontSizePx * (bullet?.sizePct ?? 100)) / 100;
  const style = { ...base, fontSizePx, fontFamily: family ?? base.fontFamily };
  const run: LineRun = {
    text,
    x: 0,
    baselineY: 0,
    fontFamily: drawnFamily(text, style, metrics),
    fontSizePx,
    color: bullet?.color ?? first?.color ?? DEFAULT_TEXT_COLOR,
    bold: style.bold,
    italic: false,
    underline: false,
    widthPx: metrics.measure(text, style),
    ascentPx: metrics.metrics(style).ascent,
    isBullet: true,
  };
  if (bullet?.font && hasSigns(text)) run.signFont = bullet.font;
  return { run, style };
}
