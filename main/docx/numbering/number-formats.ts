/*
 * Writes a counter in the number format of a list level. The entry point picks a writer from a
 * table by the format's name; a writer that answers undefined, or a name that is not in the table,
 * leads to plain digits. An empty string is a real answer and is kept. Custom formats take their
 * own path: their text is split into items, and the value picks one of them.
 */
import { romanNumeral } from "../../common/roman-numeral.ts";
import { lookup } from "../xml/values.ts";

/** Beyond this, letters and Roman numerals would grow without bound; Office counts no further either. */
const greatestSpelled = 32_767;

/** After the last letter the first comes twice, and so on. */
function repeated(alphabet: string, n: number): string {
  // For 28 and 26 letters: 27 % 26 is 1, which is B, and 28 / 26 rounds up to 2, giving BB.
  return alphabet.charAt((n - 1) % alphabet.length).repeat(Math.ceil(n / alphabet.length));
}

/**
 * Zero gives an empty text and not undefined, so it is not replaced by digits as it is for Greek
 * letters.
 */
const letters = (n: number) => (n < 1 ? "" : repeated("ABCDEFGHIJKLMNOPQRSTUVWXYZ", n));

const roman = (n: number) => romanNumeral(Math.max(n, 1));

function formatCjkCounting(n: number): string | undefined {
  if (n < 1 || n > 9999) return undefined;
  const digits = [...String(n)].map(Number);
  // 1010 first becomes 一千零一十零. Runs of zeros shrink to one before the last is cut, so that 1000
  // loses all three. A leading 一十 shortens to 十, but 110 keeps 一百一十.
  return digits
    .map(
      (digit, i) =>
        "零一二三四五六七八九".charAt(digit) +
        (digit ? ["", "十", "百", "千"][digits.length - 1 - i] : ""),
    )
    .join("")
    .replace(/零+/g, "零")
    .replace(/零$/, "")
    .replace(/^一十/, "十");
}

const ones = "một hai ba bốn năm sáu bảy tám chín".split(" ");
const teens =
  "one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen".split(
    " ",
  );
const tens = "twenty thirty forty fifty sixty seventy eighty ninety".split(" ");
const irregular: Readonly<Record<string, string>> = {
  ...{ one: "first", two: "second", three: "third", five: "fifth", eight: "eighth" },
  ...{ nine: "ninth", twelve: "twelfth" },
};

/** Up to 99, as lists go. */
function inVietnamese(n: number): string | undefined {
  if (n < 1 || n > 99) return undefined;
  const [ten, one] = [Math.floor(n / 10), n % 10];
  // 15 ends in lăm, 21 in mốt, but 11 keeps một. For a round ten the index is -1, which finds
  // nothing and is filtered out.
  const last = one === 5 && ten ? "lăm" : one === 1 && ten > 1 ? "mốt" : ones[one - 1];
  const first = ten > 1 ? `${ones[ten - 1]} mươi` : ten && "mười";
  return [first, last].filter(Boolean).join(" ");
}

function inEnglish(n: number): string | undefined {
  if (n < 1 || n > 99) return undefined;
  if (n < 20) return teens[n - 1];
  // The table of tens begins at twenty, hence the 2. For 30 the second word is undefined and drops
  // out with its hyphen.
  return [tens[Math.floor(n / 10) - 2], teens[(n % 10) - 1]].filter(Boolean).join("-");
}

/**
 * Just the last word changes: twenty-three becomes twenty-third, and twenty becomes twentieth.
 */
const ordinalInEnglish = (n: number) =>
  inEnglish(n)?.replace(/\w+$/, last => irregular[last] ?? `${last.replace(/y$/, "ie")}th`);

const ordinal = (n: number) => {
  // The lookbehind keeps 11, 12 and 13 out, so they take "th", while 21 takes "st".
  const ending = /(?<!1)[123]$/.exec(String(n))?.[0];
  return n + (ending ? ({ 1: "st", 2: "nd", 3: "rd" }[ending] ?? "") : "th");
};

const capital = (text: string | undefined) => text && text.charAt(0).toUpperCase() + text.slice(1);

/** A format answers nothing for a number that it writes in plain digits. */
const formats: Readonly<Record<string, (n: number) => string | undefined>> = {
  decimalZero: n => (n >= 0 && n <= 9 ? `0${n}` : undefined),
  upperLetter: letters,
  lowerLetter: n => letters(n).toLowerCase(),
  upperRoman: roman,
  lowerRoman: n => roman(n).toLowerCase(),
  upperGreek: n => (n < 1 ? undefined : repeated("ΑΒΓΔΕΖΗΘΙΚΛΜΝΞΟΠΡΣΤΥΦΧΨΩ", n)),
  lowerGreek: n => (n < 1 ? undefined : repeated("αβγδεζηθικλμνξοπρστυφχψω", n)),
  vietnameseCounting: inVietnamese,
  cardinalText: n => capital(inEnglish(n)),
  ordinalText: n => capital(ordinalInEnglish(n)),
  ordinal,
  chineseCounting: formatCjkCounting,
  chineseCountingThousand: formatCjkCounting,
  japaneseCounting: formatCjkCounting,
  decimalEnclosedCircle: n => (n >= 1 && n <= 20 ? String.fromCharCode(0x2460 + n - 1) : undefined),
};

/** A counter as a list of that format writes it. */
export function formatListNumber(value: number, numFmt: string, customFormat?: string): string {
  if (numFmt === "none") return "";
  const items = numFmt === "custom" && value >= 1 && parseCustomNumberFormat(customFormat);
  // Starts over after the last item: with three items, 4 gives the first again.
  if (items) return items[(value - 1) % items.length] as string;
  return (value <= greatestSpelled ? lookup(formats, numFmt)?.(value) : undefined) ?? String(value);
}

/** The items of a format such as "01, 02, 03, …"; nothing unless there are two or more. */
export function parseCustomNumberFormat(text = ""): string[] | undefined {
  const items = text.split(",").map(item => item.trim());
  // Cuts the empty items and ellipses at the end. An empty item left in the middle makes the whole
  // format invalid.
  items.length = items.findLastIndex(item => !["", "...", "…"].includes(item)) + 1;
  return items.length >= 2 && !items.includes("") ? items : undefined;
}
