/**
 * Beside the texts of copied cells, Excel names the signs in their numbers: 12,500 is over a thousand in one region and
 * over a dozen in another, and the text alone cannot tell.
 */

const named = /mso-displayed-decimal-separator:\s*["']?\\?([.,])/;
const number = /^([-+−(\s]*)(\d[\d.,]*)(\s*(?:%|₫|đ|vn[dđ])?[\s)]*)$/iu;
const parts = {
  ".": /^(\d+|\d{1,3}(?:,\d{3})+)(?:\.(\d+))?$/,
  ",": /^(\d+|\d{1,3}(?:\.\d{3})+)(?:,(\d+))?$/,
};

/** Writes the texts of pasted cells with the signs that are usual here, where their program has named its own. */
export function withUsualSigns(rows: string[][], html: string): string[][] {
  const mark = named.exec(html)?.[1] as keyof typeof parts | undefined;
  return mark ? rows.map(row => row.map(text => rewritten(text, parts[mark]))) : rows;
}

function rewritten(text: string, inParts: RegExp): string {
  const [, before, digits = "", after] = number.exec(text) ?? [];
  const [, whole, decimals = ""] = inParts.exec(digits) ?? [];
  if (!whole) return text;
  const needed = decimals.replace(/0+$/, "");
  return `${before}${whole.replace(/[.,]/g, "")}${needed && `,${needed}`}${after}`;
}
