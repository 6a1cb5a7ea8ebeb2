/** Reading Office Math, for both of the forms that it is turned into. */
import {
  childrenNamed,
  elementsOf,
  firstChild,
  textContent,
  type XmlElement,
} from "../xml/tree.ts";

/** The children that are not properties. */
export function argumentsOf(element: XmlElement | undefined): XmlElement[] {
  return elementsOf(element).filter(({ name }) => !name.endsWith("Pr"));
}

/** A property of a construct: that of `m:f` stands in its `m:fPr`. */
export function propertyOf(element: XmlElement, name: string): string | undefined {
  return firstChild(element, `${element.name}Pr`, name)?.attributes["m:val"];
}

export function isHidden(element: XmlElement, part: "deg" | "sub" | "sup"): boolean {
  return !/^(?:0|false|off)$/i.test(propertyOf(element, `m:${part}Hide`) ?? "0");
}

export function hasDegree(root: XmlElement): boolean {
  return !isHidden(root, "deg") && firstChild(root, "m:deg") !== undefined;
}

/** Whether a run is upright text, and no variables. */
export function isPlainRun(run: XmlElement): boolean {
  return propertyOf(run, "m:sty") === "p" || firstChild(run, "m:rPr", "m:nor") !== undefined;
}

export function textsOfRun(run: XmlElement): string[] {
  return childrenNamed(run, "m:t").map(textContent);
}

/** The cells of a matrix, or of an array of equations, row by row. */
export function rowsOf(element: XmlElement): XmlElement[][] {
  const rows = childrenNamed(element, "m:mr");
  return rows.length > 0
    ? rows.map(row => childrenNamed(row, "m:e"))
    : childrenNamed(element, "m:e").map(row => [row]);
}

export function delimitersOf(element: XmlElement): [open: string, close: string] {
  return [propertyOf(element, "m:begChr") ?? "(", propertyOf(element, "m:endChr") ?? ")"];
}

const defaultCharacters: Readonly<Record<string, string>> = {
  "m:nary": "∫",
  "m:acc": "\u0302",
  "m:groupChr": "⏟",
};

/** The operator, accent or brace of a construct that has one. */
export function characterOf(element: XmlElement): string {
  return propertyOf(element, "m:chr") ?? defaultCharacters[element.name] ?? "";
}
