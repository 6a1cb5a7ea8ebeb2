/**
 * Model ids are new after every read. What must name an element or a slide for longer uses a key, which comes from
 * the file itself.
 */
import {
  appendContent,
  editElement,
  editOrAddChild,
  elementXml,
  ownAttribute,
  xmlElement,
} from "../../../common/xml/patch.ts";
import type { GroupElement, SlideElement, SlideModel } from "../../model/index.ts";
import { NAMESPACES } from "../namespaces.ts";
import { newGuid } from "../package/parts.ts";
import { editBranches } from "./branches.ts";
import { groupChildSlice } from "./group-child.ts";

/** The children of a p:cNvPr. */
export const NON_VISUAL_ORDER = ["a:hlinkClick", "a:hlinkHover", "a:extLst"];

/** An extension with a new creation id. */
function creationIdExt(): string {
  const id = xmlElement("a16:creationId", { "xmlns:a16": NAMESPACES.a16, id: newGuid() });
  return xmlElement("a:ext", { uri: "{FF2B5EF4-FFF2-40B4-BE49-F238E27FC236}" }, id);
}

/** What the p:cNvPr of every new element holds. */
export function creationIdExtList(): string {
  return xmlElement("a:extLst", {}, creationIdExt());
}

/** Gives an element a creation id unless it has one, and says whether its XML changed. */
export function ensureCreationId({ anchor }: SlideElement): boolean {
  const own = elementXml(anchor.originalXml, "p:cNvPr");
  if (own === undefined || own.includes(":creationId")) return false;
  const extension = creationIdExt();
  const stamp = (properties: string) =>
    editOrAddChild(properties, "a:extLst", NON_VISUAL_ORDER, list =>
      appendContent(list, extension),
    );
  anchor.originalXml =
    editBranches(anchor.originalXml, xml => editElement(xml, "p:cNvPr", stamp)) ??
    anchor.originalXml;
  return true;
}

function creationKey(xml: string): string | undefined {
  const id = ownAttribute(elementXml(elementXml(xml, "p:cNvPr") ?? "", "a16:creationId"), "id");
  const start = /^\{?([\da-f-]{8})[\da-f-]{28}\}?$/i.exec(id ?? "")?.[1];
  return start && `e_${start.toLowerCase()}`;
}

/** The number by which animations and connectors name an element; null for the child of a group. */
export function elementShapeId({ anchor }: SlideElement): number | null {
  const id = ownAttribute(elementXml(anchor.originalXml, "p:cNvPr"), "id") ?? "";
  return /^\d+$/.test(id) ? Number(id) : null;
}

/** The numbers of all elements in some XML. */
export function shapeIdsIn(xml: string): Set<string> {
  return new Set(
    Array.from(xml.matchAll(/:cNvPr\s(?:[^>]*?\s)?id=["'](\d+)/g), ([, id]) => id as string),
  );
}

/** The key from an element's number in the file. */
export function cNvPrKey(element: SlideElement): string | null {
  const id = element.anchor.originalXml === "" ? element.nvId : elementShapeId(element);
  return id === undefined || id === null ? null : `e_${id}`;
}

/** An element's key: from its creation id, else from its number. */
export function elementKey(element: SlideElement): string | null {
  return creationKey(element.anchor.originalXml) ?? cNvPrKey(element);
}

/** `elementKey` for the child of a group, whose XML is in the group's. */
export function childElementKey(group: GroupElement, child: SlideElement): string | null {
  return creationKey(groupChildSlice(group, child)?.xml ?? "") ?? elementKey(child);
}

/** Whether a reference is an element's model id or one of its two keys. */
export function matchesElementRef(element: SlideElement, ref: string): boolean {
  if (ref === element.id) return true;
  return ref.startsWith("e_") && (ref === elementKey(element) || ref === cNvPrKey(element));
}

/** The first element of a slide that a reference names, in any form. */
export function findElementByRef(slide: SlideModel, ref: string): SlideElement | undefined {
  return slide.elements.find(element => matchesElementRef(element, ref));
}

/** The direct child of a group that a reference names, in any form. */
export function findChildByRef(group: GroupElement, ref: string): SlideElement | undefined {
  return (
    group.children.find(child => matchesElementRef(child, ref)) ??
    group.children.find(child => childElementKey(group, child) === ref)
  );
}

/**
 * The key by which every copy of a deck knows an element of a slide, or a child of a group: its number, where no other
 * one has that. Creation ids are drawn at random, by each application and whenever an op is made again.
 */
export function sharedKey(element: SlideElement, among: SlideModel | GroupElement): string | null {
  const [find, key] =
    "children" in among
      ? [(ref: string) => findChildByRef(among, ref), childElementKey(among, element)]
      : [(ref: string) => findElementByRef(among, ref), elementKey(element)];
  const number = cNvPrKey(element);
  return number && find(number) === element ? number : key;
}

/** A slide's key: "s_12" for the part slide12.xml, wherever the slide stands. */
export function slideKey({ path }: Pick<SlideModel, "path">): string {
  return `s_${/slide(\d+)\.xml$/.exec(path)?.[1] ?? path.replace(/[^a-z\d]/gi, "_")}`;
}
