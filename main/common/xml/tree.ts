import { saxParser } from "#sax-parser";

/** An element as written: names keep their prefixes, text and attribute values are decoded and otherwise untouched. */
export interface XmlElement {
  readonly name: string;
  readonly attributes: Readonly<Record<string, string>>;
  readonly children: readonly XmlNode[];
}

/** A child of an element, in document order: another element, or a text. */
export type XmlNode = XmlElement | string;

/** Deep enough for any real document, and far from the depth at which a recursive reader runs out of stack. */
const greatestDepth = 1_000;

interface OpenElement extends XmlElement {
  readonly children: XmlNode[];
}

interface SaxTag {
  readonly name: string;
  readonly attributes: Record<string, string>;
}

const sharedNames = new Map<string, string>();

/**
 * The same text as the engine's one copy of it. Readers compare names all the time, and two such copies are compared
 * at a glance.
 */
function sharedName(name: string): string {
  const known = sharedNames.get(name);
  if (known !== undefined) return known;
  const [shared = name] = Object.keys({ [name]: true });
  if (sharedNames.size < 10_000) sharedNames.set(shared, shared);
  return shared;
}

/** The root element of an XML text. Throws on text that is not well-formed, and on elements nested too deeply. */
export function parseXml(text: string, maxDepth = greatestDepth): XmlElement {
  const parser = new (saxParser())({ xmlns: false, position: false });
  const top: OpenElement = { name: "", attributes: {}, children: [] };
  const open = [top];
  let current = top;
  parser.on("opentag", ({ name, attributes }: SaxTag) => {
    if (open.length > maxDepth)
      throw new Error(`XML elements are nested more than ${maxDepth} deep`);
    const element: OpenElement = { name: sharedName(name), attributes, children: [] };
    current.children.push(element);
    open.push(element);
    current = element;
  });
  parser.on("closetag", () => {
    open.pop();
    current = open[open.length - 1] ?? top;
  });
  const addText = (value: string) => {
    const last = current.children.length - 1;
    // A CDATA section is part of the text around it.
    if (typeof current.children[last] === "string") current.children[last] += value;
    else if (current !== top && value !== "") current.children.push(value);
  };
  parser.on("text", addText);
  parser.on("cdata", addText);
  parser.write(text).close();
  return elementsOf(top)[0] as XmlElement;
}

/** The root element, or nothing for a text that is not well-formed. */
export function tryParseXml(text: string): XmlElement | undefined {
  try {
    return parseXml(text);
  } catch {
    return undefined;
  }
}

/** The child elements, without the texts between them. */
export function elementsOf(parent: XmlElement | undefined): XmlElement[] {
  return (parent?.children.filter(child => typeof child !== "string") ?? []) as XmlElement[];
}

/** The first child element of that name; with several names, the first child of the first child, and so on. */
export function firstChild(
  parent: XmlElement | undefined,
  name: string,
  ...path: readonly string[]
): XmlElement | undefined {
  const children = parent?.children ?? [];
  // Readers ask for children all the time: this loop is faster than one with an iterator.
  for (let i = 0; i < children.length; i++) {
    const child = children[i] as XmlNode;
    if (typeof child === "string" || child.name !== name) continue;
    const [next, ...others] = path;
    return next === undefined ? child : firstChild(child, next, ...others);
  }
  return undefined;
}

/** The child elements of one name, or of any of several, in document order. */
export function childrenNamed(
  parent: XmlElement | undefined,
  ...names: readonly string[]
): XmlElement[] {
  const found: XmlElement[] = [];
  for (const child of parent?.children ?? [])
    if (typeof child !== "string" && names.includes(child.name)) found.push(child);
  return found;
}

/** All text below a node, in document order. */
export function textContent(node: XmlNode | undefined): string {
  if (node === undefined) return "";
  if (typeof node === "string") return node;
  if (node.children.length === 1) return textContent(node.children[0]);
  return node.children.map(textContent).join("");
}

/** An attribute as written, or nothing. */
export function attribute(element: XmlElement | undefined, name: string): string | undefined {
  return element?.attributes[name];
}
