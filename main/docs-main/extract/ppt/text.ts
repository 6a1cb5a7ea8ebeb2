import type { BulletSpec, Paragraph, TextRun } from "../../../deck/model/index.ts";
import { type LetterFormat, readNumbers, readStyle } from "./format.ts";
import { childrenOf, type PptRecord, types } from "./records.ts";

/** A text with the records that say how it looks. */
export interface PptText {
  readonly kind: number;
  readonly text: string;
  readonly style?: Buffer;
  /** Where a star stands for what each slide fills in, and for what, by the type of its record. */
  readonly fields?: ReadonlyMap<number, number>;
}

/** What the texts of a slide refer to. */
export interface TextParts {
  readonly fonts: ReadonlyMap<number, string>;
  /** What the slide fills in, by the types of the fields. */
  readonly filledIn: ReadonlyMap<number, string>;
}

const fieldTypes: ReadonlySet<number> = new Set([
  types.slideNumber,
  types.date,
  types.writtenDate,
  types.dateOfEdge,
  types.header,
  types.footer,
]);

/** The texts among the children of a record. */
export const textsIn = (record: PptRecord): PptText[] => textsOf(childrenOf(record));

export function textsOf(records: readonly PptRecord[]): PptText[] {
  const texts: PptText[] = [];
  let kind = -1;
  for (const { type, body } of records) {
    if (type === types.textKind) kind = body.readUInt32LE();
    if (type === types.textChars) texts.push({ kind, text: body.toString("utf16le") });
    // The low bytes of UTF-16, whatever the file's code page.
    if (type === types.textBytes) texts.push({ kind, text: body.toString("latin1") });
    const last = texts.at(-1);
    if (type === types.textStyle && last) texts.splice(-1, 1, { ...last, style: body });
    if (fieldTypes.has(type) && last) {
      const fields = new Map(last.fields).set(body.readUInt32LE(), type);
      texts.splice(-1, 1, { ...last, fields });
    }
  }
  return texts;
}

/** The paragraphs of a text. `numbers` says which of them are numbered. */
export function paragraphsOf(
  { text, style, fields }: PptText,
  { fonts, filledIn }: TextParts,
  numbers?: Buffer,
): Paragraph[] {
  const { paragraphs: formats, letters } = readStyle(style, text.length);
  const bullets = readNumbers(numbers);
  const lines = text.split(/[\r\n]/);
  // Other programs write one entry for each paragraph, PowerPoint one for each group of letters.
  const isByParagraph = bullets.length === lines.length && letters.every(({ group }) => !group);
  const shownAt = (at: number) => filledIn.get(fields?.get(at) ?? 0) ?? text.charAt(at);
  let start = 0;
  return lines.map((line, i) => {
    const from = start;
    start += line.length + 1;
    const {
      level = 0,
      flags = 1,
      char = 0,
      font = -1,
    } = formats.find(({ end }) => from < end) ?? {};
    const group = letters.find(({ end }) => from < end)?.group ?? 0;
    const sign: BulletSpec | undefined = char
      ? { type: "char", char: String.fromCharCode(char), font: fonts.get(font) ?? "" }
      : undefined;
    // Without flags of its own it has the bullet of its kind of text.
    const bullet = flags & 1 ? (bullets[isByParagraph ? i : group] ?? sign) : undefined;
    return { level, ...(bullet && { bullet }), runs: runsOf(line, from, letters, fonts, shownAt) };
  });
}

function runsOf(
  line: string,
  from: number,
  letters: readonly LetterFormat[],
  fonts: ReadonlyMap<number, string>,
  shownAt: (at: number) => string,
): TextRun[] {
  const runs: TextRun[] = [];
  let start = 0;
  for (const { end, baseline = 0, font, signFont } of letters) {
    const length = Math.min(end - from, line.length) - start;
    if (length <= 0) continue;
    const text = Array.from({ length }, (_, i) => shownAt(from + start + i)).join("");
    start += length;
    const [family, ofSigns] = [fonts.get(font ?? -1), fonts.get(signFont ?? -1)];
    runs.push({
      text: text.replaceAll("\v", "\n"),
      baseline,
      ...(family && { fontFamily: family }),
      ...(ofSigns && { signFont: ofSigns }),
    });
  }
  return runs;
}
