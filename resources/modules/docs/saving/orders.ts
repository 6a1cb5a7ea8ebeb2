/**
 * Fields that are orders: a reader that computes one starts a program, or fetches what it shows from another file. The
 * page makes none, and those that a file has stay; any other has come from somebody in the room.
 */
import { editSpans, ownAttribute, withAttributes } from "../../../../main/common/xml/patch.ts";
import { decodeXml } from "../../../../main/common/xml/tags.ts";

interface Field {
  code: string;
  /** What it shows, which is a part of the code of a field around it. */
  shown: string;
  hasCode: boolean;
  readonly parts: Found[];
}
interface Found {
  readonly start: number;
  readonly end: number;
}

const ORDER =
  /^\s*(?:DDE|DDEAUTO|LINK|INCLUDE|INCLUDETEXT|INCLUDEPICTURE|IMPORT|DATABASE|MACROBUTTON|RD|PRINT)\b/i;
/** The rest of a start tag; a value may hold a ">". */
const TAG = String.raw`\b(?:[^>"']|"[^"]*"|'[^']*')*?`;
/** Between the edges of a field ordinary text counts as code too. */
const PARTS = new RegExp(
  String.raw`<w:(fldChar|instrText|delInstrText|t)${TAG}(?:/>|>(.*?)</w:\1\s*>)|<w:fldSimple${TAG}>`,
  "gs",
);
/** It keeps what it shows, and computes nothing. */
const IDLE = " ADDIN ";

/** The XML without the orders that it did not have before. What they show stays. */
export function withoutNewOrders(xml: string, before: string): string {
  const orders = ordersIn(xml);
  if (orders.length === 0) return xml;
  const known = new Set(ordersIn(before).map(({ code }) => code));
  const spans = orders.flatMap(({ code, parts }) => (known.has(code) ? [] : parts));
  return editSpans(
    xml,
    spans.sort((a, b) => a.start - b.start),
    part => (part.startsWith("<w:fldSimple") ? withAttributes(part, { "w:instr": IDLE }) : ""),
  );
}

function ordersIn(xml: string): Field[] {
  const fields: Field[] = [];
  const open: Field[] = [];
  for (const { 0: part, 1: name, 2: text = "", index } of xml.matchAll(PARTS)) {
    const span = { start: index, end: index + part.length };
    const type = name === "fldChar" && ownAttribute(part, "w:fldCharType");
    if (!name) {
      const code = ownAttribute(part, "w:instr") ?? "";
      fields.push({ code, shown: "", hasCode: true, parts: [span] });
    }
    if (type === "begin") {
      const begun = { code: "", shown: "", hasCode: false, parts: [] };
      fields.push(begun);
      open.push(begun);
    }
    const field = open.at(-1);
    if (!name || !field) continue;
    if (name !== "t") field.parts.push(span);
    if (!type) say(field, plain(text));
    else if (type === "separate") field.hasCode = true;
    else if (type === "end") {
      open.pop();
      const around = open.at(-1);
      if (around) say(around, field.shown);
    }
  }
  return fields.filter(({ code }) => ORDER.test(code));
}

function say(field: Field, text: string): void {
  field[field.hasCode ? "shown" : "code"] += text;
}

/** Without the marks and comments that XML allows within a text. */
const plain = (content: string) =>
  decodeXml(content.replace(/<!--.*?-->|<!\[CDATA\[(.*?)\]\]>/gs, "$1"));
