/*
 * Reads every header and footer part that the main part's relationships name, then picks the ones
 * that speak for the whole document. Parts are first gathered by relationship id; the references
 * in the document's XML then lead from a slot (default, first or even) to an id and so to a part.
 * The default slots are spread over flat fields, the others become summaries, and all parts are
 * also handed out by id.
 */
import type { DocxReadContext } from "../context.ts";
import {
  type DocxDocument,
  type DocxHeaderFooter,
  type HeaderFooterContent,
  pageNumberMarker,
} from "../model/index.ts";
import { readDocxRelationships, relPartPath } from "../package/relationships.ts";
import { tryParseXml } from "../xml/nodes.ts";
import {
  attributeIn,
  elementsIn,
  hasTag,
  rawAttribute,
  tagsOf,
  withoutFallbacks,
} from "../xml/raw.ts";
import { plainTextOfXml } from "../xml/raw-text.ts";
import { defined, some } from "../xml/values.ts";
import { resolveFields } from "./fields.ts";
import { readHeaderFooterImages } from "./images.ts";
import { readHeaderFooterParas } from "./lines.ts";

type Kind = "header" | "footer";

/** What a reference may be called to serve for each slot, best first. */
const slotTypes = { default: ["default", "odd", undefined], first: ["first"], even: ["even"] };

/** All that the model says of headers and footers. For each slot, the first section that has one speaks for the document. */
export async function readHeadersAndFooters(documentXml: string, context: DocxReadContext) {
  const references = tagsOf(documentXml, "w:headerReference|w:footerReference");
  const parts = new Map<string, DocxHeaderFooter>();
  for (const [id, { type }] of context.rels) {
    // Only the end of the type is tested, so the Transitional and the Strict form of the
    // relationship type both match.
    const path = /\/(?:header|footer)$/.test(type) && relPartPath(context.rels, id);
    const part =
      path &&
      (await context.zip.readOnce("header", path, () => readHeaderFooterPart(path, context)));
    if (part) parts.set(id, part);
  }
  const slot = (kind: Kind, name: keyof typeof slotTypes) => {
    const ofKind = references.filter(tag => tag.startsWith(`<w:${kind}`));
    // The order of `slotTypes` counts before the order in the document: a "default" reference in
    // section two beats an "odd" one in section one. Among equal types the first wins, and if its
    // part could not be read no later one is tried.
    const [reference = ""] = slotTypes[name].flatMap(type =>
      ofKind.filter(tag => rawAttribute(tag, "w:type") === type),
    );
    return parts.get(rawAttribute(reference, "r:id") ?? "");
  };
  const summary = (part: DocxHeaderFooter | undefined) => (part ? contentOf(part) : null);
  const header = slot("header", "default");
  const footer = slot("footer", "default");
  return {
    watermarkText: header?.watermark ?? null,
    headerText: header?.text ?? null,
    headerParas: header?.paras ?? null,
    footerParas: footer?.paras ?? null,
    headerImages: header?.images ?? null,
    footerImages: footer?.images ?? null,
    footerText: footer?.text ?? null,
    footerHasPageNumber: footer?.hasPageNumber ?? false,
    headerHasPageNumber: header?.hasPageNumber ?? false,
    headerFirst: summary(slot("header", "first")),
    footerFirst: summary(slot("footer", "first")),
    headerEven: summary(slot("header", "even")),
    footerEven: summary(slot("footer", "even")),
    // The slots share their lines with these.
    hfParts: new Map([...parts].map(([id, part]) => [id, contentOf(part)])),
  } satisfies Partial<DocxDocument>;
}

/**
 * The copy is shallow: `paras` and `images` remain the same arrays as in the part, so a change
 * made through one holder shows in the others.
 */
function contentOf({ watermark, ...content }: DocxHeaderFooter): HeaderFooterContent {
  return content;
}

async function readHeaderFooterPart(
  path: string,
  { zip, pictures, styles, themeColors }: DocxReadContext,
): Promise<DocxHeaderFooter | undefined> {
  const written = await zip.text(path);
  if (written === undefined) return undefined;
  const xml = withoutFallbacks(written);
  // Relationship ids count within one part, so pictures need this part's own relationships and not
  // those in the context. They are read only when the XML mentions a picture.
  const ownRels = hasTag(xml, "a:blip|v:imagedata")
    ? await readDocxRelationships(zip, path)
    : new Map();
  const mediaByRid = new Map<string, string>();
  // Only tables are passed on, as pictures elsewhere go into `images`. This must finish before the
  // paragraphs are read, because their runs look pictures up in `mediaByRid`.
  await pictures.addMediaForXml(ownRels, elementsIn(xml, "w:tbl").join(""), mediaByRid);
  const resolved = resolveFields(xml);
  const root = tryParseXml(resolved);
  const xmlSpacePreserve = root?.attributes["xml:space"] === "preserve";
  // Taken from the resolved text and not from the tree, so it does not depend on `root`. Resolving
  // comes first because `hasPageNumber` looks for the marker in this text.
  const text = plainTextOfXml(resolved);
  // The watermark is sought in the XML as written, so one that stands only in a fallback is still
  // found.
  return defined({
    text,
    hasPageNumber: text.includes(pageNumberMarker),
    watermark: attributeIn(written, "v:textpath", "string") || null,
    paras: readHeaderFooterParas(root, {
      styles,
      themeColors,
      mediaByRid,
      xmlSpacePreserve,
      rels: new Map(),
      knownRunProperties: new Map(),
    }),
    images: some(await readHeaderFooterImages(xml, ownRels, pictures)),
  });
}
