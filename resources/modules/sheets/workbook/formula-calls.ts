/** The functions that a formula calls. */
export interface Call {
  readonly name: string;
  readonly values: readonly string[];
  /** As it stands in the formula, and where. */
  readonly text: string;
  readonly start: number;
}

/** The calls of some functions, with what each is given; the outer ones first. */
export function callsIn(formula: string, names: RegExp): Call[] {
  const starts = formula.matchAll(new RegExp(`(?<![\\w.])(${names.source})\\(`, "gi"));
  return [...starts].flatMap(({ 0: opening, 1: name = "", index }) => {
    const values = valuesFrom(formula.slice(index + opening.length));
    const length = opening.length + values.join(",").length + 1;
    return {
      name: name.toUpperCase(),
      values,
      text: formula.slice(index, index + length),
      start: index,
    };
  });
}

/** What stands between commas, up to the bracket that closes the call. */
function valuesFrom(text: string): string[] {
  const values = [""];
  let depth = 0;
  for (const [part] of text.matchAll(/"[^"]*"|'[^']*'|[^"']/g)) {
    if (part === ")" && depth-- === 0) break;
    if (part === "(") depth++;
    if (part === "," && depth === 0) values.push("");
    else values[values.length - 1] += part;
  }
  return values;
}
