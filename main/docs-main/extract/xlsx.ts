/** A workbook's cells as they are stored. Its large parts are scanned: their trees would not fit into memory. */

import { readZip } from "../../common/archive/zip.ts";
import { attributeOf, decodeXml, nextTag, type XmlTag } from "../../common/xml/tags.ts";
import { elementsOf, parseXml, textContent } from "../../common/xml/tree.ts";

const MAX_COLUMNS = 16_384;
/** The gaps before far cells make far more text than the file holds. */
const MAX_CHARS = 256 * 1024 ** 2;
/** A whole sheet may be longer than a text can be. */
const PIECE_BYTES = 4 * 1024 ** 2;

/** Each sheet under its name, a line for each row. */
export async function xlsxToText(bytes: Uint8Array): Promise<string> {
  const parts = await readZip(bytes);
  const text = (path: string) => new TextDecoder().decode(parts.get(path));
  const children = (path: string) => (text(path) ? elementsOf(parseXml(text(path))) : []);
  if (!parts.has("xl/workbook.xml")) throw new Error("Invalid xlsx: missing xl/workbook.xml");

  const targets = new Map(
    children("xl/_rels/workbook.xml.rels").map(({ attributes: { Id = "", Target = "" } }) => {
      const target = Target.trim();
      return [Id.trim(), target.startsWith("/") ? target.slice(1) : `xl/${target}`];
    }),
  );
  const shared = sharedStrings(text("xl/sharedStrings.xml"));
  const sheets = children("xl/workbook.xml").find(({ name }) => localName(name) === "sheets");
  let length = 0;
  const counted = (row: string) => {
    length += row.length;
    if (length > MAX_CHARS) throw new Error("The workbook holds too much text to be read.");
    return row;
  };
  return elementsOf(sheets)
    .flatMap(({ attributes }) => {
      const id = Object.entries(attributes).find(([name]) => name.endsWith(":id"))?.[1] ?? "";
      const part = parts.get(targets.get(id.trim()) ?? "");
      if (!part?.length) return [];
      const rows = wholeRows(part).flatMap(xml => rowsIn(xml, shared).map(counted));
      return [`# ${attributes.name?.trim() ?? ""}`, ...rows].join("\n");
    })
    .join("\n\n");
}

function* wholeRows(part: Uint8Array): Generator<string> {
  const bytes = Buffer.from(part.buffer, part.byteOffset, part.length);
  for (let start = 0; start < bytes.length; ) {
    const cut = bytes.indexOf("<row ", start + PIECE_BYTES);
    const end = cut === -1 ? bytes.length : cut;
    yield bytes.toString("utf8", start, end);
    start = end;
  }
}

function sharedStrings(xml: string): string[] {
  const strings: string[] = [];
  for (let tag = nextTag(xml); tag; tag = nextTag(xml, tag.end)) {
    if (localName(tag.name) !== "si") continue;
    const { text, last } = contentOf(xml, tag, "t");
    strings.push(text);
    tag = last;
  }
  return strings;
}

function* rowsIn(xml: string, shared: readonly string[]): Generator<string> {
  let cells: string[] = [];
  for (let tag = nextTag(xml); tag; tag = nextTag(xml, tag.end)) {
    const name = localName(tag.name);
    if (name === "row" && tag.kind !== "open") {
      yield cells.join(" | ");
      cells = [];
    } else if (name === "c") {
      const type = attributeOf(xml, tag, "t")?.trim();
      const column = columnOf(attributeOf(xml, tag, "r")?.trim() ?? "") ?? cells.length;
      const { text, last } = contentOf(xml, tag, type === "inlineStr" ? "t" : "v");
      if (column < MAX_COLUMNS) cells[column] = cellText(type, text, shared);
      tag = last;
    } else if (name === "sheetData" && tag.kind !== "open") break;
  }
}

function cellText(type: string | undefined, stored: string, shared: readonly string[]): string {
  if (type === "s") return shared[Number.parseInt(stored, 10)] ?? "";
  if (type === "b") return stored.trim() === "1" ? "TRUE" : "FALSE";
  return stored;
}

/** From 0; nothing for a reference without letters. */
function columnOf(reference: string): number | undefined {
  let number = 0;
  for (const letter of reference) {
    if (letter < "A" || letter > "Z") break;
    number = number * 26 + letter.charCodeAt(0) - 64;
  }
  return number ? number - 1 : undefined;
}

/** The text of the elements of one name inside an element, without hints of pronunciation; and its last tag. */
function contentOf(xml: string, first: XmlTag, wanted: string): { text: string; last: XmlTag } {
  let text = "";
  let last = first;
  let isHint = false;
  while (first.kind === "open" && !(last.kind === "close" && last.name === first.name)) {
    const tag = nextTag(xml, last.end);
    if (!tag) throw new Error("Invalid xlsx: a part ends in the middle of a cell");
    const name = localName(tag.name);
    if (name === "rPh") isHint = tag.kind === "open";
    if (name === wanted && tag.kind === "close" && !isHint) {
      text += characterData(xml.slice(last.end, tag.start));
    }
    last = tag;
  }
  return { text, last };
}

function characterData(raw: string): string {
  return /[<\r]/.test(raw) ? textContent(parseXml(`<t>${raw}</t>`)) : decodeXml(raw);
}

function localName(name: string): string {
  return name.slice(name.indexOf(":") + 1);
}
