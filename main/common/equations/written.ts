import { escapeXmlText } from "../xml/tags.ts";
import { elementsOf, textContent, tryParseXml, type XmlElement } from "../xml/tree.ts";
import { ommlToLatex } from "./latex.ts";

const equations = /<m:oMath(?:\s[^<>]*)?>.*?<\/m:oMath>/gs;

/**
 * An `m:oMath` as text: its LaTeX, or its parts with blanks between them where that has no words for it. The bare
 * letters of 19/4 would read as 194.
 */
export function writtenEquation(equation: XmlElement): string {
  const current = withoutDeleted(equation);
  // A word right behind it must not become a part of its last command.
  return ommlToLatex(current)?.replace(/\\[a-z]+$/i, "$& ") ?? textsIn(current).join(" ");
}

/** A piece of XML with a run of text in place of each equation: what `write` makes of it. */
export function withWrittenEquations(xml: string, write: (equation: XmlElement) => string): string {
  return xml.replace(equations, equation => {
    const element = tryParseXml(equation);
    const text = element ? write(element) : "";
    return `<w:r><w:t xml:space="preserve">${escapeXmlText(text)}</w:t></w:r>`;
  });
}

/** An equation without what a tracked change took away. */
export function withoutDeleted(element: XmlElement): XmlElement {
  const children = element.children.flatMap(child => {
    if (typeof child === "string") return child;
    return child.name === "w:del" || child.name === "w:moveFrom" ? [] : withoutDeleted(child);
  });
  return { ...element, children };
}

function textsIn(element: XmlElement): string[] {
  return element.name === "m:t" ? [textContent(element)] : elementsOf(element).flatMap(textsIn);
}
