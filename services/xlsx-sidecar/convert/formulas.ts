import {
  mapReferences,
  quoteName,
  sheetPrefix,
  stringLiteral,
} from "../../../main/workbook/references/formula.ts";

/** Quotes the names of sheets that need it; gives nothing for a formula of which only the value can be kept. */
export function formulaMender(
  sheetNames: readonly string[],
): (formula: string) => string | undefined {
  const awkward = sheetNames.filter(name => sheetPrefix(name) !== name);
  const names = awkward.sort((a, b) => b.length - a.length).map(name => RegExp.escape(name));
  const bare = new RegExp(
    `${stringLiteral}|'(?:[^']|'')*'!|(?<![\\p{L}\\p{N}_.])(${names.join("|") || "(?!)"})!`,
    "gu",
  );
  return formula => {
    const code = formula.replace(new RegExp(stringLiteral, "g"), "");
    if (/undefined|\[|SH33TJS|\p{Cc}/u.test(code.replace(/\s/g, ""))) return undefined;
    const quoted = formula.replace(bare, (whole, name) => (name ? `${quoteName(name)}!` : whole));
    // The library names a sheet of another workbook as if it were one of this.
    let isForeign = false;
    mapReferences(quoted, (reference, sheets) => {
      isForeign ||= sheets?.split(":").some(name => !sheetNames.includes(name)) ?? false;
      return reference;
    });
    return isForeign ? undefined : quoted;
  };
}
