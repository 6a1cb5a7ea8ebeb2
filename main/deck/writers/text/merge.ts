/** An edited text laid over the old one: each paragraph and run keeps all the format that the edit does not name. */
import type { Color, Paragraph, ParagraphFormatDirty, TextRun } from "../../model/index.ts";
import { copyOf, lookup } from "../../reader/values.ts";
import type { AddedParagraph } from "../animation/new-paragraphs.ts";
import { formatLinkTarget, type LinkTarget } from "../element/links.ts";
import { update } from "../element/place.ts";
import { hexColorVal } from "../paint/fill.ts";
import {
  applyFontPatch,
  applyParagraphFormat,
  type ParagraphFormatPatch,
  setParagraphLevel,
} from "./format.ts";

export interface EditRun {
  /** A line feed stands for a line break. */
  readonly text: string;
  readonly bold?: boolean;
  readonly italic?: boolean;
  readonly underline?: boolean;
  readonly strike?: boolean;
  /** Points. */
  readonly fontSize?: number;
  readonly fontFamily?: string;
  readonly color?: Color;
  /** Percent; positive raises. */
  readonly baseline?: number;
  /** Null removes it. */
  readonly highlight?: Color | null;
  /** Null removes a link. */
  readonly link?: LinkTarget | null;
  /** The old run whose format it takes; by default the one in its place, else the first. */
  readonly srcRun?: number;
}

export interface EditParagraph
  extends Pick<
    ParagraphFormatPatch,
    | "align"
    | "bullet"
    | "bulletChar"
    | "bulletHangEmu"
    | "bulletSpec"
    | "lineSpacingPct"
    | "spaceBeforePt"
    | "spaceAfterPt"
  > {
  readonly runs: readonly EditRun[];
  readonly level?: number;
  /** The old paragraph whose format it takes; by default the one in its place. */
  readonly srcPara?: number;
}

export interface MergedText {
  readonly paragraphs: Paragraph[];
  /** The paragraph properties that changed. */
  readonly flags: ParagraphFormatDirty;
  /** For each paragraph, the places of the old one and of the old runs whose format it took. */
  readonly origins: readonly { readonly paragraph: number; readonly runs: readonly number[] }[];
  /** Every paragraph and run took its format from the one in its own place. */
  readonly inPlace: boolean;
}

const CJK_FONT_ALIASES = {
  微软雅黑: "microsoft yahei",
  苹方: "pingfang sc",
  宋体: "simsun",
  黑体: "simhei",
  楷体: "kaiti",
  仿宋: "fangsong",
  等线: "dengxian",
};

const fontFamilyKey = (family = "") => lookup(CJK_FONT_ALIASES, family) ?? family.toLowerCase();

const wordsOf = ({ runs }: Paragraph) => runs.map(({ text }) => text).join("");

/**
 * Where each old paragraph stands in a merged text; those that are gone are left out. What reads the same as before has
 * stayed; only for the rest the origins tell.
 */
export function placesAfterMerge(
  old: readonly Paragraph[],
  { paragraphs, origins }: Pick<MergedText, "paragraphs" | "origins">,
): Map<number, number> {
  const [before, after] = [old.map(wordsOf), paragraphs.map(wordsOf)];
  const places = new Map<number, number>();
  const taken = new Set<number>();
  const put = (from: number, to: number) => {
    if (before[from] === undefined || places.has(from) || taken.has(to)) return;
    places.set(from, to);
    taken.add(to);
  };
  const shorter = Math.min(before.length, after.length);
  for (let i = 0; i < shorter && before[i] === after[i]; i++) put(i, i);
  for (let i = 1; i <= shorter && before.at(-i) === after.at(-i); i++)
    put(before.length - i, after.length - i);
  before.forEach((words, from) => {
    const to = after.findIndex((other, place) => other === words && !taken.has(place));
    if (to !== -1) put(from, to);
  });
  for (const [to, { paragraph }] of origins.entries()) put(paragraph, to);
  return places;
}

