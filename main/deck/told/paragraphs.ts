import { isDeepStrictEqual } from "node:util";
import { isSymbolFont } from "../../common/fonts/symbol-font.ts";
import { toldPieces } from "../../common/told/pieces.ts";
import { readableSigns } from "../../common/told/symbols.ts";
import type { Paragraph, TextRun } from "../model/index.ts";
import { hasVisibleText } from "../render/text/characters.ts";
import { paragraphNumbers } from "../render/text/numbering.ts";
import { bulletOf } from "./bullet.ts";

/** Stands for a line break inside a paragraph, as the ops that write text take it. */
export const SOFT_BREAK = "\v";

export interface ToldParagraph {
  /** Its number or bullet with the blank behind it; empty when the page shows none. */
  readonly label: string;
  readonly stretches: readonly ToldStretch[];
}

/** Neighbouring runs that read as one, named by their places in the paragraph. A field stands alone. */
export interface ToldStretch {
  readonly told: string;
  readonly runs: readonly number[];
}

/** Paragraphs as they read on the page, with the numbers that their list gives them. */
export function toldParagraphs(paragraphs: readonly Paragraph[]): ToldParagraph[] {
  const numbers = paragraphNumbers(paragraphs);
  return paragraphs.map((paragraph, i) => {
    const label = hasVisibleText(paragraph) && (numbers[i] ?? bulletOf(paragraph));
    const indent = "  ".repeat(paragraph.level ?? 0);
    return { label: label ? `${indent}${label} ` : "", stretches: stretchesOf(paragraph.runs) };
  });
}

/** What a paragraph says, without its label. */
export const wordsOf = ({ stretches }: ToldParagraph): string =>
  stretches.map(({ told }) => told).join("");

/** A line for each paragraph. */
export function toldText(paragraphs: readonly Paragraph[] = []): string {
  return toldParagraphs(paragraphs)
    .map(paragraph => paragraph.label + wordsOf(paragraph))
    .join("\n");
}

/** Whether any letter can stand in a run as it is. */
export function isPlain(run: TextRun): boolean {
  const { height, struck, field } = lookOf(run);
  return !height && !struck && !field && !isSymbolFont(run.fontFamily) && /\S/.test(run.text);
}

function stretchesOf(runs: readonly TextRun[]): ToldStretch[] {
  const stretches: { look: ReturnType<typeof lookOf>; text: string; runs: number[] }[] = [];
  for (const [i, run] of runs.entries()) {
    const look = lookOf(run);
    const text = readableSigns(run.text, run.fontFamily, run.signFont).replaceAll("\n", SOFT_BREAK);
    const last = stretches.at(-1);
    if (last && !look.field && isDeepStrictEqual(last.look, look)) {
      last.text += text;
      last.runs.push(i);
    } else stretches.push({ look, text, runs: [i] });
  }
  return stretches.map(({ look, text, runs }) => ({ told: toldPieces([{ ...look, text }]), runs }));
}

function lookOf({ baseline = 0, strike, field }: TextRun) {
  const height = baseline > 0 ? "superscript" : baseline < 0 ? "subscript" : undefined;
  return { height, struck: strike, field } as const;
}
