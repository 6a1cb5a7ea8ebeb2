/*
 * Checks whole paragraphs and bullets that ops bring, built from the single-value checkers in
 * `values`. Runs, bullets and paragraphs are each checked as an object and then passed through
 * `defined`, from the inside out. The two paragraph checkers share everything but the link fields
 * of a run. Keys that a schema does not list are dropped without a failure, so a link given to the
 * checker without links is lost silently.
 */
import { z } from "zod";
import type { Paragraph, TextRun } from "../../model/index.ts";
import { defined } from "../../reader/values.ts";
import * as values from "./values.ts";

const { optional, color, tokenOf } = values;
/**
 * Null counts as left out, but an empty text is kept as it is.
 */
const text = optional(z.string());
const yesOrNo = optional(z.boolean());
/**
 * False becomes undefined, so it means the same as leaving the field out; `yesOrNo` keeps false as
 * a value of its own.
 */
const flag = optional(z.boolean().transform(value => value || undefined));

/**
 * Only `text` must be there. A number out of bounds fails the whole value; it is not brought
 * within them.
 */
const run = z.object({
  text: values.typedText,
  field: text,
  bold: yesOrNo,
  italic: yesOrNo,
  underline: yesOrNo,
  underlineStyle: optional(
    tokenOf(
      "words sng dbl heavy dotted dottedHeavy dash dashHeavy dashLong dashLongHeavy dotDash dotDashHeavy dotDotDash " +
        "dotDotDashHeavy wavy wavyHeavy wavyDbl",
    ),
  ),
  underlineImplicit: flag,
  strike: flag,
  strikeStyle: optional(tokenOf("sngStrike dblStrike")),
  latinFont: text,
  eaFont: text,
  csFont: text,
  fontImplicit: flag,
  fontFamily: text,
  fontSize: optional(values.fontSize),
  fontSizeImplicit: flag,
  letterSpacing: optional(z.number().min(-4000).max(4000)),
  baseline: optional(values.baseline),
  color: optional(color),
  colorFollowsTheme: flag,
  colorInherited: flag,
  highlight: optional(color),
  outline: optional(z.object({ color, widthEmu: values.lineWidth })),
});

/**
 * `type` is not tied to the other fields: "number" passes without `numType`. Bounds hold before
 * rounding, so a `startAt` of 1.4 becomes 1 but 0.6 fails.
 */
const bulletFields = z.object({
  type: z.enum(["none", "char", "number"]),
  char: text,
  numType: optional(
    tokenOf(
      "alphaLcParenBoth alphaUcParenBoth alphaLcParenR alphaUcParenR alphaLcPeriod alphaUcPeriod arabicParenBoth " +
        "arabicParenR arabicPeriod arabicPlain romanLcParenBoth romanUcParenBoth romanLcParenR romanUcParenR " +
        "romanLcPeriod romanUcPeriod circleNumDbPlain circleNumWdBlackPlain circleNumWdWhitePlain arabicDbPeriod " +
        "arabicDbPlain ea1ChsPeriod ea1ChsPlain ea1ChtPeriod ea1ChtPlain ea1JpnChsDbPeriod ea1JpnKorPlain " +
        "ea1JpnKorPeriod arabic1Minus arabic2Minus hebrew2Minus thaiAlphaPeriod thaiAlphaParenR thaiAlphaParenBoth " +
        "thaiNumPeriod thaiNumParenR thaiNumParenBoth hindiAlphaPeriod hindiNumPeriod hindiNumParenR hindiAlpha1Period",
    ),
  ),
  startAt: optional(values.whole(1, 32_767)),
  font: text,
  color: optional(color),
  sizePct: optional(values.bulletSize),
});
export const bullet = bulletFields.transform(defined);

/**
 * Left without `runs` and without a transform, because `paragraphsWith` still has to extend it.
 * `level` must be whole, so 1.5 fails, while a `marL` of 1.5 is rounded to 2.
 */
const paragraph = z.object({
  align: optional(values.align),
  level: optional(values.level),
  marL: optional(values.whole(0, 51_206_400)),
  indent: optional(values.paragraphIndent),
  bullet: optional(bullet),
  lineHeight: optional(values.spacingPercent),
  lineExact: optional(values.spacingPoints),
  spaceBefore: optional(values.spacingPoints),
  spaceBeforePct: optional(values.spacingPercent),
  spaceAfter: optional(values.spacingPoints),
  spaceAfterPct: optional(values.spacingPercent),
  pPrExplicit: optional(
    z.object({
      align: flag,
      lnSpc: flag,
      spcBef: flag,
      spcAft: flag,
      bullet: flag,
      marL: flag,
      indent: flag,
    }),
  ),
});

/**
 * Extends first and transforms last, as a transformed schema can no longer be extended. Empty
 * lists of paragraphs or runs pass.
 */
function paragraphsWith(runs: z.ZodType<TextRun>): z.ZodType<Paragraph[]> {
  return z.array(paragraph.extend({ runs: z.array(runs.transform(defined)) }).transform(defined));
}

/** Paragraphs in the form of the model, without links. */
export const modelParagraphs = paragraphsWith(run);

/** The same with the targets of their links, which `allocateRunLinks` must see before they are written. */
export const linkedParagraphs = paragraphsWith(
  run.extend({ hyperlink: text, hyperlinkTooltip: text }),
);