/** The paragraphs that got their first words by a merge, where others with words stand above them. */
export function addedByMerge(
  old: readonly Paragraph[],
  paragraphs: readonly Paragraph[],
  places: ReadonlyMap<number, number>,
): AddedParagraph[] {
  const hasWords = (paragraph: Paragraph | undefined) =>
    /\S/.test(paragraph ? wordsOf(paragraph) : "");
  const known = new Set([...places].flatMap(([from, to]) => (hasWords(old[from]) ? to : [])));
  return paragraphs.flatMap((paragraph, place) => {
    const above = paragraphs.findLastIndex((other, i) => i < place && hasWords(other));
    return hasWords(paragraph) && !known.has(place) && above !== -1 ? { place, above } : [];
  });
}

export function mergeEditParagraphs(
  sources: readonly Paragraph[],
  edits: readonly EditParagraph[],
): MergedText {
  const flags: ParagraphFormatDirty = {};
  const origins = edits.map(({ srcPara, runs }, i) => {
    const count = sources[srcPara ?? i]?.runs.length ?? 0;
    return {
      paragraph: srcPara ?? i,
      runs: runs.map(({ srcRun }, r) => srcRun ?? (r < count ? r : 0)),
    };
  });
  const paragraphs = edits.map((edit, i) => {
    const { runs: own = [], firstRun, ...format } = sources[edit.srcPara ?? i] ?? {};
    const runs = firstRun && !own.length ? [firstRun] : own;
    const paragraph: Paragraph = {
      ...copyOf(format),
      runs: edit.runs.map((run, r) => mergeRun(runs, run, r)),
      ...(firstRun && !edit.runs.length && { firstRun }),
    };
    if (edit.level !== undefined && edit.level !== (paragraph.level ?? 0)) {
      setParagraphLevel(paragraph, edit.level);
      Object.assign(flags, { level: true, indents: true });
    }
    // An editor sends the alignment it shows: one that is inherited stays so.
    const align = edit.align === paragraph.align ? undefined : edit.align;
    Object.assign(flags, applyParagraphFormat(paragraph, { ...edit, align }));
    return paragraph;
  });
  const inPlace =
    edits.length === sources.length &&
    origins.every(({ paragraph, runs }, i) => paragraph === i && runs.every((run, r) => run === r));
  return { paragraphs, flags, origins, inPlace };
}

/** An editor sends the format it shows: only what differs from the old run becomes the new run's own. */
function mergeRun(sources: readonly TextRun[], edit: EditRun, index: number): TextRun {
  const own = sources[edit.srcRun ?? index];
  const source = own ?? (edit.srcRun === undefined ? sources[0] : undefined);
  const run: TextRun = { ...copyOf(source), text: edit.text };
  // Text beside a field looks like it, but is none.
  if (!own || edit.text.includes("\n")) delete run.field;
  const { bold, italic, underline, strike, color, fontFamily, fontSize, baseline } = edit;
  if (underline !== undefined && underline !== (run.underline ?? false))
    delete run.underlineImplicit;
  applyFontPatch(run, {
    bold,
    italic,
    underline,
    strike,
    color: color && hexColorVal(color) !== hexColorVal(run.color ?? "") ? color : undefined,
    fontSizePt: fontSize === run.fontSize ? undefined : fontSize,
  });
  if (fontFamily && fontFamilyKey(fontFamily) !== fontFamilyKey(run.fontFamily))
    update(run, { fontFamily, latinFont: undefined, eaFont: undefined, fontImplicit: undefined });
  if (baseline !== undefined && Math.sign(baseline) !== Math.sign(run.baseline ?? 0))
    update(run, { baseline: baseline || undefined });
  if (edit.highlight !== undefined && (edit.highlight ?? undefined) !== run.highlight)
    update(run, { highlight: edit.highlight ?? undefined });
  if (edit.link !== undefined) setRunLink(run, edit.link ? formatLinkTarget(edit.link) : undefined);
  return run;
}

function setRunLink(run: TextRun, hyperlink: string | undefined): void {
  if (hyperlink === run.hyperlink) return;
  update(run, {
    hyperlink,
    hyperlinkRId: undefined,
    hyperlinkAction: undefined,
    hyperlinkTooltip: undefined,
  });
  if (!hyperlink && run.underlineImplicit)
    update(run, { underline: false, underlineImplicit: undefined, underlineStyle: undefined });
}
