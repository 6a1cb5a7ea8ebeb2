/**
 * The XML that a node or a mark carries, as far as it leaves a file whole. What is read from a file always does, and
 * stays as it is, fields and pictures with it.
 */
import type { Mark, Node } from "prosemirror-model";
import { escapeXmlText } from "../../../../main/common/xml/tags.ts";
import {
  CANONICAL_PREFIXES,
  mapStrictNamespace,
  namespaces,
} from "../../../../main/docx/package/namespaces.ts";
import {
  collectElements,
  elementsOf,
  firstChild,
  tryParseXml,
  type XmlElement,
} from "../../../../main/docx/xml/nodes.ts";
import { PICTURE } from "../editing/parcel.ts";
import { marks, nodes, type Wrapper } from "../model/schema.ts";

type Attrs = Node["attrs"];

const names: Readonly<Record<string, string>> = {
  paragraph: "w:p",
  table: "w:tbl",
  row: "w:tr",
  cell: "w:tc",
};
const HERE = "w:here";
const PLACE = `<${HERE}/>`;

/** The attributes of a node, with something harmless for each that would tear a file. */
export function harmlessAttrs(node: Node): Attrs {
  const { attrs, type } = node;
  const result = { ...attrs } as Record<string, unknown>;
  if ("lead" in attrs && !isWhole(attrs.lead)) result.lead = "";
  if ("within" in attrs) result.within = harmlessPath(attrs.within);
  if ("at" in attrs && typeof attrs.at !== "number") result.at = null;
  if ("pPr" in attrs && !isElement(attrs.pPr, "w:pPr")) result.pPr = "";
  if ("sectPr" in attrs && !isElement(attrs.sectPr ?? "", "w:sectPr")) result.sectPr = null;
  if ("look" in attrs && !isLook(attrs.look)) result.look = {};
  if (attrs.list && !isList(attrs.list)) result.list = null;
  const name = names[type.name];
  const close = type === nodes.paragraph ? "</w:p>" : attrs.close;
  if (name && !surrounds(attrs.open, close, name)) {
    result.open = `<${name}>`;
    if ("close" in attrs) result.close = `</${name}>`;
  }
  if ("text" in attrs && typeof attrs.text !== "string") result.text = "";
  if (!("xml" in attrs)) return result;
  if (attrs.brings && !isBrought(attrs.brings)) return { ...result, brings: null, xml: "" };
  if (!isWhole(attrs.xml)) result.xml = type === nodes.sign ? written(String(result.text)) : "";
  return result;
}

/** Nothing for one without which its text is better off. */
export function harmlessMark(mark: Mark): Mark | undefined {
  const { open, rPr, path } = mark.attrs;
  if (mark.type === marks.run) {
    const isSound = surrounds(open, "</w:r>", "w:r") && isElement(rPr, "w:rPr");
    return isSound ? mark : marks.run.create();
  }
  const harmless = harmlessPath(path);
  if (harmless === path) return mark;
  return harmless.length > 0 ? marks.within.create({ path: harmless }) : undefined;
}

function harmlessPath(path: unknown): readonly Wrapper[] {
  if (!Array.isArray(path)) return [];
  return path.every(isWrapper) ? path : path.filter(isWrapper);
}

const isWrapper = (one: unknown) =>
  isRecord(one) &&
  typeof one.id === "number" &&
  typeof (one.href ?? "") === "string" &&
  surrounds(one.open, one.close);
const written = (text: string) => `<w:t xml:space="preserve">${escapeXmlText(text)}</w:t>`;
const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === "object" && value !== null && !Array.isArray(value);
const isList = ({ abstract, num }: Attrs) =>
  abstract && num && isElement(abstract, "w:abstractNum") && isElement(num, "w:num");

function isLook(look: unknown): boolean {
  if (!isRecord(look)) return false;
  const { style = "", columns = [], ...others } = look;
  return (
    [style, ...(Array.isArray(columns) ? columns : [0])].every(css => typeof css === "string") &&
    Object.values(others).every(value => typeof value !== "object")
  );
}

function isBrought(brings: unknown): boolean {
  if (!isRecord(brings)) return false;
  const { pictures = {}, comment = {}, note = "" } = brings;
  return (
    isRecord(pictures) &&
    Object.values(pictures).every(url => PICTURE.test(String(url))) &&
    (isElement(note, "w:footnote") || isElement(note, "w:endnote")) &&
    isRecord(comment) &&
    Object.values(comment).every(value => typeof value === "string")
  );
}

/** Whether it is one element of that name, or nothing. */
function isElement(xml: unknown, name: string): boolean {
  if (xml === "") return true;
  const [first, ...more] = elementsIn(xml) ?? [];
  return first?.name === name && more.length === 0;
}

const isWhole = (xml: unknown) => elementsIn(xml) !== undefined;

/** Whether these begin and end the elements around something; given a name, that of the one directly around it. */
function surrounds(open: unknown, close: unknown, name?: string): boolean {
  const around = elementsIn(`${open}${PLACE}${close}`);
  if (!around) return false;
  // A comment or a text would swallow it.
  if (!name)
    return collectElements({ name: "", attributes: {}, children: around }, HERE).length === 1;
  return around.length === 1 && around[0]?.name === name && Boolean(firstChild(around[0], HERE));
}

/** A text uses the same few properties again and again. */
const parsed = new Map<string, readonly XmlElement[] | undefined>();
const [MOST_PARSED, LONGEST_PARSED] = [5000, 1000];

/** The elements in a row that some XML consists of; nothing for XML that is torn or in disguise. */
function elementsIn(xml: unknown): readonly XmlElement[] | undefined {
  if (typeof xml !== "string") return undefined;
  if (parsed.has(xml)) return parsed.get(xml);
  const root = tryParseXml(`<all>${xml}</all>`);
  const isSound =
    root?.children.every(child => typeof child !== "string" || !child.trim()) && !isDisguised(root);
  const found = isSound ? elementsOf(root) : undefined;
  if (parsed.size >= MOST_PARSED) parsed.clear();
  if (xml.length <= LONGEST_PARSED) parsed.set(xml, found);
  return found;
}

/**
 * Whether a namespace goes by another prefix than the one by which its elements are known here, or by that of another; or
 * whether a program is to refuse the file where it does not know one.
 */
function isDisguised(element: XmlElement): boolean {
  const declared = Object.entries(element.attributes).filter(([name]) => /^xmlns\b/.test(name));
  const required = element.attributes["mc:MustUnderstand"]?.split(/\s+/).filter(Boolean) ?? [];
  return (
    required.some(prefix => !(prefix in namespaces)) ||
    declared.some(([name, uri]) => {
      const prefix = CANONICAL_PREFIXES.get(mapStrictNamespace(uri));
      return prefix ? name !== `xmlns:${prefix}` : name.slice("xmlns:".length) in namespaces;
    }) ||
    elementsOf(element).some(isDisguised)
  );
}
