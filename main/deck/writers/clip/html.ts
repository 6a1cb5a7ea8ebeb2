/** What is copied from a text of a slide, as HTML and as plain text for other programs. */
import { mayBeCopied } from "../../../common/allowed-url.ts";
import { isSymbolFont, mapSymbolText, signOf } from "../../../common/fonts/symbol-font.ts";
import { vietnameseText } from "../../../common/fonts/vietnamese-fonts.ts";
import { isTinted } from "../../../common/hex-color.ts";
import { type Item, labelHtml, withLists } from "../../../common/lists/html.ts";
import type { Numerals } from "../../../common/lists/labels.ts";
import { type TaggedLook, tagged } from "../../../common/look-tags.ts";
import { toldPieces } from "../../../common/told/pieces.ts";
import { xmlElement } from "../../../common/xml/patch.ts";
import { escapeXmlText } from "../../../common/xml/tags.ts";
import type { Paragraph, TextRun } from "../../model/index.ts";
import { lookup } from "../../reader/values.ts";
import { paragraphNumbers } from "../../render/text/numbering.ts";
import { bulletOf } from "../../told/bullet.ts";

/** Names the slide at a place of the deck, for the page in which such a link is pasted. */
export type SlideName = (place: number) => string;

/** The looks of a run that mean something elsewhere: its font, and the colour of all text here, are the slide's own. */
function runHtml(run: TextRun, slideName?: SlideName): string {
  const { bold, italic, strike, color, highlight, baseline = 0, hyperlink } = run;
  const isMarked = color && !run.colorInherited && isTinted(color);
  const style = [
    isMarked && `color:${color.slice(0, 7)}`,
    highlight && `background-color:${highlight.slice(0, 7)}`,
  ].filter(Boolean);
  const text = escapeXmlText(lettersOf(run)).replaceAll("\n", "<br>");
  const styled = style.length > 0 ? xmlElement("span", { style: style.join(";") }, text) : text;
  const words = tagged(styled, {
    ...{ bold, italic, strike, height: heightOf(baseline) },
    underline: run.underline && !run.underlineImplicit,
  });
  const slide = /^slide:(\d+)$/.exec(hyperlink ?? "")?.[1];
  if (slide && slideName) return xmlElement("a", { "data-slide": slideName(Number(slide)) }, words);
  if (!hyperlink || !mayBeCopied(hyperlink)) return words;
  // On its way a browser would make an address on the web of one beside the deck.
  const name = URL.canParse(hyperlink) ? "href" : "data-href";
  return xmlElement("a", { [name]: hyperlink }, words);
}

/** As they are shown, in any font. */
function lettersOf({ text, fontFamily = "", signFont }: TextRun): string {
  if (isSymbolFont(fontFamily)) return mapSymbolText(text, fontFamily, signFont);
  const signed = text.replace(
    /[\uf000-\uf0ff]/g,
    code => signOf(code, fontFamily, signFont) ?? code,
  );
  return vietnameseText(signed, fontFamily);
}

const heightOf = (baseline: number): TaggedLook["height"] =>
  baseline > 0 ? "superscript" : baseline < 0 ? "subscript" : undefined;

export const runsHtml = (runs: readonly TextRun[], slideName?: SlideName): string =>
  runs.map(run => runHtml(run, slideName)).join("");

const numeralsOf: Readonly<Record<string, Numerals>> = {
  alphaUc: "upperLetter",
  alphaLc: "lowerLetter",
  romanUc: "upperRoman",
  romanLc: "lowerRoman",
};

function itemOf(paragraph: Paragraph, number: string | undefined): Item | undefined {
  const { bullet, level = 0 } = paragraph;
  const letters = /^(?:alpha|roman)[UL]c/.exec(bullet?.numType ?? "")?.[0];
  if (number) return { level, label: number, numerals: lookup(numeralsOf, letters) ?? "digits" };
  const label = bulletOf(paragraph);
  return label ? { level, label } : undefined;
}

/** Paragraphs with the lists that they are in. */
export function paragraphsHtml(paragraphs: readonly Paragraph[], slideName?: SlideName): string {
  const numbers = paragraphNumbers(paragraphs);
  return withLists(
    paragraphs.map((paragraph, i) => {
      const { runs, align } = paragraph;
      const text = runsHtml(runs, slideName);
      const item = text ? itemOf(paragraph, numbers[i]) : undefined;
      const label = item ? labelHtml(item) : "";
      const style = align && align !== "left" ? { style: `text-align:${align}` } : {};
      const isWhole = item && !label && !style.style;
      return { item, html: isWhole ? text : xmlElement("p", style, label + text || "<br>") };
    }),
  );
}

/** A line for each paragraph, with its number, and with raised figures as such. */
export function paragraphsText(paragraphs: readonly Paragraph[]): string {
  const numbers = paragraphNumbers(paragraphs);
  return paragraphs
    .map(({ runs }, i) => {
      const pieces = runs.map(run => {
        return { text: lettersOf(run), height: heightOf(run.baseline ?? 0) };
      });
      return [numbers[i], toldPieces(pieces)].filter(Boolean).join(" ");
    })
    .join("\n");
}
