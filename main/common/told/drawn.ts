import { fontOfLetters, type OldFonts } from "../fonts/vietnamese-fonts.ts";
import { childrenNamed, firstChild, textContent, type XmlElement } from "../xml/tree.ts";
import { readableSigns } from "./symbols.ts";

/** What a paragraph of a drawing or of a slide's notes says, each run by its own fonts. */
export const drawnWords = (paragraph: XmlElement, lineBreak: string, oldFonts: OldFonts): string =>
  childrenNamed(paragraph, "a:r", "a:fld", "a:br")
    .map(run => {
      const font = (name: string) => firstChild(run, "a:rPr", name)?.attributes.typeface;
      const text = run.name === "a:br" ? lineBreak : textContent(firstChild(run, "a:t"));
      return readableSigns(text, fontOfLetters(font("a:latin"), oldFonts, text), font("a:sym"));
    })
    .join("");
