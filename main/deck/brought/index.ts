/**
 * What an op brings along from somebody else's deck, held to a list of what may come: a copy can hold anything, from a
 * button that starts a program to a picture that calls a stranger. What is not on the list is left out, and the words
 * and their look stay. All members of a room get the same of it, the author too.
 */
import { isWebAddress } from "../../common/allowed-url.ts";
import { isRecord, recordOf, recordsOf, stringOf } from "../../common/loose-values.ts";
import { xmlElement } from "../../common/xml/patch.ts";
import { elementsOf, tryParseXml } from "../../common/xml/tree.ts";
import type { EditOp } from "../ops/index.ts";
import { relsPathOf } from "../reader/index.ts";
import { NAMESPACES, XML_DECLARATION } from "../writers/index.ts";
import { type Around, heldOldDrawing, heldXml } from "./drawings.ts";
import { MEDIA, mayLeadOut, mayLeadTo, PARTS } from "./list.ts";
import { isHeldObject, isHeldPackage } from "./objects.ts";
import { leadOf, type Own } from "./own.ts";

export { noteFile, openedOwn, ownOf } from "./own.ts";
export type { Own };

type Loose = Record<string, unknown>;

/** The op as everybody makes it in a deck with that file. */
export function asMayCome(op: EditOp, own: Own): EditOp {
  if (!isRecord(op)) return op;
  if (op.op === "pasteElements")
    return { ...op, items: recordsOf(op.items).flatMap(item => heldItem(item, own)) };
  if (op.op === "pasteSlide" && isRecord(op.bundle)) {
    const { chain } = op.bundle;
    const held = isRecord(chain) && { chain: heldTree(chain, own) };
    return { ...op, bundle: { ...heldSlide(op.bundle, own), ...held } };
  }
  if (op.op === "putSlidesBack")
    return { ...op, slides: recordsOf(op.slides).map(slide => heldSlide(slide, own)) };
  if (op.op === "insertSlidePptx" && isRecord(op.source))
    return { ...op, source: heldSlide(op.source, own) };
  return withHeldLinks(op, own) as EditOp;
}

function heldItem(item: Loose, own: Own): Loose[] {
  const tree = heldTree(item, own);
  const rels = heldRels(item.rels, tree.parts, own);
  const around = { rels: new Map(rels.map(rel => [rel.rid, outsideOf(rel)])), own };
  const xml = heldXml(stringOf(item.xml), around, { isPiece: true });
  return xml === undefined ? [] : [{ ...tree, rels, xml }];
}

function heldSlide(slide: Loose, own: Own): Loose {
  const tree = heldTree(slide, own);
  const media = recordsOf(slide.media).map(({ path }) => [path, true]);
  const rels = heldRels(slide.rels, { ...tree.parts, ...Object.fromEntries(media) }, own);
  const around = { rels: new Map(rels.map(rel => [rel.id, outsideOf(rel)])), own };
  return { ...tree, rels, slideXml: heldXml(stringOf(slide.slideXml), around) };
}

/** The lead of a relationship that goes out of the deck. */
const outsideOf = ({ type, target, external, targetMode }: Loose) =>
  external === true || targetMode === "External"
    ? leadOf(stringOf(type), stringOf(target))
    : undefined;

/** The relationships that may come, of which those to parts of the deck lead to one that comes along too. */
function heldRels(rels: unknown, parts: Loose, own: Own): Loose[] {
  return recordsOf(rels).filter(rel => {
    if (rel.isThere === true) return true;
    const [type, target] = [stringOf(rel.type), stringOf(rel.target)];
    const outside = outsideOf(rel);
    if (outside !== undefined) return mayLeadOut(type, target) || own.has(outside);
    const isOfDeck = /\/slide(Layout)?$/.test(type);
    // What was left out must not be taken for a part of the deck that happens to have its name.
    return mayLeadTo(type) && (isOfDeck || Object.hasOwn(parts, target));
  });
}

