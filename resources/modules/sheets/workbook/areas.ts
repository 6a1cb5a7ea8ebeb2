/** The cells that a reference or a name stands for, in any sheet. */
import { usedPart, valueAt } from "./cells.ts";
import { type Book, type CellRange, type CellValue, type Sheet, sheetNamed } from "./model.ts";
import { parseArea, placesIn, sizeOf } from "./ranges.ts";
import { refusal } from "./texts.ts";

const MOST_VALUES = 200_000;

export interface Area {
  readonly sheet: Sheet;
  readonly range: CellRange;
}

/** Without a sheet's name, the text means `home`. */
export function areaOf(book: Book, home: Sheet, text: string): Area | undefined {
  const wanted = text.trim().replace(/^=/, "").toLowerCase();
  const named = book.names.filter(({ name }) => name.toLowerCase() === wanted);
  const name =
    named.find(({ sheetId }) => sheetId === home.id) ?? named.find(({ sheetId }) => !sheetId);
  const area = parseArea(name?.formula ?? text);
  const sheet = area?.sheetName === undefined ? home : sheetNamed(book, area.sheetName);
  return area && sheet && { sheet, range: area.range };
}

export function requireArea(book: Book, home: Sheet, text: string): Area {
  const area = areaOf(book, home, text);
  if (!area) throw refusal("badRange", text);
  return area;
}

/** The cells in a sheet that a command changes there. */
export function requireRange(book: Book, sheet: Sheet, text: string): CellRange {
  const area = requireArea(book, sheet, text);
  if (area.sheet !== sheet) throw refusal("otherSheet", text);
  return area.range;
}

/** Whether an area's cells can be read now. If not, they are asked for, and the page is drawn again when they come. */
export function isAtHand({ sheet, range }: Area): boolean {
  if (sizeOf(usedPart(sheet, range)) > MOST_VALUES) return false;
  if (sheet.shifted || sheet.file.has(range)) return true;
  // What stands in for them stays when the read fails.
  sheet.file.load(range).catch(() => {});
  return false;
}

/** The values behind a reference; nothing while they are not at hand. */
export function valuesOf(book: Book, home: Sheet, text: string): CellValue[] | undefined {
  const area = areaOf(book, home, text);
  if (!area || !isAtHand(area)) return undefined;
  return [...placesIn(usedPart(area.sheet, area.range))].map(place => valueAt(area.sheet, place));
}

/** The value of a rule's operand, where that is a constant or a cell. */
export function operandOf(book: Book, home: Sheet, formula = ""): CellValue | undefined {
  const text = formula.replace(/^=/, "");
  if (/^"([^"]|"")*"$/.test(text)) return text.slice(1, -1).replaceAll('""', '"');
  if (text && Number.isFinite(Number(text))) return Number(text);
  return valuesOf(book, home, text)?.[0];
}

/** The average of 2,3, 6,1 and 6,6 is a little below 5, in digits that nobody sees. */
const exactly = (value: CellValue) => Number(Number(value).toPrecision(15));

/** Compares as formulas do: numbers come before texts, and case does not count. */
export function compares(
  value: CellValue,
  operator: string,
  first: CellValue,
  second: CellValue = null,
): boolean {
  const order = (other: CellValue) => {
    if (typeof value !== "string" && typeof other !== "string")
      return exactly(value) - exactly(other);
    if (typeof value === "number" || typeof other === "number")
      return typeof value === "number" ? -1 : 1;
    return String(value ?? "").localeCompare(String(other ?? ""), "vi", { sensitivity: "accent" });
  };
  const tests: Record<string, () => boolean> = {
    between: () => order(first) * order(second) <= 0,
    notBetween: () => order(first) * order(second) > 0,
    equal: () => order(first) === 0,
    notEqual: () => order(first) !== 0,
    greaterThan: () => order(first) > 0,
    greaterThanOrEqual: () => order(first) >= 0,
    lessThan: () => order(first) < 0,
    lessThanOrEqual: () => order(first) <= 0,
  };
  return tests[operator]?.() ?? false;
}
