/**
 * What a text may have others do: a reader that computes a field can start a program, and one that meets an address can
 * call a stranger. The page makes none of that, and what a file has stays; all else has come from somebody in the room,
 * and is held to a list of what may come.
 */
import { saxParser } from "#sax-parser";
import { mayBeCopied } from "../allowed-url.ts";
import { attempt } from "../attempt.ts";
import { editSpans, withAttributes } from "./patch.ts";

interface Found {
  readonly start: number;
  readonly end: number;
}
interface Field {
  /** All that stands in it, and what is left for a reader who takes or refuses the tracked changes. */
  readonly codes: [all: string, taken: string, refused: string];
  readonly parts: Found[];
  /** Which version of the text it stands in, where there are several for different programs. */
  readonly version: number;
  isWhole: boolean;
  hasCode: boolean;
}
/** A tag with attributes that lead somewhere, by their names. */
interface Leading extends Found {
  readonly addresses: Readonly<Record<string, string>>;
}
interface Orders {
  readonly fields: readonly Field[];
  readonly leading: readonly Leading[];
}

/** Fields that tell of their document, its reader or the day, or hold what the reader types. */
const FIELDS =
  "ADDIN ADVANCE AUTHOR AUTONUM AUTONUMLGL AUTONUMOUT BIBLIOGRAPHY CITATION COMMENTS COMPARE CREATEDATE DATE " +
  "DOCPROPERTY DOCVARIABLE EDITTIME EMBED EQ FILENAME FILESIZE FORMCHECKBOX FORMDROPDOWN FORMTEXT IF INDEX KEYWORDS " +
  "LASTSAVEDBY LISTNUM MERGEFIELD MERGEREC MERGESEQ NEXT NEXTIF NOTEREF NUMCHARS NUMPAGES NUMWORDS PAGE PAGEREF " +
  "PRINTDATE QUOTE REF REVNUM SAVEDATE SECTION SECTIONPAGES SEQ SET SKIPIF STYLEREF SUBJECT SYMBOL TA TC TIME TITLE TOA " +
  "TOC USERADDRESS USERINITIALS USERNAME XE";
const LISTED = new RegExp(
  String.raw`^\s*(?:$|=|(?:${FIELDS.replaceAll(" ", "|")})(?=[\s\\"]|$))`,
  "i",
);

/** Whether a link leads to the web, to a place in its document or to another document. */
export const mayLeadTo = (href: string): boolean => mayBeCopied(href) || href.startsWith("#");

/** What another field says stands in a code as \0: nobody knows it before it is computed. */
function mayCome(code: string): boolean {
  const [first = "", ...others] = code.match(/"[^"]*"?|[^\s"]+/g) ?? [];
  if (first.toUpperCase() !== "HYPERLINK") return LISTED.test(code);
  const isSaid = (i: number) => /^\\[lot]$/i.test(others[i - 1] ?? "");
  const targets = others.filter((word, i) => !/^\\[a-z]$/i.test(word) && !isSaid(i));
  return !code.includes("\0") && targets.every(target => mayLeadTo(target.replaceAll('"', "")));
}

/** Attributes that hold words, or only name a kind. An address in any other one is followed. */
const WORDS = new Set(
  "uri prefixMappings descr title name val style alt id author initials anchor tooltip string instr gfxdata".split(
    " ",
  ),
);
const ADDRESS = /^\s*[a-z][\w+.-]+:|[\\/]{2}|</i;
/** These hold nothing else, also where it looks like a word. */
const ADDRESSES = /^(?:alt)?href$|^src$/i;
/** A text without any of these has neither. */
const SUSPECT =
  /<w:(?:fld|instr|delInstr)|&#|:\/\/|\\[\\/]|\/\\|(?:href|src)\s*=|=\s*["']\s*(?:\/\/|[a-z][\w+.-]+:(?!\/\/))/i;
/** It keeps what it shows, and computes nothing. */
const IDLE = " ADDIN ";

export const mayHoldOrders = (xml: string): boolean => SUSPECT.test(xml);

/** Saves of one file ask for the same text again and again. */
let known: { readonly xml: string; readonly orders: Orders } | undefined;

