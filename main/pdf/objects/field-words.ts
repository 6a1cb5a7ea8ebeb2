/** What a field shows, and how its form has it set. */
import {
  dictAt,
  nameOf,
  type PDFDict,
  PDFDropdown,
  PDFHexString,
  PDFNumber,
  type PDFObject,
  PDFString,
} from "../../common/pdf/index.ts";
import type { WrittenField } from "./fields.ts";
import { type Operation, operationsOf } from "./operations.ts";
import type { Words } from "./words.ts";

/** Everything that its font has to draw. Of a password that is nothing but its length. */
export function shownIn(field: WrittenField): string {
  return contentOf(field).text;
}

/** A choice is drawn by its label, and stored by its value. */
export function contentOf(field: WrittenField): Pick<Words, "text" | "set" | "list"> {
  if ("getText" in field) {
    const text = plain(field.acroField.getValue()?.decodeText() ?? "");
    const cells = field.isCombed() ? field.getMaxLength() : undefined;
    const set = cells ? { cells } : field.isMultiline() ? "lines" : "line";
    return { text: field.isPassword() ? "*".repeat(text.length) : text, set };
  }
  const options = field.acroField
    .getOptions()
    .map(({ value, display }) => [value.decodeText(), plain((display ?? value).decodeText())]);
  const chosen = field.getSelected();
  const labelOf = (choice: string) => options.find(([value]) => value === choice)?.[1] ?? choice;
  if (field instanceof PDFDropdown) return { text: chosen.map(labelOf).join(", "), set: "line" };
  const top = field.acroField.dict.lookup(nameOf("TI"));
  return {
    text: options.map(([, label]) => label?.replaceAll("\n", " ")).join("\n"),
    set: "lines",
    list: {
      chosen: [...options.keys()].filter(place => chosen.includes(options[place]?.[0] ?? "")),
      top: top instanceof PDFNumber ? top.asNumber() : 0,
    },
  };
}

/** Letters with their marks as fonts have them, and one kind of line end. */
export function plain(text: string): string {
  return text
    .normalize()
    .replace(/\r\n?/g, "\n")
    .replace(/[^\S\n]/g, " ");
}

/** How the form has the words in a box set. */
export function styleOf(box: PDFDict, form?: PDFDict): Pick<Words, "size" | "colour" | "indent"> {
  const operations = settingOf(box, form);
  const side = entryFor(box, form, "Q");
  const font = operations.findLast(({ name }) => name === "Tf");
  const colour = operations.findLast(({ name }) => /^(?:g|rg|k)$/.test(name));
  return {
    size: Math.abs(Number(font?.operands[1])) || 0,
    colour: colour ? [...colour.operands, colour.name].join(" ") : "0 g",
    indent: side instanceof PDFNumber ? side.asNumber() / 2 : 0,
  };
}

/** The font of the file in which the form has them. */
export function fontOf(box: PDFDict, form?: PDFDict): PDFObject | undefined {
  const [named = ""] = settingOf(box, form).findLast(({ name }) => name === "Tf")?.operands ?? [];
  return dictAt(dictAt(form, "DR"), "Font")?.get(nameOf(named.slice(1)));
}

function settingOf(box: PDFDict, form: PDFDict | undefined): readonly Operation[] {
  const look = entryFor(box, form, "DA");
  const isText = look instanceof PDFString || look instanceof PDFHexString;
  return isText ? operationsOf(look.decodeText()) : [];
}

/** What neither the box nor its field says, the form says for all of them. */
function entryFor(box: PDFDict, form: PDFDict | undefined, key: string): PDFObject | undefined {
  const way = new Set([box]);
  for (const dict of way) {
    const parent = dictAt(dict, "Parent");
    if (parent) way.add(parent);
  }
  return [...way, form].map(dict => dict?.lookup(nameOf(key))).find(Boolean);
}
