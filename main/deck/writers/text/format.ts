/** Changes of character and paragraph format, made in the model. */
import type {
  Align,
  BulletSpec,
  Color,
  ExplicitParagraphProperties,
  Paragraph,
  ParagraphFormatDirty,
  TextRun,
} from "../../model/index.ts";
import { clamp, defined, flag } from "../../reader/values.ts";
import { update } from "../element/place.ts";
import { isExplicit } from "./text-xml.ts";

/** What is left out stays as it is. */
export interface ElementFontPatch {
  readonly fontFamily?: string;
  readonly fontSizePt?: number;
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly underline?: boolean;
  readonly strike?: boolean;
  readonly color?: Color;
}

/** What is left out stays as it is. */
export interface ParagraphFormatPatch {
  readonly align?: Align;
  readonly bullet?: BulletSpec["type"];
  readonly bulletChar?: string;
  /** The whole of a bullet that is not the usual one of its kind. */
  readonly bulletSpec?: BulletSpec;
  /** How far a bullet hangs to the left of its text. */
  readonly bulletHangEmu?: number;
  readonly bulletSizePct?: number;
  readonly bulletColor?: Color;
  readonly lineSpacingPct?: number;
  readonly spaceBeforePt?: number;
  readonly spaceAfterPt?: number;
  /** By how many levels to move the paragraph. */
  readonly indentDelta?: number;
}

const DEFAULT_BULLET_HANG_EMU = 228_600;
const deepestLevel = 8;
const widestMargin = 51_206_400;

/** Makes what a patch names the run's own, whatever it was before. */
export function applyFontPatch(run: TextRun, patch: ElementFontPatch): void {
  const { fontFamily, fontSizePt, bold, italic, underline, strike, color } = patch;
  update(run, defined({ bold, italic, underline }));
  if (fontFamily)
    update(run, {
      fontFamily,
      latinFont: undefined,
      eaFont: undefined,
      csFont: undefined,
      fontImplicit: undefined,
    });
  if (fontSizePt) update(run, { fontSize: fontSizePt, fontSizeImplicit: undefined });
  if (color)
    update(run, {
      color,
      colorFollowsTheme: undefined,
      colorInherited: undefined,
      gradient: undefined,
    });
  if (strike !== undefined) update(run, { strike: flag(strike) });
  if (strike === false) delete run.strikeStyle;
  if (underline === false) delete run.underlineStyle;
}

/** Formats every run; an empty paragraph gets one, in which typing goes on. */
export function applyFontPatchToParagraphs(
  paragraphs: readonly Paragraph[],
  patch: ElementFontPatch,
): void {
  for (const paragraph of paragraphs) {
    const { runs, firstRun } = paragraph;
    if (runs.length === 0) runs.push({ ...firstRun, text: "" });
    delete paragraph.firstRun;
    for (const run of runs) applyFontPatch(run, patch);
  }
}

/** Moves a paragraph to a level. A margin of its own that a bullet hangs in moves along. */
export function setParagraphLevel(paragraph: Paragraph, level: number): void {
  update(paragraph, { level: level || undefined });
  const { indent = 0 } = paragraph;
  if (isExplicit(paragraph, "marL") && indent < 0) paragraph.marL = marginAt(level, -indent);
}

function marginAt(level: number, hang: number): number {
  return Math.min(hang * (level + 1), widestMargin);
}

/** The bullet that a patch makes of a paragraph's; nothing when it leaves it alone. */
function patchedBullet(
  old: BulletSpec | undefined,
  patch: ParagraphFormatPatch,
): BulletSpec | undefined {
  const { bullet: type, bulletChar: char = "•", bulletSpec } = patch;
  if (type === "none") return { type };
  if (type && bulletSpec?.type === type) return bulletSpec;
  const shown = old?.type === "none" ? undefined : old;
  const look = defined({ sizePct: patch.bulletSizePct, color: patch.bulletColor });
  if (!type) return shown && Object.keys(look).length > 0 ? { ...shown, ...look } : undefined;
  const kept = defined({ color: shown?.color, sizePct: shown?.sizePct, font: shown?.font });
  return {
    type,
    ...(type === "number" ? { numType: "arabicPeriod" } : { char }),
    ...kept,
    ...look,
  };
}

/** How far a patch makes a paragraph's first line hang; nothing when it leaves the indents alone. */
function patchedHang(
  { bullet, indent = 0 }: Paragraph,
  patch: ParagraphFormatPatch,
): number | undefined {
  if (patch.bullet === "none") return 0;
  if (patch.bullet)
    return patch.bulletHangEmu ?? (indent < 0 ? undefined : DEFAULT_BULLET_HANG_EMU);
  return indent < 0 || (bullet && bullet.type !== "none") ? patch.bulletHangEmu : undefined;
}

/** Formats a paragraph, and says which of its properties must be written. */
export function applyParagraphFormat(
  paragraph: Paragraph,
  patch: ParagraphFormatPatch,
): ParagraphFormatDirty {
  const flags: ParagraphFormatDirty = {};
  const set = (name: keyof ExplicitParagraphProperties, fields: Partial<Paragraph>) => {
    update(paragraph, fields);
    if (paragraph.pPrExplicit) paragraph.pPrExplicit[name] = true;
    flags[name === "marL" || name === "indent" ? "indents" : name] = true;
  };
  const { align, lineSpacingPct: lineHeight, spaceBeforePt, spaceAfterPt, indentDelta = 0 } = patch;
  const { level = 0 } = paragraph;
  const hang = patchedHang(paragraph, patch);
  const bullet = patchedBullet(paragraph.bullet, patch);
  if (hang !== undefined) {
    set("marL", { marL: marginAt(level, hang) });
    set("indent", { indent: 0 - hang });
  }
  if (bullet) set("bullet", { bullet });
  if (lineHeight !== undefined) set("lnSpc", { lineHeight, lineExact: undefined });
  if (spaceBeforePt !== undefined)
    set("spcBef", { spaceBefore: spaceBeforePt, spaceBeforePct: undefined });
  if (spaceAfterPt !== undefined)
    set("spcAft", { spaceAfter: spaceAfterPt, spaceAfterPct: undefined });
  if (align) set("align", { align });
  const newLevel = clamp(level + indentDelta, 0, deepestLevel);
  if (indentDelta === 0 || newLevel === level) return flags;
  setParagraphLevel(paragraph, newLevel);
  return { ...flags, level: true, indents: true };
}
