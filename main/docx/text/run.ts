import { isSymbolFont } from "../../common/fonts/symbol-font.ts";
import { readableSigns } from "../../common/told/symbols.ts";
import type { RunContext } from "../context.ts";
import { readRunImage } from "../drawings/run-image.ts";
import type { DocxRun } from "../model/index.ts";
import { elementsOf, firstChild, textContent, type XmlElement } from "../xml/nodes.ts";
import { withoutElements } from "../xml/raw.ts";
import { lookup } from "../xml/values.ts";
import { readRunProperties } from "./run-properties.ts";
import { symbolText } from "./symbols.ts";

const BREAK_CHARACTERS = { page: "\f", column: "\v" };

/** One `w:r` with its own properties; nothing when it holds neither text nor a picture that was asked for. */
export function readRun(
  element: XmlElement,
  context: RunContext,
  inRtlStyle: boolean,
  withImages: boolean,
): DocxRun | undefined {
  let text = "";
  for (const child of element.children)
    if (typeof child !== "string") text += textOfRunChild(child, context.xmlSpacePreserve);
  const image = withImages ? readRunImage(element, context.mediaByRid) : undefined;
  if (!text && !image) return undefined;
  const run: DocxRun = {
    text,
    ...readRunProperties(firstChild(element, "w:rPr"), context, inRtlStyle),
  };
  if (image) run.image = image;
  return isSymbolFont(run.font) ? withoutFont(run, readableSigns(text, run.font)) : run;
}

/** Once symbols are ordinary characters, their font would show them wrongly. */
function withoutFont(
  { font, fontAscii, fontCs, rawRPr = "", ...rest }: DocxRun,
  text: string,
): DocxRun {
  return { ...rest, text, rawRPr: withoutElements(rawRPr, "w:rFonts") };
}

/** The characters that a child of a run stands for. */
export function textOfRunChild(child: XmlElement, preserveSpace: boolean): string {
  const { name, attributes } = child;
  switch (name) {
    case "w:t":
    case "w:delText": {
      const space = attributes["xml:space"];
      const text = textContent(child);
      return (space === undefined ? preserveSpace : space === "preserve")
        ? text
        : trimXmlSpace(text);
    }
    case "w:tab":
    case "w:ptab":
      return "\t";
    case "w:br":
      return lookup(BREAK_CHARACTERS, attributes["w:type"]) ?? "\n";
    case "w:cr":
      return "\n";
    case "w:noBreakHyphen":
      return "\u2011";
    case "w:sym":
      return symbolText(name, attributes["w:font"], attributes["w:char"]);
    case "mc:AlternateContent": {
      const emoji = firstChild(child, "mc:Choice", "w16se:symEx");
      return emoji ? symbolText(emoji.name, undefined, emoji.attributes["w16se:char"]) : "";
    }
    default:
      return "";
  }
}

/** Unlike `trim`, this leaves no-break and wide spaces, which are text. */
function trimXmlSpace(text: string): string {
  let start = 0;
  let end = text.length;
  while (start < end && text.charCodeAt(start) <= 32) start++;
  while (end > start && text.charCodeAt(end - 1) <= 32) end--;
  return text.slice(start, end);
}

/** A run as several with the same properties, cut after each child that passes a test. */
export function splitRun(run: XmlElement, endsPiece: (child: XmlElement) => boolean): XmlElement[] {
  const rPr = firstChild(run, "w:rPr");
  const pieces: XmlElement[][] = [[]];
  for (const child of elementsOf(run)) {
    if (child === rPr) continue;
    pieces.at(-1)?.push(child);
    if (endsPiece(child)) pieces.push([]);
  }
  return pieces
    .filter(piece => piece.length > 0)
    .map(piece => ({ ...run, children: rPr ? [rPr, ...piece] : piece }));
}
