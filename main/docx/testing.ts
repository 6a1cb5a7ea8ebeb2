/** Small documents for tests and benchmarks. */
import { openZip, writeZip } from "../common/archive/zip.ts";
import type { DocxBlock, DocxDocument } from "./model/index.ts";
import { namespaces } from "./package/namespaces.ts";
import { type DocxReadOptions, readDocx } from "./read.ts";

/**
 * The files of a package by their path. Strings are written as UTF-8, bytes as they are.
 */
export type Parts = Readonly<Record<string, string | Uint8Array>>;

/** A WordprocessingML element: `w("jc", 'val="center"')`. Every attribute gets the prefix too. */
export function w(name: string, attributes = "", ...content: string[]): string {
  // Only a name right after a space or at the start, and followed by `="`, gets the prefix. Spaces
  // inside a value do no harm, and a name that has a prefix already, such as `r:id` after a space,
  // is left alone.
  const tag = `w:${name}${attributes.replace(/(?:^| )(\w+=")/g, " w:$1")}`;
  // The number of content strings decides, not their length: one empty string still gives an
  // opening and a closing tag.
  return content.length > 0 ? `<${tag}>${content.join("")}</w:${name}>` : `<${tag}/>`;
}

export const val = (name: string, value: string | number) => w(name, `val="${value}"`);
/**
 * The empty string at the end makes sure that an element without children is written as a pair of
 * tags, not as a self-closing one.
 */
export const within =
  (name: string) =>
  (...content: string[]) =>
    w(name, "", ...content, "");
export const p = within("p");
export const pPr = within("pPr");
export const r = within("r");
export const rPr = within("rPr");
export const tr = within("tr");
export const tc = within("tc");
export const tbl = within("tbl");
/**
 * Spaces at either end of the text are kept by `xml:space`. The text is put in as it stands, so
 * `&` and `<` must come escaped.
 */
export const t = (text: string) => `<w:t xml:space="preserve">${text}</w:t>`;

/** A run of text, with those properties. */
export const say = (text: string, ...properties: string[]) =>
  r(properties.length > 0 ? rPr(...properties) : "", t(text));

/**
 * Each mark of a field sits in a run of its own, as does the instruction.
 */
export const edge = (type: "begin" | "separate" | "end") =>
  r(w("fldChar", `fldCharType="${type}"`));
export const instruction = (text: string) => r(w("instrText", "", text));
/**
 * The results must be whole runs, such as those of `say`, because they stand beside the marker
 * runs and not inside one.
 */
export const field = (code: string, ...result: string[]) =>
  edge("begin") + instruction(code) + edge("separate") + result.join("") + edge("end");
/**
 * Deleted text needs `w:delText` in place of `w:t`, so `say` cannot be used here.
 */
export const deleted = (text: string) => w("del", 'author="Lan"', r(w("delText", "", text)));
export const style = (type: string, id: string, ...content: string[]) =>
  w("style", `type="${type}" styleId="${id}"`, ...content);

/** A run with a drawing of 100 by 50 pixels; with the content of an anchor it floats. */
export function drawing(graphic: string, anchor?: string, attributes = ""): string {
  // Only a missing `anchor` makes the drawing inline; an empty string makes it float with no
  // position given.
  const name = anchor === undefined ? "wp:inline" : "wp:anchor";
  // A pixel is 9525 units at 96 dpi: 952500 / 9525 = 100 wide and 476250 / 9525 = 50 high.
  const content = `${anchor ?? ""}<wp:extent cx="952500" cy="476250"/><a:graphic>${graphic}</a:graphic>`;
  return r(`<w:drawing><${name} ${attributes}>${content}</${name}></w:drawing>`);
}

export const frame = (cx: number, cy: number, attributes = "", x = 0, y = 0) =>
  `<a:xfrm ${attributes}><a:off x="${x}" y="${y}"/><a:ext cx="${cx}" cy="${cy}"/></a:xfrm>`;
/**
 * The default id is the relationship that `smallDocx` puts into its package, so the picture
 * resolves without further parts.
 */
export const picture = (id = "png", properties = "") =>
  `<pic:pic><pic:blipFill><a:blip r:embed="${id}"/></pic:blipFill><pic:spPr>${properties}</pic:spPr></pic:pic>`;
export const shape = (properties: string, rest = "") =>
  `<wps:wsp><wps:spPr>${properties}</wps:spPr>${rest}</wps:wsp>`;
export const textBox = (...content: string[]) =>
  shape("", `<wps:txbx>${w("txbxContent", "", ...content)}</wps:txbx>`);

export function relationships(
  ...entries: (readonly [id: string, type: string, target: string, mode?: string])[]
): string {
  // `type` is the short last part, such as "image", and is joined to the namespace. `TargetMode`
  // is written only when a mode is given.
  const lines = entries.map(
    ([id, type, target, mode]) =>
      `<Relationship Id="${id}" Type="${namespaces.r}/${type}" Target="${target}"${mode ? ` TargetMode="${mode}"` : ""}/>`,
  );
  return `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${lines.join("")}</Relationships>`;
}

/** The picture that every small document has under the relationship "png". */
export const pngUrl = "data:image/png;base64,UE5H";

export function zipOf(parts: Parts): Promise<Uint8Array> {
  return writeZip(
    Object.entries(parts).map(
      ([path, data]) =>
        [path, typeof data === "string" ? new TextEncoder().encode(data) : data] as const,
    ),
  );
}

/** A package with that body. `related` are further relationships of its main part. */
export function smallDocx(
  body: string,
  parts: Parts = {},
  ...related: Parameters<typeof relationships>
): Promise<Uint8Array> {
  // `parts` is spread last, so an entry with the same path replaces the default. Own relationships
  // given that way also drop the "png" one, while those in `related` are added to it.
  return zipOf({
    "word/document.xml": `<w:document xmlns:w="${namespaces.w}"><w:body>${body}</w:body></w:document>`,
    "word/_rels/document.xml.rels": relationships(["png", "image", "media/1.png"], ...related),
    "word/media/1.png": "PNG",
    "[Content_Types].xml": "<Types></Types>",
    ...parts,
  });
}

export function readBytes(
  bytes: Uint8Array,
  options: Partial<DocxReadOptions> = {},
): Promise<DocxDocument> {
  // Options come after the default `openArchive`, so a caller can put another in its place.
  return readDocx(bytes, { openArchive: openZip, ...options });
}

export async function read(...what: Parameters<typeof smallDocx>): Promise<DocxDocument> {
  return readBytes(await smallDocx(...what));
}

/**
 * The body must give at least one block, since the cast hides an empty result.
 */
export async function firstBlock(...what: Parameters<typeof smallDocx>): Promise<DocxBlock> {
  return (await read(...what)).blocks[0] as DocxBlock;
}
