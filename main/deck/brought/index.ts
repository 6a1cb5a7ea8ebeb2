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
import { heldOldDrawing, heldXml } from "./drawings.ts";
import { MEDIA, mayLead, PARTS } from "./list.ts";
import { isHeldObject, isHeldPackage } from "./objects.ts";

type Loose = Record<string, unknown>;

/** The op as everybody makes it. */
export function asMayCome(op: EditOp): EditOp {
  if (!isRecord(op)) return op;
  if (op.op === "pasteElements") return { ...op, items: recordsOf(op.items).flatMap(heldItem) };
  if (op.op === "pasteSlide" && isRecord(op.bundle)) {
    const { chain } = op.bundle;
    const bundle = { ...heldSlide(op.bundle), ...(isRecord(chain) && { chain: heldTree(chain) }) };
    return { ...op, bundle };
  }
  if (op.op === "insertSlidePptx" && isRecord(op.source))
    return { ...op, source: heldSlide(op.source) };
  return withHeldLinks(op) as EditOp;
}

function heldItem(item: Loose): Loose[] {
  const tree = heldTree(item);
  const rels = heldRels(item.rels, tree.parts);
  const parts = rels.filter(rel => !leadsOut(rel));
  const xml = heldXml(stringOf(item.xml), new Set(parts.map(({ rid }) => rid)), { isPiece: true });
  return xml === undefined ? [] : [{ ...tree, rels, xml }];
}

function heldSlide(slide: Loose): Loose {
  const tree = heldTree(slide);
  const media = recordsOf(slide.media).map(({ path }) => [path, true]);
  const rels = heldRels(slide.rels, { ...tree.parts, ...Object.fromEntries(media) });
  return {
    ...tree,
    rels,
    slideXml: heldXml(
      stringOf(slide.slideXml),
      new Set(rels.filter(rel => !leadsOut(rel)).map(({ id }) => id)),
    ),
  };
}

const leadsOut = ({ external, targetMode }: Loose) =>
  external === true || targetMode === "External";

/** The relationships that may come, of which those to parts of the deck lead to one that comes along too. */
function heldRels(rels: unknown, parts: Loose): Loose[] {
  return recordsOf(rels).filter(rel => {
    const { type, target } = rel;
    const isExternal = leadsOut(rel);
    const isOfDeck = /\/slide(Layout)?$/.test(stringOf(type));
    // What was left out must not be taken for a part of the deck that happens to have its name.
    return (
      mayLead(stringOf(type), stringOf(target), isExternal) &&
      (isExternal || isOfDeck || Object.hasOwn(parts, stringOf(target)))
    );
  });
}

function heldTree(tree: Loose): Loose & { readonly parts: Loose } {
  const { parts, contentTypes } = {
    parts: recordOf(tree.parts),
    contentTypes: recordOf(tree.contentTypes),
  };
  const held: Loose = {};
  for (const [path, base64] of Object.entries(parts)) {
    if (path.endsWith(".rels")) continue;
    const type =
      contentTypes[path] ?? contentTypes[/\.(\w+)$/.exec(path)?.[1]?.toLowerCase() ?? ""];
    const rels = heldRelsPart(stringOf(parts[relsPathOf(path)]));
    const part = heldPart(stringOf(type), stringOf(base64), rels.ids);
    if (part === undefined) continue;
    held[path] = part;
    if (rels.part) held[relsPathOf(path)] = rels.part;
  }
  return { ...tree, parts: held, contentTypes };
}

function heldPart(type: string, base64: string, ids: ReadonlySet<string>): string | undefined {
  if (MEDIA.test(type)) return base64;
  const data = Buffer.from(base64, "base64");
  const kind = PARTS.get(type);
  if (kind === "object") return isHeldObject(data) ? base64 : undefined;
  if (kind === "package") return isHeldPackage(data) ? base64 : undefined;
  if (!kind) return undefined;
  const text = textOf(data);
  const held = kind === "xml" ? heldXml(text, ids) : heldOldDrawing(text);
  if (held === text) return base64;
  return held && Buffer.from(XML_DECLARATION + held).toString("base64");
}

/** Some programs write parts of their own in UTF-16. */
const textOf = (data: Buffer) =>
  new TextDecoder(data[0] === 0xff && data[1] === 0xfe ? "utf-16le" : "utf-8").decode(data);

/** A part's list of relationships with those that may come, and their ids. */
function heldRelsPart(base64: string): { part?: string; ids: Set<string> } {
  const text = Buffer.from(base64, "base64").toString();
  const all = elementsOf(tryParseXml(text)).map(({ attributes }) => attributes);
  const held = all.filter(({ Type = "", Target = "", TargetMode }) =>
    mayLead(Type, Target, TargetMode === "External"),
  );
  const ids = new Set(
    held.filter(({ TargetMode }) => TargetMode !== "External").map(({ Id = "" }) => Id),
  );
  if (held.length === 0) return { ids };
  const isPlain = held.length === all.length && !/<!|<\?(?!xml )/.test(text);
  const list = () =>
    xmlElement(
      "Relationships",
      { xmlns: NAMESPACES.relationships },
      held.map(rel => xmlElement("Relationship", rel)).join(""),
    );
  return { ids, part: isPlain ? base64 : Buffer.from(XML_DECLARATION + list()).toString("base64") };
}

/** Links on words and elements lead to the web or to a slide; the words stay without any other. */
function withHeldLinks(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withHeldLinks);
  if (!isRecord(value) || value instanceof Uint8Array) return value;
  if (value.kind === "url" && !isWebAddress(stringOf(value.url))) return null;
  const isHeld = ([name, field]: [string, unknown]) =>
    name !== "hyperlink" || isWebAddress(stringOf(field)) || /^slide:\d+$/.test(stringOf(field));
  const fields = Object.entries(value).filter(isHeld);
  return Object.fromEntries(fields.map(([name, field]) => [name, withHeldLinks(field)]));
}
