import { type Known, readKnown, writeKnown } from "../../common/xml/known.ts";
import { elementsOf, type XmlElement, type XmlNode } from "../../common/xml/tree.ts";
import { EQUATIONS, NAMESPACES } from "../writers/index.ts";
import { ACTION, COMMAND, CONTENTS, NAMES, OLD_DRAWING, PREFIXES } from "./list.ts";
import { actionOf, type Own } from "./own.ts";

const { a, a14, p, r } = NAMESPACES;
const whole: Known = { prefixes: PREFIXES, choices: new Map([[EQUATIONS, a14]]) };
const piece: Known = { ...whole, around: { a, p, r } };

/** What stands around some XML. */
export interface Around {
  /** The relationships that come along, each with its lead when it goes out of the deck. */
  readonly rels: ReadonlyMap<unknown, string | undefined>;
  readonly own: Own;
}

type Held = (element: XmlElement) => XmlElement | undefined;

/**
 * XML with what may come of it; as it was when that is all. Nothing when no program reads it. `isPiece`: an element of
 * a slide, which declares the prefixes that it needs.
 */
export function heldXml(
  text: string,
  around: Around,
  { isPiece = false } = {},
): string | undefined {
  return filtered(text, isPiece ? piece : whole, element => heldElement(element, around));
}

/** The same for a drawing of an older program. */
export function heldOldDrawing(text: string): string | undefined {
  const { names, attributes } = OLD_DRAWING;
  return filtered(text, whole, element =>
    names.has(element.name) ? withAttributes(element, name => attributes.has(name)) : undefined,
  );
}

function filtered(text: string, known: Known, hold: Held): string | undefined {
  const read = readKnown(text, known);
  const held = read && heldTree(read.root, hold);
  if (!held) return undefined;
  return read.isPlain && held === read.root ? text : writeKnown(held, known);
}

/** The element itself when nothing in it is left out. */
function heldTree(element: XmlElement, hold: Held): XmlElement | undefined {
  const own = hold(element);
  if (!own) return undefined;
  const children = own.children.flatMap((child): XmlNode[] => {
    const held = typeof child === "string" ? child : heldTree(child, hold);
    return held === undefined ? [] : [held];
  });
  const isSame =
    children.length === own.children.length && children.every((one, i) => one === own.children[i]);
  const result = isSame ? own : { ...own, children };
  const names = elementsOf(result).map(({ name }) => `${name} `);
  return CONTENTS.get(own.name)?.test(names.join("")) === false ? undefined : result;
}

function withAttributes(element: XmlElement, isHeld: (name: string) => boolean): XmlElement {
  const all = Object.entries(element.attributes);
  const held = all.filter(([name]) => isHeld(name));
  return held.length === all.length
    ? element
    : { ...element, attributes: Object.fromEntries(held) };
}

function heldElement(element: XmlElement, { rels, own }: Around): XmlElement | undefined {
  const { name, attributes } = element;
  const [prefix = "", local = ""] = name.split(":");
  if (NAMES[prefix] && !NAMES[prefix].has(local)) return undefined;
  const { action = "" } = attributes;
  const mayAct = () =>
    ACTION.test(action) || own.has(actionOf(action, rels.get(attributes["r:id"])));
  if (local.startsWith("hlink") && !mayAct()) return undefined;
  if (name === "p:graphicFrame") {
    const object = find(element, "p:oleObj", () => true);
    // A link is none of its data.
    const isThere = (id: unknown) => rels.has(id) && !rels.get(id)?.startsWith("hyperlink ");
    return !object || isThere(object.attributes["r:id"]) ? element : pictureOf(element, isThere);
  }
  // A list of animations with a gap is read by no program.
  const isOrder = ({ attributes }: XmlElement) => !COMMAND.test(attributes.cmd ?? "");
  return name === "p:timing" && find(element, "p:cmd", isOrder) ? undefined : element;
}

function find(
  { children }: XmlElement,
  name: string,
  isWanted: (element: XmlElement) => boolean,
): XmlElement | undefined {
  for (const child of children) {
    if (typeof child === "string") continue;
    const found = child.name === name && isWanted(child) ? child : find(child, name, isWanted);
    if (found) return found;
  }
  return undefined;
}

/** What an embedded object shows, in its place. */
function pictureOf(frame: XmlElement, isThere: (id: unknown) => boolean): XmlElement | undefined {
  const isWhole = (picture: XmlElement) =>
    find(picture, "a:blip", ({ attributes }) => isThere(attributes["r:embed"])) !== undefined;
  const picture = find(frame, "p:pic", isWhole);
  const place = find(frame, "p:xfrm", () => true);
  const named = find(frame, "p:cNvPr", () => true);
  if (!picture || !place || !named) return undefined;
  const inPlace = (element: XmlElement): XmlElement => {
    if (element.name === "p:cNvPr") return named;
    const children = element.children.map(child =>
      typeof child === "string" ? child : inPlace(child),
    );
    if (element.name !== "p:spPr") return { ...element, children };
    const look = children.filter(child => typeof child === "string" || child.name !== "a:xfrm");
    return { ...element, children: [{ ...place, name: "a:xfrm" }, ...look] };
  };
  return inPlace(picture);
}
