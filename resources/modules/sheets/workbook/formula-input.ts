import { parse, tokenize } from "@borgar/fx/xlsx";
import {
  mapReferences,
  renameSheetsInFormula,
} from "../../../../main/workbook/references/index.ts";
import { type Book, sheetNamed } from "./model.ts";
import { refusal } from "./texts.ts";

const MOST_CHARACTERS = 8192;

/** Texts, quoted sheet names, and what stands in brackets or braces. */
const literal = /("[^"]*"|'(?:[^']|'')*'|\[(?:[^[\]]|\[[^\]]*\])*\]|\{[^}]*\})/;

/** A formula with each stretch outside its literals replaced. */
export function mapCode(formula: string, change: (code: string) => string): string {
  return formula
    .split(literal)
    .map((piece, i) => (i % 2 ? piece : change(piece)))
    .join("");
}

/**
 * A typed formula as files write it: in capitals, with decimal points, commas between arguments and all its brackets
 * closed. Refuses one that would make the file unreadable.
 */
export function formulaFromInput(book: Book, input: string): string {
  const capitals = mapCode(withSeparators(input.slice(1).trim()), code =>
    code.replace(
      /(?<![\p{L}\p{N}_.])(?:[a-z][\w.]*(?=\()|(?:\$?[a-z]{1,3}\$?\d+|\$?[a-z]{1,3}:\$?[a-z]{1,3}|true|false)(?![\p{L}\p{N}_.!]))/giu,
      name => name.toUpperCase(),
    ),
  );
  const formula = withSheetsAsNamed(book, capitals);
  if (formula.length > MOST_CHARACTERS) throw refusal("tooLong");
  try {
    parse(tokenize(`=${formula}`));
  } catch {
    throw refusal("badFormula", input);
  }
  return formula;
}

/** With a semicolon anywhere, every comma is a decimal one; without, those that can part no arguments. */
function withSeparators(formula: string): string {
  const hasSemicolon = formula
    .split(literal)
    .some((piece, i) => i % 2 === 0 && piece.includes(";"));
  const open: ("call" | "group")[] = [];
  const separated = mapCode(formula, code =>
    code.replace(/[\w.]*\(|[);]|(?<=\d),(?=\d)/g, mark => {
      if (mark.endsWith("(")) open.push(mark === "(" ? "group" : "call");
      if (mark === ")") open.pop();
      if (mark === ",") return hasSemicolon || open.at(-1) !== "call" ? "." : ",";
      return mark === ";" ? "," : mark;
    }),
  );
  return separated + ")".repeat(open.length);
}

function withSheetsAsNamed(book: Book, formula: string): string {
  const names = new Map<string, string>();
  mapReferences(formula, (reference, typed) => {
    if (!typed || typed.includes(":")) return reference;
    const sheet = sheetNamed(book, typed);
    if (!sheet) throw refusal("badRange", `${typed}!${reference}`);
    if (sheet.name !== typed) names.set(typed, sheet.name);
    return reference;
  });
  return renameSheetsInFormula(formula, names);
}
