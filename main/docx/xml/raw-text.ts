/** The words in a piece of XML, found without parsing it. */
import { decodeXml } from "../../common/xml/tags.ts";
import { symbolText } from "../text/symbols.ts";
import {
  elementsIn,
  innerXml,
  rawAttribute,
  restOfTag,
  withoutElements,
  withoutFallbacks,
} from "./raw.ts";
import { isBlank } from "./values.ts";

/** The text of each element of that name. */
export function textsOf(xml: string, name: string): string[] {
  return elementsIn(xml, name).map(element => decodeXml(innerXml(element)));
}

const textOrCellEnd = new RegExp(`<w:t${restOfTag}([^<]*)</w:t>|</w:tc>`, "g");

/** All `w:t` texts joined, with a blank between those of two cells. */
export function plainTextOfXml(xml: string): string {
  let text = "";
  let gap = "";
  for (const [, piece] of xml.matchAll(textOrCellEnd)) {
    if (piece === undefined) gap = text && " ";
    else {
      text += gap + piece;
      gap = "";
    }
  }
  return decodeXml(text);
}

export function hasText(xml: string): boolean {
  return !isBlank(plainTextOfXml(xml));
}

const textOrGap = new RegExp(
  `<[wm]:t${restOfTag}([^<]*)</[wm]:t>|<(w:sym|w16se:symEx)${restOfTag}|<(w:noBreakHyphen|w:tab\\s*/>|w:ptab|w:br\\b|w:cr\\b|w:txbxContent|/w:p>|/w:tc>)`,
  "g",
);

/**
 * What a reader sees of it: text and formulas in their order, with white space wherever a tab, a break or the end
 * of a paragraph or cell parts two words, and without phonetic guides and what a tracked change took away.
 */
export function readableTextOf(xml: string, length = Number.POSITIVE_INFINITY): string {
  const current = withoutElements(withoutFallbacks(xml), "w:del|w:moveFrom|w:rt");
  let text = "";
  let gap = "";
  for (const [tag, piece, symbol, mark = ""] of current.matchAll(textOrGap)) {
    if (!mark || mark === "w:noBreakHyphen") {
      text += (text && gap) + (symbol ? textOfSymbol(symbol, tag) : decodeXml(piece ?? "\u2011"));
      gap = "";
      if (text.length >= length) break;
    } else if (mark === "/w:tc>") gap = " ";
    else gap = mark.includes("tab") ? gap || "\t" : "\n";
  }
  return text.slice(0, length);
}

function textOfSymbol(name: string, tag: string): string {
  return symbolText(name, rawAttribute(tag, "w:font"), rawAttribute(tag, "(?:w|w16se):char"));
}
