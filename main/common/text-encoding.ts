/** A file of plain text does not say how it is encoded. */
import { isUtf8 } from "node:buffer";
import { lookup } from "./values.ts";

const byteOrderMarks = { efbbbf: "utf-8", fffe: "utf-16le", feff: "utf-16be" };
/** What files were written in before Unicode, by language. */
const legacyEncodings = { zh: "gb18030", "zh-TW": "big5", ja: "shift_jis", ko: "euc-kr" };
const vietnamese = "windows-1258";

/** Of two that read a file equally well the earlier wins, so those that accept nearly anything come late. */
const fallbackEncodings = [vietnamese, "shift_jis", "gb18030", "big5", "euc-kr"];

/** Anything but ASCII and the letters of Vietnamese. */
const foreignToVietnamese = /[^\p{ASCII}àáâãèéêìíòóôõùúýăđĩũơưẠ-ỹ]/iu;

/**
 * The text of a file: by its byte-order mark, else as UTF-8, else in the encoding that makes most sense of it. The
 * language of the interface hints at that one.
 */
export function decodeTextBytes(bytes: Uint8Array, language: string): string {
  const head = Buffer.from(bytes.subarray(0, 3)).toString("hex");
  const [, marked] = Object.entries(byteOrderMarks).find(([mark]) => head.startsWith(mark)) ?? [];
  if (marked || isUtf8(bytes)) return decode(bytes, marked ?? "utf-8");
  const legacyEncoding: string | undefined = lookup(legacyEncodings, language);
  // The score counts no letter with an accent, and would take a class list for Chinese.
  const latin = legacyEncoding ? undefined : decode(bytes, vietnamese);
  if (latin && !foreignToVietnamese.test(latin)) return latin;

  let best = { text: "", score: Number.NEGATIVE_INFINITY };
  for (const encoding of new Set(["utf-8", legacyEncoding ?? "utf-8", ...fallbackEncodings])) {
    const text = decode(bytes, encoding);
    const score = scoreDecodedText(text);
    if (score > best.score) best = { text, score };
  }
  return best.text;
}

function decode(bytes: Uint8Array, encoding: string): string {
  const text = new TextDecoder(encoding).decode(bytes);
  // It stores tones apart from their letters, where a keyboard types them as one.
  return encoding === vietnamese ? text.normalize() : text;
}

/** The higher, the more likely that a text was decoded as it was encoded. */
function scoreDecodedText(text: string): number {
  let score = 0;
  for (let at = 0; at < text.length; at++) score += scoreOf(text.charCodeAt(at));
  return score;
}

function scoreOf(code: number): number {
  if (code < 0x20) return code === 0x09 || code === 0x0a || code === 0x0d ? 1 : -10;
  if (code < 0x7f) return 1;
  if (code === 0xfffd) return -20;
  const isHalfwidth = code >= 0xff61 && code <= 0xff9f;
  const isEastAsian =
    (code >= 0x3000 && code <= 0x9fff) ||
    (code >= 0xac00 && code <= 0xd7af) ||
    (code >= 0xff00 && code <= 0xffef);
  return isHalfwidth ? -2 : isEastAsian ? 2 : 0;
}
