/** Office copies an equation as XML in a comment, and after it a picture for programs that cannot read that. */

import { xmlElement } from "../../../../main/common/xml/patch.ts";
import { escapeXmlText } from "../../../../main/common/xml/tags.ts";
import { textContent, tryParseXml, type XmlElement } from "../../../../main/common/xml/tree.ts";

/** Puts an empty element in the place of each equation, and gives what is to stand there: the content of an `m:oMath`. */
export function takeEquations(body: Element): Map<Element, string> {
  const taken = new Map<Element, string>();
  const comments = document.createTreeWalker(body, NodeFilter.SHOW_COMMENT);
  while (comments.nextNode()) {
    const comment = comments.currentNode as Comment;
    const equation = comment.data.startsWith("[if gte msEquation") && contentOf(comment.data);
    if (!equation) continue;
    const place = document.createElement("span");
    taken.set(place, equation);
    removePicture(comment);
    comment.before(place);
  }
  return taken;
}

const isComment = (node: Node | null, data: string) =>
  node instanceof Comment && node.data === data;

function removePicture(equation: Comment): void {
  if (!isComment(equation.nextSibling, "[if !msEquation]")) return;
  const picture: ChildNode[] = [];
  for (let next = equation.nextSibling; next; next = next.nextSibling) {
    picture.push(next);
    if (!isComment(next, "[endif]")) continue;
    for (const node of picture) node.remove();
    return;
  }
}

function contentOf(comment: string): string | undefined {
  const [written = ""] = /<m:oMath\b.*<\/m:oMath>/s.exec(comment) ?? [];
  return cleanEquation(written);
}

/** The content of an `m:oMath` from anywhere, with nothing but what equations consist of. */
export function cleanEquation(written: string): string | undefined {
  // How its letters look on a web page stands between them.
  const own = written.replace(/<\/?(?!m:)[a-z][^>]*>/gi, "");
  const equation = own && tryParseXml(`<m:all xmlns:m="m">${own}</m:all>`);
  return equation ? equation.children.map(child => partOf(child)).join("") : undefined;
}

/** Only elements and values of equations come along. */
function partOf(part: XmlElement | string, within = ""): string {
  if (typeof part === "string")
    return within === "m:r" && part.trim() ? xmlElement("m:t", {}, escapeXmlText(part.trim())) : "";
  const { name, attributes, children } = part;
  if (!name.startsWith("m:") || name === "m:ctrlPr") return "";
  if (name === "m:t") return xmlElement(name, {}, escapeXmlText(textContent(part)));
  const content = children.map(child => partOf(child, name)).join("");
  if (name === "m:oMath" || name === "m:oMathPara") return content;
  return xmlElement(name, { "m:val": attributes["m:val"] }, content);
}
