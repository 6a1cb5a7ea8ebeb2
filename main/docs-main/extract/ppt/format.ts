/** How texts look: lists of formats in which only the fields that are set take room. */
import type { BulletSpec } from "../../../deck/model/index.ts";
import { unlessDamaged } from "../damage.ts";

export interface ParagraphFormat {
  /** The place behind its last letter. */
  readonly end: number;
  readonly level: number;
  readonly flags?: number;
  readonly char?: number;
  readonly font?: number;
}

export interface LetterFormat {
  readonly end: number;
  /** Percent; positive raises. */
  readonly baseline?: number;
  readonly font?: number;
  readonly signFont?: number;
  /** Which entry of what later versions added holds. */
  readonly group: number;
}

export interface TextStyle {
  readonly paragraphs: ParagraphFormat[];
  readonly letters: LetterFormat[];
}

/** Fields in the order stored: there when one of these bits is set, and so many bytes long. */
type Fields = readonly (readonly [bits: number, bytes: number, name?: string])[];

// biome-ignore format: a table
const paragraphFields: Fields = [
  [0xf, 2, "flags"], [0x80, 2, "char"], [0x10, 2, "font"], [0x40, 2], [0x20, 4], [0x800, 2],
  [0x1000, 2], [0x2000, 2], [0x4000, 2], [0x100, 2], [0x400, 2], [0x8000, 2], [0x100000, 2, "tabs"],
  [0x10000, 2], [0xe0000, 2], [0x200000, 2],
];
// biome-ignore format: a table
const letterFields: Fields = [
  [0x3eb7, 2, "look"], [0x10000, 2, "font"], [0x200000, 2], [0x400000, 2], [0x800000, 2, "signFont"],
  [0x20000, 2], [0x40000, 4], [0x80000, 2, "position"],
];
const numberFields: Fields = [
  [0x800000, 2],
  [0x2000000, 2, "isNumbered"],
  [0x1000000, 4, "scheme"],
];
const letterAdditions: Fields = [[0x100000, 4]];
// biome-ignore format: a table
const languageFields: Fields = [[1, 2], [2, 2], [4, 2], [0x40, 2], [0x20, 4], [0x200, 4]];

/** By their numbers. */
const schemes = `
  alphaLcPeriod alphaUcPeriod arabicParenR arabicPeriod romanLcParenBoth romanLcParenR romanLcPeriod romanUcPeriod
  alphaLcParenBoth alphaLcParenR alphaUcParenBoth alphaUcParenR arabicParenBoth arabicPlain romanUcParenBoth
  romanUcParenR ea1ChsPlain ea1ChsPeriod circleNumDbPlain circleNumWdWhitePlain circleNumWdBlackPlain
`
  .trim()
  .split(/\s+/);

/** The formats of a text of this length. One that cannot be read costs none of the words. */
export function readStyle(bytes: Buffer | undefined, length: number): TextStyle {
  const style: TextStyle = { paragraphs: [], letters: [] };
  let group = 0;
  const cursor = new Cursor(bytes ?? Buffer.alloc(0));
  unlessDamaged(() => {
    // Both lists cover the text and the end of its last paragraph.
    for (let end = 0; end <= length && !cursor.isAtEnd; ) {
      end += cursor.take(4);
      const level = cursor.take(2);
      style.paragraphs.push({ end, level, ...cursor.takeFields(paragraphFields) });
    }
    for (let end = 0; end <= length && !cursor.isAtEnd; ) {
      end += cursor.take(4);
      const { look = 0, position = 0, ...fonts } = cursor.takeFields(letterFields);
      // Four bits count the groups, and begin again after 16.
      group += ((look >> 10) - group) & 0xf;
      style.letters.push({ end, baseline: (position << 16) >> 16, ...fonts, group });
    }
  }, undefined);
  style.letters.push({ end: Number.POSITIVE_INFINITY, group });
  return style;
}

/** The numbers that later versions of the format added, where a group of letters or a paragraph has one. */
export function readNumbers(bytes: Buffer | undefined): (BulletSpec | undefined)[] {
  const bullets: (BulletSpec | undefined)[] = [];
  const cursor = new Cursor(bytes ?? Buffer.alloc(0));
  unlessDamaged(() => {
    while (!cursor.isAtEnd) {
      const { isNumbered, scheme = 0x10003 } = cursor.takeFields(numberFields);
      cursor.takeFields(letterAdditions);
      cursor.takeFields(languageFields);
      const numType = schemes[scheme & 0xffff] ?? "arabicPeriod";
      const startAt = scheme >>> 16;
      const bullet = { type: "number", numType, ...(startAt > 1 && { startAt }) } as const;
      bullets.push(isNumbered ? bullet : undefined);
    }
  }, undefined);
  return bullets;
}

class Cursor {
  #at = 0;
  readonly #bytes: Buffer;

  constructor(bytes: Buffer) {
    this.#bytes = bytes;
  }

  get isAtEnd(): boolean {
    return this.#at >= this.#bytes.length;
  }

  take(bytes: number): number {
    this.#at += bytes;
    return this.#bytes.readUIntLE(this.#at - bytes, bytes);
  }

  takeFields(fields: Fields): Record<string, number> {
    const mask = this.take(4);
    const found: Record<string, number> = {};
    for (const [bits, bytes, name = ""] of fields) {
      if (!(mask & bits)) continue;
      found[name] = this.take(bytes);
      if (name === "tabs") this.#at += 4 * found[name];
    }
    return found;
  }
}
