import { childrenNamed, firstChild, textContent, type XmlElement } from "../xml/tree.ts";
import { readableSigns } from "./symbols.ts";

/** What a paragraph of a drawing or of a slide's notes says, each run by its own fonts. */
export const drawnWords = (paragraph: XmlElement, lineBreak: string): string =>
  childrenNamed(paragraph, "a:r", "a:fld", "a:br")
    .map(run => {
      const font = (name: string) => firstChild(run, "a:rPr", name)?.attributes.typeface;
      const text = run.name === "a:br" ? lineBreak : textContent(firstChild(run, "a:t"));
      return readableSigns(text, font("a:latin"), font("a:sym"));
    })
    .join("");
