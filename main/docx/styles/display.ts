/*
 * Reads a style's own formatting from its `w:rPr` and `w:pPr`, and the document defaults, into
 * plain objects. Nothing is inherited here: the result tells apart what a style leaves unsaid,
 * which is no field, and what it switches off, which is `false` or a field without a value.
 * Callers lay one such object over another by spreading, so that difference decides whether an
 * inherited value shows through. Line and paragraph spacing go through one helper for both styles
 * and defaults, while fonts are resolved against the theme first.
 */
import type { DocxDocDefaults, DocxStyleDisplay, StyleSpacing } from "../model/index.ts";
import type { DocxTheme } from "../parts/theme.ts";
import { resolveRunFonts, themeEastAsiaFontForLanguage } from "../text/fonts.ts";
import {
  readAutoSpace,
  readAutoSpacing,
  readBorders,
  readIndents,
  readShadingFill,
  readTabStops,
} from "../text/paragraph-format.ts";
import { readCaps, readRunColor, readUnderline } from "../text/run-properties.ts";
import {
  attributesOf,
  firstChild,
  isOn,
  type Maybe,
  readToggle,
  valOf,
  type XmlElement,
} from "../xml/nodes.ts";
import {
  defined,
  filled,
  flag,
  ifSet,
  integerOf,
  isFalse,
  lookup,
  oneOf,
  parseStrictInt,
  positive,
} from "../xml/values.ts";

const alignments: Readonly<Record<string, DocxStyleDisplay["align"]>> = {
  left: "left",
  start: "left",
  center: "center",
  right: "right",
  end: "right",
  justify: "justify",
  both: "justify",
  distribute: "justify",
};

/**
 * Keys are in lower case, so a language tag has to be lowered before it is looked up.
 */
const EAST_ASIAN_FONT_BY_LANG: Readonly<Record<string, string>> = {
  ko: "Malgun Gothic",
  "ko-kr": "Malgun Gothic",
  ja: "MS Mincho",
  "ja-jp": "MS Mincho",
  "zh-cn": "SimSun",
  "zh-tw": "PMingLiU",
  "zh-hk": "PMingLiU",
};

/** Whether a child is there and not "0" or "false". */
export function isSet(parent: Maybe, name: string): true | undefined {
  // An explicit "off" and a missing child both give undefined, so this suits places where there is
  // nothing inherited to override. Style formatting uses `readToggle` instead, which keeps
  // `false`.
  return flag(firstChild(parent, name) && !isFalse(valOf(parent, name)));
}

/** What a paragraph or character style says itself. */
export function readStyleDisplay(
  style: XmlElement,
  theme: DocxTheme,
): DocxStyleDisplay | undefined {
  const rPr = firstChild(style, "w:rPr");
  const pPr = firstChild(style, "w:pPr");
  const fonts = resolveRunFonts(attributesOf(rPr, "w:rFonts"), theme.fonts);
  const indents = readIndents(pPr);
  // `defined` drops fields without a value, which is why borders and sizes are spread outside it.
  // A style without `w:b` gets no `bold` and lets the base's through, while `w:b` of 0 gives
  // `bold: false` and overrides it. A character spacing of 0 counts as unsaid, and `w:specVanish`
  // keeps `vanish` from being read at all.
  const display = {
    // A frame without lines stays as fields without values: it hides the inherited one.
    ...readBorders(pPr),
    ...readSize(rPr, "w:sz", "sizeHalfPoints"),
    ...readSize(rPr, "w:szCs", "sizeCsHalfPoints"),
    ...defined<DocxStyleDisplay>({
      color: readRunColor(rPr, theme.colors),
      bold: readToggle(rPr, "w:b"),
      italic: readToggle(rPr, "w:i"),
      boldCs: readToggle(rPr, "w:bCs"),
      italicCs: readToggle(rPr, "w:iCs"),
      rtl: readToggle(rPr, "w:rtl"),
      underline: readUnderline(rPr),
      strike: readToggle(rPr, "w:strike"),
      vertAlign: oneOf(valOf(rPr, "w:vertAlign"), "superscript", "subscript"),
      fontAscii: fonts.latin,
      csFont: fonts.cs,
      font: fonts.eastAsia ?? fonts.latin,
      eaSlotEmpty: fonts.eaSlotEmpty,
      charSpacingTwips: integerOf(valOf(rPr, "w:spacing")) || undefined,
      caps: readCaps(rPr),
      vanish: isOn(rPr, "w:specVanish") ? undefined : readToggle(rPr, "w:vanish"),
      ...readSpacing(pPr),
      keepNext: isOn(pPr, "w:keepNext"),
      keepLines: isOn(pPr, "w:keepLines"),
      pageBreakBefore: readToggle(pPr, "w:pageBreakBefore"),
      suppressAutoHyphens: readToggle(pPr, "w:suppressAutoHyphens"),
      contextualSpacing: readToggle(pPr, "w:contextualSpacing"),
      autoSpace: readAutoSpace(pPr),
      align: lookup(alignments, valOf(pPr, "w:jc")),
      shadingFill: readShadingFill(pPr),
      tabStops: readTabStops(pPr),
      indentLeftTwips: indents.indentLeft,
      indentRightTwips: indents.indentRight,
      indentFirstLineTwips: indents.indentFirstLine,
    }),
  };
  // Keys are counted, not values: a style that only says size 0 has the single field
  // `sizeHalfPoints: undefined` and must survive to hide the inherited size.
  return Object.keys(display).length > 0 ? display : undefined;
}

