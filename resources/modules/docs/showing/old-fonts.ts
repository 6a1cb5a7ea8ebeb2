/*
 * Gathers texts by font name, first the fonts used in header and footer parts and then those of
 * the text nodes in the body, and returns the names that fontForWords knows and whose texts
 * isWrittenToday does not accept.
 */
import type { Node } from "prosemirror-model";
import { fontForWords, isWrittenToday } from "../../../../main/common/fonts/vietnamese-fonts.ts";
import { rPrOf } from "../model/schema.ts";
import type { Looks } from "./looks.ts";

const edgeOfPages = /^word\/(?:header|footer)\d*\.xml$/;
const namedFont = /w:ascii="([^"]+)"/g;

/** The fonts from before Unicode for which the texts of a document, and of the edges of its pages, are coded. */
export async function oldFontsIn(doc: Node, looks: Looks): Promise<string[]> {
  const { zip } = looks.source.context;
  const edges = await Promise.all(
    zip.paths.filter(path => edgeOfPages.test(path)).map(path => zip.text(path).catch(() => "")),
  );
  const texts = new Map<string, string[]>();
  // Letters in a header or footer may name no font and then take the default one.
  if (edges.length) texts.set(looks.font("", ""), []);
  // This must run before the body is walked, since set would replace texts already gathered with
  // an empty list.
  for (const xml of edges)
    for (const [, name = ""] of xml?.matchAll(namedFont) ?? []) texts.set(name, []);
  doc.descendants((node, _, parent) => {
    if (!node.isText || !parent) return;
    const font = looks.font(parent.attrs.pPr ?? "", rPrOf(node.marks));
    if (fontForWords(font)) texts.getOrInsert(font, []).push(node.text ?? "");
  });
  return [...texts.keys()].filter(
    font => fontForWords(font) && !isWrittenToday(texts.get(font) ?? []),
  );
}
