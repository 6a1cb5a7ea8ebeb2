import { decodeXml, escapeXmlText } from "../../common/xml/tags.ts";

// biome-ignore lint/suspicious/noControlCharactersInRegex: these are the characters that XML cannot carry.
const uncarried = /[\0-\x08\x0b-\x1f\ud800-\udfff\ufffe\uffff]|_(?=x[\dA-Fa-f]{4}_)/gu;
const plain = /^[^\p{Cc}\p{Cs}\ufffe\uffff&<>_]*$/u;

const codeOf = (char: string) =>
  `_x${char.charCodeAt(0).toString(16).toUpperCase().padStart(4, "0")}_`;

/** Text with what XML cannot carry in the file format's own form, as in `_x000B_`. */
export const toStoredText = (text: string) => text.replace(uncarried, codeOf);

/** The reverse of `toStoredText`. */
export function fromStoredText(stored: string): string {
  return stored.replace(/_x([\dA-Fa-f]{4})_/g, (_, hex) =>
    String.fromCharCode(Number.parseInt(hex, 16)),
  );
}

/** The text of a cell or note for use between tags; nothing of it is lost. */
export function encodeCellText(text: string): string {
  return plain.test(text) ? text : escapeXmlText(toStoredText(text));
}

/** The `t` element that holds a text. */
export const textElement = (text: string) => `<t xml:space="preserve">${encodeCellText(text)}</t>`;

/** The text of a shared or inline string: its runs joined, without their phonetic readings. */
export function readStringItem(xml: string): string {
  let text = "";
  for (const [, run = ""] of xml.matchAll(/<rPh\b.*?<\/rPh>|<t(?:\s[^>]*)?>([^<]*)<\/t>/gs))
    text += run;
  return fromStoredText(decodeXml(text));
}