/** A size that is written and is none stays as a field without a value: it hides the inherited one. */
function readSize(
  rPr: Maybe,
  name: string,
  field: "sizeHalfPoints" | "sizeCsHalfPoints",
): DocxStyleDisplay {
  const value = valOf(rPr, name);
  // "0" is a non-empty string, so it passes the test and becomes a field holding undefined. Over a
  // base of 32 the spread then leaves no size. A missing element gives no field, and 32 stays.
  return value ? { [field]: integerOf(value) || undefined } : {};
}

function readSpacing(pPr: Maybe): StyleSpacing {
  const spacing = attributesOf(pPr, "w:spacing");
  const line = positive(parseStrictInt(spacing["w:line"]));
  // A rule means nothing without a line value, so it is read only beside one; a line value without
  // a rule counts as "auto".
  const lineRule = ifSet(line, () => spacing["w:lineRule"] ?? "auto");
  // An attribute that is written but is no number gives 0, as `after="x"` does; one that is
  // missing gives undefined and can still be inherited.
  const space = (name: string) => ifSet(spacing[name], value => integerOf(value) ?? 0);
  // Under "auto" the line value counts in 240ths of a line, so 300 gives a `lineSpacing` of 1.25.
  // Under other rules only the raw twips are set.
  return {
    lineRawTwips: line,
    lineRule,
    lineSpacing: line && lineRule === "auto" ? line / 240 : undefined,
    spaceBeforeTwips: space("w:before"),
    spaceAfterTwips: space("w:after"),
    ...readAutoSpacing(spacing),
  };
}

/** What holds where no style says anything. */
export function readDocDefaults(defaults: Maybe, theme: DocxTheme): DocxDocDefaults | undefined {
  const rPr = firstChild(defaults, "w:rPrDefault", "w:rPr");
  const pPr = firstChild(defaults, "w:pPrDefault", "w:pPr");
  const written = attributesOf(rPr, "w:rFonts");
  const { latin, eastAsia, eaSlotEmpty } = resolveRunFonts(written, theme.fonts);
  // The tag "ko-KR" is lowered to "ko-kr" and finds "Malgun Gothic". A language outside the table
  // gives no fallback font.
  const ofLanguage = lookup(
    EAST_ASIAN_FONT_BY_LANG,
    attributesOf(rPr, "w:lang")["w:eastAsia"]?.toLowerCase(),
  );
  const ofTheme =
    theme.fonts && themeEastAsiaFontForLanguage(theme.fonts, written["w:eastAsiaTheme"]);
  // With an empty East Asian slot, a font is named only if the language is in the table, and the
  // theme's font for it goes before the table's. Otherwise the resolved font wins and the table is
  // the last resort.
  return filled<DocxDocDefaults>({
    sizeHalfPoints: integerOf(valOf(rPr, "w:sz")) || undefined,
    asciiFont: latin,
    eastAsiaFont: eaSlotEmpty ? ofLanguage && (ofTheme ?? ofLanguage) : (eastAsia ?? ofLanguage),
    eaSlotEmpty: ofLanguage ? eaSlotEmpty : undefined,
    bold: isSet(rPr, "w:b"),
    italic: isSet(rPr, "w:i"),
    color: readRunColor(rPr, theme.colors),
    lang: valOf(rPr, "w:lang"),
    ...readSpacing(pPr),
    suppressAutoHyphens: isOn(pPr, "w:suppressAutoHyphens"),
  });
}
