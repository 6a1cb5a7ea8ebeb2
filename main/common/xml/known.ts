/**
 * XML that somebody else has sent, read strictly and written anew: each namespace that is known goes by its one prefix,
 * so that a name means what it says. What belongs to no such namespace is left out.
 */
import { saxParser } from "#sax-parser";
import { escapeXmlAttribute, escapeXmlText } from "./tags.ts";
import type { XmlElement, XmlNode } from "./tree.ts";

export interface Known {
  /** The prefixes of all namespaces that may come. */
  readonly prefixes: ReadonlyMap<string, string>;
  /** Further ones, with what they mean: a choice of contents may name what it needs by them. */
  readonly choices?: ReadonlyMap<string, string>;
  /** What prefixes mean that the text does not declare, since it is a part of a larger one. */
  readonly around?: Readonly<Record<string, string>>;
}

export interface KnownXml {
  readonly root: XmlElement;
  /** The text says nothing else, and says it plainly: without comments, other prefixes and the like. */
  readonly isPlain: boolean;
}

const DEEPEST = 500;
const XML = "http://www.w3.org/XML/1998/namespace";
const COMPATIBILITY = "http://schemas.openxmlformats.org/markup-compatibility/2006";

interface Open {
  readonly element: XmlElement & { readonly children: XmlNode[] };
  readonly isLeftOut: boolean;
}

/** Nothing for a text that no program reads, or that is of an unknown kind as a whole. */
export function readKnown(
  text: string,
  { prefixes, choices, around = {} }: Known,
): KnownXml | undefined {
  const parser = new (saxParser())({
    xmlns: true,
    position: false,
    additionalNamespaces: { ...around },
  });
  let isPlain = true;
  const differs = () => {
    isPlain = false;
  };
  const top: Open = { element: { name: "", attributes: {}, children: [] }, isLeftOut: false };
  const open = [top];
  const prefixOf = (uri = "") => (uri === XML ? "xml" : prefixes.get(uri));

  parser.on("opentag", ({ name, local, uri, attributes, ns }) => {
    /** Lists such as mc:Ignorable hold prefixes, or names with them. */
    const renamed = (list: string) => {
      const words = list.split(/\s+/).filter(Boolean);
      const known = words.flatMap(word => {
        const [prefix = "", ...rest] = word.split(":");
        const uri = ns[prefix] ?? parser.resolve(prefix);
        const now = uri && choices?.get(prefix) === uri ? prefix : prefixOf(uri);
        if (now !== prefix && (now || !uri)) differs();
        return now ? [now, ...rest].join(":") : [];
      });
      return { known: known.join(" "), isWhole: known.length === words.length };
    };
    if (open.length > DEEPEST) throw new Error("XML elements are nested too deeply");
    const prefix = prefixOf(uri);
    const kept: Record<string, string> = {};
    let isUnreadable = prefix === undefined;
    for (const one of Object.values(attributes)) {
      if (one.prefix === "xmlns" || one.name === "xmlns") continue;
      const isList = uri === COMPATIBILITY ? local === "Choice" : one.uri === COMPATIBILITY;
      const list = isList ? renamed(one.value) : undefined;
      // Nobody could read what it needs.
      if (uri === COMPATIBILITY && list && !list.isWhole) isUnreadable = true;
      const own = one.prefix ? prefixOf(one.uri) : "";
      if (own === undefined) {
        differs();
        continue;
      }
      const now = own ? `${own}:${one.local}` : one.local;
      kept[now] = list ? list.known : one.value;
      if (now !== one.name) differs();
    }
    const now = prefix ? `${prefix}:${local}` : local;
    if (now !== name || isUnreadable) differs();
    open.push({
      element: { name: now, attributes: kept, children: [] },
      isLeftOut: isUnreadable,
    });
  });
  parser.on("closetag", () => {
    const { element, isLeftOut } = open.pop() ?? top;
    const parent = open.at(-1)?.element.children ?? [];
    if (isLeftOut) return;
    const isChosen = element.children.some(
      child => typeof child !== "string" && child.name === "mc:Choice",
    );
    if (element.name !== "mc:AlternateContent" || isChosen) parent.push(element);
    else
      for (const child of element.children)
        if (typeof child !== "string") parent.push(...child.children);
  });
  const say = (said: string) => {
    const children = open.at(-1)?.element.children;
    if (!children || open.length === 1) return;
    if (typeof children.at(-1) === "string") children[children.length - 1] += said;
    else if (said) children.push(said);
  };
  parser.on("text", say);
  parser.on("cdata", said => {
    differs();
    say(said);
  });
  for (const event of ["comment", "processinginstruction", "doctype"] as const)
    parser.on(event, differs);
  try {
    parser.write(text).close();
  } catch {
    return undefined;
  }
  const [root] = top.element.children;
  return root && typeof root !== "string" ? { root, isPlain } : undefined;
}

/** The text of an element, which declares all prefixes that nothing around it does. */
export function writeKnown(root: XmlElement, { prefixes, choices, around = {} }: Known): string {
  const used = new Set<string>();
  const note = (name: string) => name.includes(":") && used.add(name.slice(0, name.indexOf(":")));
  const write = (node: XmlNode, declared = ""): string => {
    if (typeof node === "string") return escapeXmlText(node);
    note(node.name);
    const attributes = Object.entries(node.attributes).map(([name, value]) => {
      note(name);
      if (node.name === "mc:Choice" || name.startsWith("mc:"))
        for (const word of value.split(" ")) note(`${word}:`);
      return ` ${name}="${escapeXmlAttribute(value)}"`;
    });
    const start = `${node.name}${declared}${attributes.join("")}`;
    if (node.children.length === 0) return `<${start}/>`;
    return `<${start}>${node.children.map(child => write(child)).join("")}</${node.name}>`;
  };
  write(root);
  const declared = [...used].flatMap(prefix => {
    const [named] = [...prefixes].find(([, known]) => known === prefix) ?? [];
    const uri = named ?? choices?.get(prefix);
    return !uri || around[prefix] === uri ? [] : ` xmlns:${prefix}="${uri}"`;
  });
  return write(root, declared.join(""));
}
