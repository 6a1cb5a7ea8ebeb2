import { isReference, type Token, tokenize } from "@borgar/fx/xlsx";

/** The tokens of a formula that mean something to the engine; nothing when it would misread the formula. */
export function tokensOf(formula: string): Token[] | undefined {
  // The tokenizer takes no line break in the name of a table's column.
  const unbroken = formula.replace(/"[^"]*"|[\r\n]/g, text => (text.length > 1 ? text : " "));
  const tokens = tokenize(unbroken.replace(/^=/, "")).filter(isMeaningful);
  if (tokens.some(isUnreadable)) return undefined;
  // The engine takes two minus signs for none, and so leaves truth values as they are.
  for (const [i, token] of tokens.entries()) {
    const next = tokens[i + 1];
    if (token.value === "-" && next?.value === "-" && /^[(,*+=]?$/.test(tokens[i - 1]?.value ?? ""))
      [token.value, next.value] = ["1", "*"];
  }
  return tokens;
}

/** A prefix stands alone before a reference that was deleted, as in "Sheet1!#REF!". */
const isMeaningful = ({ type, value }: Token) =>
  type !== "whitespace" && !type.startsWith("context") && value !== "!";

/** The engine knows neither the intersection of ranges nor a range whose end is computed. */
function isUnreadable(token: Token, i: number, tokens: readonly Token[]): boolean {
  const next = tokens[i + 1];
  const intersects = next !== undefined && isReference(token) && isReference(next);
  return token.type === "unknown" || token.value === ":" || intersects;
}
