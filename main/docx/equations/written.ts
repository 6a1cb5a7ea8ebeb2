import { escapeXmlText } from "../../common/xml/tags.ts";
import { tryParseXml } from "../xml/nodes.ts";
import { withoutElements } from "../xml/raw.ts";
import { textsOf } from "../xml/raw-text.ts";
import { ommlToLatex } from "./latex.ts";

const equations = /<m:oMath(?:\s[^<>]*)?>.*?<\/m:oMath>/gs;

/**
 * A piece of XML with a text in place of each equation: its LaTeX, or its parts with blanks between them where that
 * has no words for it. The bare letters of 19/4 would read as 194.
 */
export function withWrittenEquations(xml: string): string {
  return xml.replace(equations, equation => {
    const current = withoutElements(equation, "w:del|w:moveFrom");
    const element = tryParseXml(current);
    const latex = element && ommlToLatex(element);
    // A word right behind it must not become a part of its last command.
    const text = latex?.replace(/\\[a-z]+$/i, "$& ") ?? textsOf(current, "m:t").join(" ");
    return `<w:r><w:t xml:space="preserve">${escapeXmlText(text)}</w:t></w:r>`;
  });
}
