import { isSymbolFont, signOf } from "../../common/fonts/symbol-font.ts";
import { raisedText } from "../../common/told/raised.ts";
import { readableSigns } from "../../common/told/symbols.ts";
import type { Paragraph, TextRun } from "../model/index.ts";
import { hasVisibleText } from "../render/text/characters.ts";
import { paragraphNumbers } from "../render/text/numbering.ts";

/** Stands for a line break inside a paragraph, as the ops that write text take it. */
export const SOFT_BREAK = "\v";

export interface ToldParagraph {
  /** Its number or bullet with the blank behind it; empty when the page shows none. */
  readonly label: string;
  /** One text for each run. */
  readonly runs: readonly string[];
}

/** Paragraphs as they read on the page, with the numbers that their list gives them. */
export function toldParagraphs(paragraphs: readonly Paragraph[]): ToldParagraph[] {
  const numbers = paragraphNumbers(paragraphs);
  return paragraphs.map((paragraph, i) => {
    const label = hasVisibleText(paragraph) && (numbers[i] ?? bulletOf(paragraph));
    const indent = "  ".repeat(paragraph.level ?? 0);
    return { label: label ? `${indent}${label} ` : "", runs: paragraph.runs.map(toldRun) };
  });
}

/** A line for each paragraph. */
export function toldText(paragraphs: readonly Paragraph[] = []): string {
  return toldParagraphs(paragraphs)
    .map(({ label, runs }) => label + runs.join(""))
    .join("\n");
}

function bulletOf({ bullet }: Paragraph): string | undefined {
  if (bullet?.type !== "char") return undefined;
  const { char = "•", font } = bullet;
  return (isSymbolFont(font) ? signOf(char, font ?? "") : char) ?? "•";
}

function toldRun({ text, baseline = 0, fontFamily, strike }: TextRun): string {
  const height = baseline > 0 ? "superscript" : baseline < 0 ? "subscript" : undefined;
  const told = raisedText(readableSigns(text, fontFamily), height).replaceAll("\n", SOFT_BREAK);
  return strike && text.trim() ? `~~${told}~~` : told;
}
