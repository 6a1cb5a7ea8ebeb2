/** Reading a parsed element. Names are matched as written, prefix and all; nothing here fails. */
import { escapeXmlAttribute, escapeXmlText } from "../../common/xml/tags.ts";
import { firstChild, type XmlElement, type XmlNode } from "../../common/xml/tree.ts";

export * from "../../common/xml/tree.ts";

/** An element that a file may leave out. */
export type Maybe = XmlElement | undefined;

const none: XmlElement["attributes"] = {};

/** The attributes of a child; none when it is missing. */
export function attributesOf(parent: Maybe, name: string): XmlElement["attributes"] {
  return firstChild(parent, name)?.attributes ?? none;
}

/** The `w:val` of a child. */
export function valOf(parent: Maybe, name: string): string | undefined {
  return firstChild(parent, name)?.attributes["w:val"];
}

/** A property that is on, off or not written. */
export function readToggle(parent: Maybe, name: string): boolean | undefined {
  const child = firstChild(parent, name);
  if (!child) return undefined;
  const value = child.attributes["w:val"];
  return value === undefined || !/^(?:0|false|none|off)$/i.test(value);
}

/** `readToggle` for a field that is only ever true or absent. */
export function isOn(parent: Maybe, name: string): true | undefined {
  return readToggle(parent, name) || undefined;
}

/** The children of those names, also where content controls or custom markup stand around them. */
export function findThroughContentControls(
  parent: Maybe,
  ...names: readonly string[]
): XmlElement[] {
  const found: XmlElement[] = [];
  const search = (element: Maybe) => {
    for (const child of element?.children ?? []) {
      if (typeof child === "string") continue;
      if (names.includes(child.name)) found.push(child);
      else if (child.name === "w:sdt") search(firstChild(child, "w:sdtContent"));
      else if (child.name === "w:customXml") search(child);
    }
  };
  search(parent);
  return found;
}

/** Meets every node below an element in document order, at any depth; `meet` answers false to pass over what one holds. */
export function walk(root: Maybe, meet: (node: XmlNode) => unknown): void {
  const waiting = root?.children.toReversed() ?? [];
  for (let node = waiting.pop(); node !== undefined; node = waiting.pop()) {
    if (meet(node) === false || typeof node === "string") continue;
    for (let i = node.children.length - 1; i >= 0; i--) waiting.push(node.children[i] as XmlNode);
  }
}

/** The elements of those names below an element, those inside each other too. */
export function collectElements(root: Maybe, ...names: readonly string[]): XmlElement[] {
  const found: XmlElement[] = [];
  walk(root, node => {
    if (typeof node !== "string" && names.includes(node.name)) found.push(node);
  });
  return found;
}

/** The elements of that name below an element that lie in no other one of that name. */
export function collectOutermostElements(root: Maybe, name: string): XmlElement[] {
  const found: XmlElement[] = [];
  walk(root, node => {
    if (typeof node === "string" || node.name !== name) return true;
    found.push(node);
    return false;
  });
  return found;
}

/** The elements of those names in a paragraph's content, which its properties and those of its runs are not. */
export function contentElements(paragraph: XmlElement, ...names: readonly string[]): XmlElement[] {
  const found: XmlElement[] = [];
  walk(paragraph, node => {
    if (typeof node === "string") return false;
    if (names.includes(node.name)) found.push(node);
    return node.name !== "w:pPr" && node.name !== "w:rPr";
  });
  return found;
}

/** A node as XML again: the same in meaning, not byte for byte. */
export function serializeNode(node: XmlNode): string {
  if (typeof node === "string") return escapeXmlText(node);
  let tag = `<${node.name}`;
  for (const name in node.attributes) {
    const value = node.attributes[name] as string;
    tag += ` ${name}="${/[&<>"\t\n\r]/.test(value) ? escapeXmlAttribute(value) : value}"`;
  }
  let content = "";
  for (const child of node.children) content += serializeNode(child);
  return content ? `${tag}>${content}</${node.name}>` : `${tag}/>`;
}
