/** Equations on one line of plain text, as people type them where nothing else is to be had: "(x+1)/2", "√3", "x²". */
import { raisedText } from "../told/raised.ts";
import { lookup } from "../values.ts";
import { firstChild, type XmlElement } from "../xml/tree.ts";
import {
  argumentsOf,
  characterOf,
  delimitersOf,
  hasDegree,
  isHidden,
  propertyOf,
  rowsOf,
  textsOfRun,
} from "./omml.ts";
import { writtenEquation } from "./written.ts";

const inner = (element: XmlElement, name: string) => lineOf(firstChild(element, `m:${name}`));
function part(element: XmlElement, name: "sub" | "sup"): string {
  const text = isHidden(element, name) ? "" : inner(element, name).trim();
  // These stand that high by themselves.
  if (name === "sup" && /^[∘°′″]+$/.test(text)) return text.replaceAll("∘", "°");
  return raisedText(text, name === "sub" ? "subscript" : "superscript");
}

/** Whether it reads as one thing beside a stroke or below a root. */
const isOne = (text: string) => /^(?:[\d.,]+|\p{L}\p{M}*[²³]?|\(.*\)|√\d+)$/u.test(text);
const asOne = (text: string) => (isOne(text) ? text : `(${text})`);
const rows = (element: XmlElement) =>
  rowsOf(element)
    .map(cells => cells.map(lineOf).join(" "))
    .join("; ");

const constructs: Readonly<Record<string, (element: XmlElement) => string>> = {
  "m:r": element => textsOfRun(element).join(""),
  "m:f": element =>
    propertyOf(element, "m:type") === "noBar"
      ? `${inner(element, "num")}; ${inner(element, "den")}`
      : `${asOne(inner(element, "num"))}/${asOne(inner(element, "den"))}`,
  "m:sSup": element => inner(element, "e") + part(element, "sup"),
  "m:sSub": element => inner(element, "e") + part(element, "sub"),
  "m:sSubSup": element => inner(element, "e") + part(element, "sub") + part(element, "sup"),
  "m:rad": element =>
    `${hasDegree(element) ? raisedText(inner(element, "deg"), "superscript") : ""}√${asOne(inner(element, "e"))}`,
  "m:d"(element) {
    const [open, close] = delimitersOf(element);
    const separator = propertyOf(element, "m:sepChr") ?? "|";
    return open + argumentsOf(element).map(lineOf).join(separator) + close;
  },
  "m:nary": element =>
    `${characterOf(element)}${part(element, "sub")}${part(element, "sup")} ${inner(element, "e")}`,
  "m:func": element => `${inner(element, "fName")} ${inner(element, "e")}`,
  "m:limLow": element => inner(element, "e") + raisedText(inner(element, "lim"), "subscript"),
  "m:limUpp": element => inner(element, "e") + raisedText(inner(element, "lim"), "superscript"),
  "m:acc": element => accented(inner(element, "e"), characterOf(element)),
  "m:bar": element => inner(element, "e").replace(/\p{L}/gu, "$&\u0305"),
  "m:m": rows,
  "m:eqArr": rows,
};

/** Above three letters it means the angle at the middle one. */
function accented(text: string, accent: string): string {
  const sign = accent === "→" ? "\u20d7" : accent;
  const letters = [...text];
  const middle = letters.length === 3 ? 2 : letters.length;
  return [...letters.slice(0, middle), sign, ...letters.slice(middle)].join("").normalize();
}

function lineOf(element: XmlElement | undefined): string {
  if (!element) return "";
  const construct = lookup(constructs, element.name);
  return construct ? construct(element) : argumentsOf(element).map(lineOf).join("");
}

/** The text of an `m:oMath`. */
export function linearEquation(equation: XmlElement): string {
  return lineOf(equation).replace(/\s+/g, " ").trim() || writtenEquation(equation).trim();
}
