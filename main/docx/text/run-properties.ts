/*
 * Reads a `w:rPr` into a record of run properties and keeps the result in the context, so that
 * runs with the same properties are read once. A first reader covers what present and former
 * properties share; the present ones then gain fonts, direction, capitals, shading and the tracked
 * change, which in turn holds the former ones. Direction has to be settled first, as it decides
 * which elements give weight, slant and size.
 */
import type { RunContext } from "../context.ts";
import { textFillColor } from "../drawings/colors.ts";
import type { DocxThemeColors, FormerRunProperties, RunProperties } from "../model/index.ts";
import { resolveThemeColor } from "../parts/theme.ts";
import {
  attributesOf,
  firstChild,
  type Maybe,
  readToggle,
  serializeNode,
  valOf,
  type XmlElement,
} from "../xml/nodes.ts";
import {
  defined,
  filled,
  flag,
  ifSet,
  integerOf,
  notEmpty,
  oneOf,
  positive,
  writtenColor,
} from "../xml/values.ts";
import { resolveRunFonts } from "./fonts.ts";
import { readShadingFill } from "./paragraph-format.ts";
import { readRevisionInfo } from "./revisions.ts";

/** What a `w:rPr` says, as a record to copy from. `inRtlStyle`: the paragraph's style runs from the right. */
export function readRunProperties(
  rPr: Maybe,
  context: RunContext,
  inRtlStyle: boolean,
): Readonly<RunProperties> {
  // Without properties there is nothing to cache, but the direction of the paragraph's style still
  // marks the run as complex script.
  if (!rPr) return inRtlStyle ? { cs: true } : {};
  const rawRPr = serializeNode(rPr);
  // The same XML reads differently in a style that runs from the right, so the two cases need
  // separate keys.
  const key = inRtlStyle ? `rtl ${rawRPr}` : rawRPr;
  let properties = context.knownRunProperties.get(key);
  if (!properties) {
    properties = { rawRPr, ...readAnew(rPr, context, inRtlStyle) };
    context.knownRunProperties.set(key, properties);
  }
  // Runs with equal properties share this very object. Copy it before changing a field, as
  // `readRun` does by spreading it, or the change shows up in other runs.
  return properties;
}

function readAnew(rPr: XmlElement, context: RunContext, inRtlStyle: boolean): RunProperties {
  const { themeColors, themeFonts, styles } = context;
  // The character style's direction, even an explicit left to right, goes before that of the
  // paragraph's style. The run's own `w:rtl` goes before both.
  const rtlByStyle = styles.get(valOf(rPr, "w:rStyle") ?? "")?.display?.rtl ?? inRtlStyle;
  const rtl = readToggle(rPr, "w:rtl");
  const written = attributesOf(rPr, "w:rFonts");
  const fonts = resolveRunFonts(written, themeFonts);
  const basic = readBasicProperties(rPr, themeColors, rtlByStyle);
  const change = firstChild(rPr, "w:rPrChange");
  return defined<RunProperties>({
    ...basic,
    cs: flag(rtl ?? rtlByStyle),
    color: basic.color ?? textFillColor(rPr, themeColors),
    font: fonts.eastAsia ?? fonts.latin,
    eaSlotEmpty: fonts.eaSlotEmpty,
    fontAscii: fonts.latin,
    fontCs: notEmpty(written["w:cs"]),
    csFont: fonts.cs,
    rtl,
    caps: readCaps(rPr),
    shading: readShadingFill(rPr),
    em: unlessNone(valOf(rPr, "w:em")),
    rPrChange:
      change &&
      defined({
        ...readRevisionInfo(change),
        old: readFormer(firstChild(change, "w:rPr"), themeColors, rtlByStyle),
      }),
  });
}

function readBasicProperties(
  rPr: Maybe,
  theme: DocxThemeColors | null,
  rtlByStyle: boolean,
): FormerRunProperties {
  // Text from the right takes its weight, slant and size from the complex script elements:
  // `w:bCs`, `w:iCs` and `w:szCs` in place of `w:b`, `w:i` and `w:sz`. A run with both `w:sz` 24
  // and `w:szCs` 28 has 28 half points here if it runs from the right, else 24.
  const script = (readToggle(rPr, "w:rtl") ?? rtlByStyle) ? "Cs" : "";
  const styleId = notEmpty(valOf(rPr, "w:rStyle"));
  // A scale of 100 percent is the normal width and is left out, as is one of zero or less.
  const scale = positive(integerOf(valOf(rPr, "w:w")));
  return {
    // A link has its look by being one.
    styleId: styleId === "Hyperlink" ? undefined : styleId,
    bold: readToggle(rPr, `w:b${script}`),
    italic: readToggle(rPr, `w:i${script}`),
    underline: readUnderline(rPr),
    strike: readToggle(rPr, "w:strike"),
    color: readRunColor(rPr, theme),
    sizeHalfPoints: integerOf(valOf(rPr, `w:sz${script}`)) || undefined,
    charSpacingTwips: integerOf(valOf(rPr, "w:spacing")) || undefined,
    charScalePct: scale === 100 ? undefined : scale,
    highlight: unlessNone(valOf(rPr, "w:highlight")),
    vertAlign: oneOf(valOf(rPr, "w:vertAlign"), "superscript", "subscript"),
  };
}

function readFormer(
  rPr: Maybe,
  theme: DocxThemeColors | null,
  rtlByStyle: boolean,
): FormerRunProperties | undefined {
  if (!rPr) return undefined;
  const former = readBasicProperties(rPr, theme, rtlByStyle);
  // Former toggles go through `flag`, while the present ones keep true, false and undefined as
  // read.
  for (const toggle of ["bold", "italic", "underline", "strike"] as const)
    former[toggle] = flag(former[toggle]);
  // The theme's fonts are not passed on for former properties, though they are for the present
  // ones.
  const { latin, eastAsia } = resolveRunFonts(attributesOf(rPr, "w:rFonts"), null);
  return filled({ ...former, font: eastAsia ?? latin, fontAscii: latin });
}

const unlessNone = (value: string | undefined) => (value === "none" ? undefined : notEmpty(value));

export function readUnderline(rPr: Maybe): boolean | undefined {
  // An explicit "none" gives false, which differs from undefined, where nothing is said of a line.
  return ifSet(valOf(rPr, "w:u"), kind => kind !== "none");
}

export function readCaps(rPr: Maybe): RunProperties["caps"] {
  const all = readToggle(rPr, "w:caps");
  const small = readToggle(rPr, "w:smallCaps");
  // Full capitals win when both are on. "none" means that at least one was switched off and
  // neither is on; undefined means that both are unwritten.
  if (all || small) return all ? "all" : "small";
  return all === false || small === false ? "none" : undefined;
}

/** The colour of text: the theme's where it names one, else as written. */
export function readRunColor(rPr: Maybe, theme: DocxThemeColors | null): string | undefined {
  // The written value also steps in when there is no theme or the theme's colour cannot be
  // resolved.
  const color = attributesOf(rPr, "w:color");
  const name = color["w:themeColor"];
  return (
    (name &&
      theme &&
      resolveThemeColor(name, theme, color["w:themeTint"], color["w:themeShade"])) ||
    writtenColor(color["w:val"])
  );
}