function heldTree(tree: Loose, own: Own): Loose & { readonly parts: Loose } {
  const { parts, contentTypes } = {
    parts: recordOf(tree.parts),
    contentTypes: recordOf(tree.contentTypes),
  };
  const held: Loose = {};
  for (const [path, base64] of Object.entries(parts)) {
    if (path.endsWith(".rels")) continue;
    const type =
      contentTypes[path] ?? contentTypes[/\.(\w+)$/.exec(path)?.[1]?.toLowerCase() ?? ""];
    const list = heldRelsPart(stringOf(parts[relsPathOf(path)]), own);
    const part = heldPart(stringOf(type), stringOf(base64), { rels: list.rels, own });
    if (part === undefined) continue;
    held[path] = part;
    if (list.part) held[relsPathOf(path)] = list.part;
  }
  return { ...tree, parts: held, contentTypes };
}

function heldPart(type: string, base64: string, around: Around): string | undefined {
  if (MEDIA.test(type)) return base64;
  const data = Buffer.from(base64, "base64");
  const kind = PARTS.get(type);
  if (!kind) return undefined;
  if (around.own.holds(data)) return base64;
  if (kind === "object") return isHeldObject(data) ? base64 : undefined;
  if (kind === "package") return isHeldPackage(data) ? base64 : undefined;
  const text = textOf(data);
  const held = kind === "xml" ? heldXml(text, around) : heldOldDrawing(text);
  if (held === text) return base64;
  return held && Buffer.from(XML_DECLARATION + held).toString("base64");
}

/** Some programs write parts of their own in UTF-16. */
const textOf = (data: Buffer) =>
  new TextDecoder(data[0] === 0xff && data[1] === 0xfe ? "utf-16le" : "utf-8").decode(data);

/** A part's list of relationships with those that may come, and these by their ids. */
function heldRelsPart(base64: string, own: Own): { part?: string; rels: Around["rels"] } {
  const text = Buffer.from(base64, "base64").toString();
  const all = elementsOf(tryParseXml(text)).map(({ attributes }) => attributes);
  const leads = ({ Type, Target, TargetMode }: (typeof all)[number]) =>
    outsideOf({ type: Type, target: Target, targetMode: TargetMode });
  const held = all.filter(rel => {
    const { Type = "", Target = "" } = rel;
    const outside = leads(rel);
    return outside === undefined ? mayLeadTo(Type) : mayLeadOut(Type, Target) || own.has(outside);
  });
  const rels = new Map(held.map(rel => [rel.Id, leads(rel)]));
  if (held.length === 0) return { rels };
  const isPlain = held.length === all.length && !/<!|<\?(?!xml )/.test(text);
  const list = () =>
    xmlElement(
      "Relationships",
      { xmlns: NAMESPACES.relationships },
      held.map(rel => xmlElement("Relationship", rel)).join(""),
    );
  return {
    rels,
    part: isPlain ? base64 : Buffer.from(XML_DECLARATION + list()).toString("base64"),
  };
}

/** Links on words and elements lead to the web, to a slide or where the file does; the words stay without any other. */
function withHeldLinks(value: unknown, own: Own): unknown {
  if (Array.isArray(value)) return value.map(one => withHeldLinks(one, own));
  if (!isRecord(value) || value instanceof Uint8Array) return value;
  const mayLink = (target: string) => isWebAddress(target) || own.has(leadOf("hyperlink", target));
  if (value.kind === "url" && !mayLink(stringOf(value.url))) return null;
  const isHeld = ([name, field]: [string, unknown]) =>
    name !== "hyperlink" || mayLink(stringOf(field)) || /^slide:\d+$/.test(stringOf(field));
  const fields = Object.entries(value).filter(isHeld);
  return Object.fromEntries(fields.map(([name, field]) => [name, withHeldLinks(field, own)]));
}
