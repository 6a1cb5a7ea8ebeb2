/**
 * How CSV files write numbers. None says so, and one file may hold 8,5 beside 8.0, so the number format of each cell
 * keeps the notation: what nobody edits is written back as it was read, and still counts.
 */

export type DecimalMark = "." | ",";

/** Both look alike in a cell: the second says in so many words how negative numbers look. */
export const usualFormats: Readonly<Record<DecimalMark, string>> = {
  ".": "General",
  ",": "General;-General",
};

const withZeros = (mark: DecimalMark, count: number) => {
  const format = `0.${"0".repeat(count)}##########`;
  return mark === "," ? `${format};-${format}` : format;
};

/** As many as a number of a workbook holds for certain. */
const MOST_DIGITS = 15;

const number = /^-?(0|[1-9]\d*)(?:([.,])(\d+))?$/;

/** The mark before the decimals of a field. In 150.000 it may part thousands, and tells nothing. */
export function decimalMarkOf(field: string): DecimalMark | undefined {
  const [, whole = "", mark, decimals = ""] = number.exec(field) ?? [];
  const isOpen = decimals.length === 3 && whole !== "0" && whole.length < 4;
  return isOpen ? undefined : (mark as DecimalMark | undefined);
}

/**
 * The number that a field holds, and the format that tells its notation. Nothing where some of it would get lost, as of
 * a code, or where it may mean two numbers and `marks`, those of the fields above and below, do not say which.
 */
export function numberOfField(
  field: string,
  marks: ReadonlySet<DecimalMark>,
  usual: DecimalMark,
): { value: number; format: string } | undefined {
  const [whole = "", , mark = usual, decimals = ""] = number.exec(field) ?? [];
  const own = mark as DecimalMark;
  const digits = whole.replace(/\D/g, "").replace(/^0+/, "");
  if (!whole || digits.length > MOST_DIGITS) return undefined;
  if (decimals && !decimalMarkOf(field) && !marks.has(own)) return undefined;
  const value = Number(field.replace(",", "."));
  return [usualFormats[own], withZeros(own, decimals.length)]
    .map(format => ({ value, format }))
    .find(({ format }) => fieldOfNumber(value, format) === field);
}

/** A number with all its digits, in the notation that its format tells; else with a decimal point. */
export function fieldOfNumber(value: number, format = ""): string {
  const [, zeros = ""] = /^0\.(0+)#{10}/.exec(format) ?? [];
  const digits = String(value);
  const text =
    (digits.split(".")[1] ?? "").length < zeros.length ? value.toFixed(zeros.length) : digits;
  const isOurs = format === usualFormats[","] || (zeros && format.includes(";"));
  return isOurs ? text.replace(".", ",") : text;
}
