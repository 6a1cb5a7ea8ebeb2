/** Equations of web pages, which are written in MathML, as Office Math. */

import { lookup } from "../values.ts";
import { xmlElement } from "../xml/patch.ts";
import { escapeXmlText } from "../xml/tags.ts";
import { elementsOf, type XmlElement } from "../xml/tree.ts";
import { accentCommands } from "./latex-tables.ts";

const m = (name: string, ...content: string[]) => xmlElement(`m:${name}`, {}, content.join(""));
const value = (name: string, text: string) => xmlElement(`m:${name}`, { "m:val": text });

/** What stands above a letter as a sign of its own, and the accent that it is meant as. */
const accents: Readonly<Record<string, string>> = {
  "^": "\u0302",
  "~": "\u0303",
  "→": "\u20d7",
  "˙": "\u0307",
  "¨": "\u0308",
  ...Object.fromEntries(Object.keys(accentCommands).map(accent => [accent, accent])),
};
const OPENING = /^[([{|‖⟨⌊⌈]$/;
const CLOSING = /^[)\]}|‖⟩⌋⌉]$/;
/** They say nothing of the equation itself. */
const PASSED_OVER = /^(?:annotation|annotation-xml|mphantom|mspace|none|mprescripts)$/;

const textOf = (element: XmlElement): string =>
  element.children.map(child => (typeof child === "string" ? child : textOf(child))).join("");
/** Some programs write the names with a prefix. */
const nameOf = ({ name }: XmlElement) => name.replace(/^.*:/, "");

type Construct = (parts: readonly XmlElement[], element: XmlElement) => string;

const part = (name: string, element: XmlElement | undefined) =>
  m(name, element ? convert(element) : "");
const script =
  (name: string, ...parts: string[]): Construct =>
  elements =>
    m(name, ...parts.map((one, index) => part(one, elements[index])));

const constructs: Readonly<Record<string, Construct>> = {
  mfrac: (parts, { attributes }) =>
    m(
      "f",
      /^0\D*$/.test(attributes.linethickness ?? "") ? m("fPr", value("type", "noBar")) : "",
      part("num", parts[0]),
      part("den", parts[1]),
    ),
  msqrt: parts => m("rad", m("radPr", value("degHide", "1")), m("deg"), m("e", row(parts))),
  mroot: ([base, degree]) => m("rad", part("deg", degree), part("e", base)),
  msup: script("sSup", "e", "sup"),
  msub: script("sSub", "e", "sub"),
  msubsup: script("sSubSup", "e", "sub", "sup"),
  munder: script("limLow", "e", "lim"),
  mover([base, above]) {
    const accent = above && lookup(accents, textOf(above).trim());
    if (accent) return m("acc", m("accPr", value("chr", accent)), part("e", base));
    if (above && /^[¯‾―_]$/.test(textOf(above).trim()))
      return m("bar", m("barPr", value("pos", "top")), part("e", base));
    return m("limUpp", part("e", base), part("lim", above));
  },
  munderover: ([base, below, above]) =>
    m("limUpp", m("e", m("limLow", part("e", base), part("lim", below))), part("lim", above)),
  mfenced: (parts, { attributes: { open = "(", close = ")", separators = "," } }) =>
    delimited(open, close, parts.map(convert).join(separators && run(separators.charAt(0), false))),
  mtable: parts =>
    m("m", ...parts.map(line => m("mr", ...elementsOf(line).map(cell => part("e", cell))))),
};

function run(text: string, upright: boolean): string {
  return m(
    "r",
    upright ? m("rPr", value("sty", "p")) : "",
    xmlElement("m:t", { "xml:space": "preserve" }, escapeXmlText(text)),
  );
}

const delimited = (open: string, close: string, content: string) =>
  m("d", m("dPr", value("begChr", open), value("endChr", close)), m("e", content));

/** Brackets grow with the table between them, as those of a matrix or a system do. */
function row(elements: readonly XmlElement[]): string {
  const shown = elements.filter(element => !PASSED_OVER.test(nameOf(element)));
  const signAt = (index: number, pattern: RegExp) => {
    const element = shown.at(index);
    const sign = element && nameOf(element) === "mo" ? textOf(element).trim() : "";
    return pattern.test(sign) ? sign : "";
  };
  const open = signAt(0, OPENING);
  if (!open || !shown.some(element => nameOf(element) === "mtable"))
    return shown.map(convert).join("");
  const close = signAt(-1, CLOSING);
  return delimited(open, close, row(shown.slice(1, close ? -1 : undefined)));
}

function convert(element: XmlElement): string {
  const name = nameOf(element);
  const parts = elementsOf(element);
  const construct = lookup(constructs, name);
  if (construct) return construct(parts, element);
  if (!/^m(?:[ino]|text|s)$/.test(name)) return row(parts);
  const text = textOf(element).replace(/[ \t\r\n]+/g, " ");
  // These signs only say how what stands beside them belongs together.
  const seen = (name === "mtext" ? text : text.trim()).replace(/[\u2061-\u2064]/g, "");
  const isWord = name === "mi" && [...seen].length > 1;
  return seen && run(seen, isWord || /^m(?:text|s)$/.test(name));
}

/** The content of an `m:oMath` for a `math` element; the empty text when it shows nothing. */
export function mathmlToOmml(math: XmlElement): string {
  return row(elementsOf(math));
}
