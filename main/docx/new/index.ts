import { strToU8, type Zippable, zipSync } from "fflate";
import {
  contentTypes,
  declared,
  footnotesXml,
  numberingXml,
  packageRelations,
  type Relation,
  relationsXml,
  stylesXml,
  xmlHead,
} from "./parts.ts";

/** The text of a new document, and what it needs of the other parts. */
export interface NewBody {
  readonly xml: string;
  readonly relations: readonly Relation[];
  readonly media: readonly { bytes: Uint8Array; format: string }[];
  readonly numberedLists: readonly { start: number; level: number }[];
  readonly footnotes: readonly string[];
}

const blank: NewBody = {
  xml: "<w:p/>",
  relations: [],
  media: [],
  numberedLists: [],
  footnotes: [],
};

/** A DOCX on A4 paper with our styles; without a body, a blank one. */
export function newDocx(body = blank): Uint8Array<ArrayBuffer> {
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
    "word/document.xml": `${xmlHead}<w:document ${declared("w", "r")}><w:body>${body.xml}${page}</w:body></w:document>`,
    "word/_rels/document.xml.rels": relationsXml(relations),
    "word/styles.xml": stylesXml,
    "word/numbering.xml": numberingXml(body.numberedLists),
    "word/footnotes.xml": footnotesXml(body.footnotes),
    // A part knows only its own: the notes may have links and pictures too.
    "word/_rels/footnotes.xml.rels": relationsXml(body.relations),
  };
  const files: Zippable = {};
  for (const [name, xml] of Object.entries(parts)) files[name] = strToU8(xml);
  for (const [index, { bytes, format }] of body.media.entries()) {
    files[`word/media/image${index + 1}.${format}`] = [bytes, { level: 0 }];
  }
  return zipSync(files) as Uint8Array<ArrayBuffer>;
}