/** The XML without the orders that it did not have before. What fields show stays. */
export function withoutNewOrders(xml: string, before: string): string {
  const { fields, leading } = ordersIn(xml);
  const unlisted = fields.filter(({ codes, isWhole }) => !isWhole || !codes.every(mayCome));
  if (unlisted.length === 0 && leading.length === 0) return xml;
  if (known?.xml !== before) known = { xml: before, orders: ordersIn(before) };
  const { orders } = known;
  const codes = new Set(orders.fields.map(field => field.codes[0]));
  const addresses = new Set(orders.leading.flatMap(tag => Object.values(tag.addresses)));
  const edits = new Map<number, Found & { edit(part: string): string }>();
  for (const { start, end, ...tag } of leading) {
    const others = Object.entries(tag.addresses).filter(([, value]) => !addresses.has(value));
    const gone = Object.fromEntries(others.map(([name]) => [name, null]));
    edits.set(start, { start, end, edit: part => withAttributes(part, gone) });
  }
  for (const { parts } of unlisted.filter(field => !codes.has(field.codes[0])))
    for (const { start, end } of parts) edits.set(start, { start, end, edit: idle });
  const inOrder = [...edits.values()].sort((a, b) => a.start - b.start);
  return editSpans(xml, inOrder, (part, _, { edit }) => edit(part));
}

const idle = (part: string) =>
  part.startsWith("<w:fldSimple") ? withAttributes(part, { "w:instr": IDLE }) : "";

/** Programs see one of several versions. */
const VERSION = /^(?:Choice|Fallback)$/;
const localName = (name: string) => name.slice(name.indexOf(":") + 1);
const SAYING = new Set(["instrText", "delInstrText", "t", "delText"]);

/** As readers have them: whatever stands between two letters of a code, they are one word. */
function ordersIn(xml: string): Orders {
  const fields: Field[] = [];
  const open: Field[] = [];
  const leading: Leading[] = [];
  const above: { readonly name: string; readonly start: number; readonly type?: string }[] = [];
  const versions = [0];
  let count = 0;
  const isWithin = (...names: string[]) => above.some(({ name }) => names.includes(name));
  const begin = (code = ""): Field => {
    const field: Field = {
      codes: [code, code, code],
      parts: [],
      version: versions.at(-1) ?? 0,
      isWhole: true,
      hasCode: false,
    };
    fields.push(field);
    return field;
  };
  const say = (field: Field | undefined, text: string) => {
    if (!field || field.hasCode) return;
    const isDeleted = isWithin("del", "moveFrom", "delInstrText", "delText");
    const isNew = isWithin("ins", "moveTo");
    field.codes[0] += text;
    if (!isDeleted) field.codes[1] += text;
    if (!isNew) field.codes[2] += text;
    field.isWhole &&= field.version === versions.at(-1);
  };

  const parser = new (saxParser())({ xmlns: false, position: false });
  parser.on("opentag", tag => {
    const end = parser.position;
    const start = xml.lastIndexOf("<", end - 1);
    const name = localName(tag.name);
    const attributes = Object.entries(tag.attributes as Record<string, string>);
    const saidIn = (wanted: string) => attributes.find(([name]) => localName(name) === wanted)?.[1];
    const type = name === "fldChar" ? saidIn("fldCharType") : undefined;
    above.push({ name, start, type });
    if (VERSION.test(name)) versions.push(++count);
    const addresses = attributes.filter(
      ([name, value]) =>
        !/^xmlns\b/.test(name) &&
        !WORDS.has(localName(name)) &&
        (ADDRESS.test(value) || (ADDRESSES.test(localName(name)) && !/^(?:#|$)/.test(value))),
    );
    if (addresses.length > 0)
      leading.push({ start, end, addresses: Object.fromEntries(addresses) });
    if (name === "fldSimple") begin(saidIn("instr")).parts.push({ start, end });
    if (type === "begin") {
      // What is computed in a code, nobody can tell beforehand.
      say(open.at(-1), "\0");
      open.push(begin());
    }
    const field = open.at(-1);
    if (!field || !type) return;
    field.isWhole &&= field.version === versions.at(-1);
    if (type === "separate") field.hasCode = true;
  });
  const hear = (text: string) => {
    if (SAYING.has(above.at(-1)?.name ?? "")) say(open.at(-1), text);
  };
  parser.on("text", hear);
  parser.on("cdata", hear);
  parser.on("closetag", () => {
    const { name = "", start = 0, type } = above.pop() ?? {};
    if (VERSION.test(name)) versions.pop();
    if (/^(?:fldChar|(?:delI|i)nstrText)$/.test(name))
      open.at(-1)?.parts.push({ start, end: parser.position });
    if (type === "end") open.pop();
  });
  // What is torn is not saved, unless the file was.
  attempt(() => parser.write(xml).close());
  return { fields, leading };
}
