import { strToU8, type Zippable, zipSync } from "fflate";
import { parseMarkdown } from "../parse.ts";
import { bodyOf, type Picture } from "./body.ts";
import {
  contentTypes,
  footnotesXml,
  numberingXml,
  packageRelations,
  relationsXml,
  stylesXml,
} from "./parts.ts";
import { namespaces, xmlHead } from "./xml.ts";

/** A Markdown text as a Word file with its pictures, which are given by their references. */
export async function docxOf(
  text: string,
  pictures: ReadonlyMap<string, Picture>,
): Promise<Uint8Array<ArrayBuffer>> {
  const body = bodyOf(parseMarkdown(text), pictures);
  const page =
    '<w:sectPr><w:pgSz w:w="11906" w:h="16838"/><w:pgMar w:top="1440" w:right="1440" w:bottom="1440" w:left="1440" w:header="720" w:footer="720" w:gutter="0"/></w:sectPr>';
  const relations = [
    { id: "rId1", type: "styles", target: "styles.xml" },
    { id: "rId2", type: "numbering", target: "numbering.xml" },
    { id: "rId3", type: "footnotes", target: "footnotes.xml" },
    ...body.relations,
  ] as const;
  const parts = {
    "[Content_Types].xml": contentTypes,
    "_rels/.rels": packageRelations,
    "word/document.xml": `${xmlHead}<w:document ${namespaces}><w:body>${body.xml}${page}</w:body></w:document>`,
    "word/_rels/document.xml.rels": relationsXml(relations),
    "word/styles.xml": stylesXml,
    "word/numbering.xml": numberingXml(body.numberedLists),
    "word/footnotes.xml": footnotesXml(body.footnotes),
  };
  const files: Zippable = {};
  for (const [name, xml] of Object.entries(parts)) files[name] = strToU8(xml);
  for (const [index, { bytes, format }] of body.media.entries()) {
    files[`word/media/image${index + 1}.${format}`] = [bytes, { level: 0 }];
  }
  return zipSync(files) as Uint8Array<ArrayBuffer>;
}
