import { rangeRef, sheetPrefix } from "../../../../main/workbook/references/index.ts";
import { widthOf } from "../../../../main/workbook/references/ranges.ts";
import { formulaCells, type PlacedCell, withCells } from "./cells.ts";
import { type FormulaUser, nameOfUser } from "./formula-users.ts";
import {
  type Book,
  hostIdOf,
  type Layout,
  layoutOf,
  type Pivot,
  type Ruling,
  type Sheet,
  sheetNamed,
  type Visual,
} from "./model.ts";
import { parseArea, startOf } from "./ranges.ts";
import { refusal } from "./texts.ts";

/**
 * `home` is the sheet that it stands in, `user` what holds it. One of a rule is written for the first of many cells.
 */
type FormulaChange = (formula: string, home: Sheet | undefined, user: FormulaUser) => string;

/** Whether its result changes with the day. */
export const asksForTime = (formula = "") => /\b(?:TODAY|NOW)\(/i.test(formula);

/** Ends when `mapFormulas` meets every formula of the workbook. */
export async function loadFormulas(book: Book): Promise<void> {
  await Promise.all(book.sheets.map(sheet => sheet.file.loadFormulas()));
}

/**
 * A workbook with every formula replaced: in cells, names, rules, charts and new pivots. None counts as the user's change, for
 * this follows what a save does by itself.
 */
export function mapFormulas(book: Book, change: FormulaChange): Book {
  return {
    ...book,
    names: book.names.map(name => ({
      ...name,
      formula: change(name.formula, undefined, { kind: "name", title: name.name }),
    })),
    sheets: book.sheets.map(sheet => ({
      ...withCells(sheet, changedCells(sheet, change)),
      own: { ...sheet.own, ...changedLayout(book, sheet, change) },
    })),
  };
}

function changedCells(sheet: Sheet, change: FormulaChange): PlacedCell[] {
  return formulaCells(sheet).flatMap(([place, cell]): PlacedCell[] => {
    const formula = cell.formula && change(cell.formula, sheet, place);
    return formula === cell.formula ? [] : [[place, { ...cell, formula }]];
  });
}

/** Only the parts that change: the others may still be growing as the file is read. */
function changedLayout(book: Book, sheet: Sheet, change: FormulaChange): Partial<Layout> {
  const layout = layoutOf(sheet);
  const nextOf = (user: FormulaUser) => (formula: string) => change(formula, sheet, user);
  const parts = {
    rules: layout.rules.map(rule => ruleWith(rule, nextOf(userOfRule("rule", rule)))),
    validations: layout.validations.map(rule =>
      ruleWith(rule, nextOf(userOfRule("validation", rule))),
    ),
    sparklines: layout.sparklines.map(line => ({
      ...line,
      sourceRef: nextOf({ kind: "sparkline", place: line })(line.sourceRef),
    })),
    links: layout.links.map(link =>
      link.changed && link.target?.startsWith("#")
        ? { ...link, target: `#${nextOf({ kind: "link", place: link })(link.target.slice(1))}` }
        : link,
    ),
    pivots: layout.pivots.map(pivot =>
      changedPivot(book, pivot, nextOf({ kind: "pivot", place: startOf(pivot.range) })),
    ),
  };
  const differing = Object.entries(parts).filter(
    ([key, part]) => JSON.stringify(part) !== JSON.stringify(layout[key as keyof Layout]),
  );
  const visuals = layout.visuals.map(visual => {
    const { fromRow: row, fromColumn: column } = visual.anchor;
    const { title } = visual.chart ?? {};
    return changedChart(visual, nextOf({ kind: "chart", title, place: { row, column } }));
  });
  return { ...Object.fromEntries(differing), visuals };
}

export const userOfRule = (
  kind: "rule" | "validation",
  { ranges: [first] }: Ruling,
): FormulaUser => ({
  kind,
  place: first && startOf(first),
});

/** A format or a validation with every formula replaced. */
export function ruleWith<T extends Ruling>(rule: T, next: (formula: string) => string): T {
  const cfvos = rule.cfvos?.map(bound => ({ ...bound, value: bound.value && next(bound.value) }));
  return { ...rule, formulas: rule.formulas.map(next), ...(cfvos && { cfvos }) };
}

function changedChart(visual: Visual, next: (formula: string) => string): Visual {
  const { chart } = visual;
  if (!chart || visual.removed) return visual;
  const series = chart.series.map(one => ({
    ...one,
    nameRef: one.nameRef && next(one.nameRef),
    valuesRef: one.valuesRef && next(one.valuesRef),
    categoriesRef: one.categoriesRef && next(one.categoriesRef),
  }));
  return { ...visual, chart: { ...chart, series } };
}

/** One that was laid out since the last save still says from which cells. */
function changedPivot(book: Book, pivot: Pivot, next: (formula: string) => string): Pivot {
  const { layout } = pivot;
  const source = book.sheets.find(sheet => hostIdOf(sheet) === layout?.sourceSheetId);
  if (!layout || !source) return pivot;
  const area = parseArea(next(`${sheetPrefix(source.name)}!${rangeRef(layout.sourceArea)}`));
  const sheet = area && sheetNamed(book, area.sheetName ?? "");
  if (!sheet) return pivot;
  // Its fields are counted from the first column.
  if (widthOf(area.range) !== widthOf(layout.sourceArea)) throw refusal("saveFirst");
  const sourceSheetId = hostIdOf(sheet);
  return { ...pivot, layout: { ...layout, sourceSheetId, sourceArea: area.range } };
}

/** Refuses while a formula uses the name. */
export function withoutName(book: Book, index: number): Book {
  const name = book.names[index]?.name.toUpperCase();
  const rest = { ...book, names: book.names.toSpliced(index, 1), namesChanged: true as const };
  return mapFormulas(rest, (formula, home, user) => {
    const words = formula
      .replace(/"[^"]*"/g, "")
      .toUpperCase()
      .match(/[\p{L}\p{N}_.]+/gu);
    if (name && words?.includes(name)) throw refusal("nameInUse", nameOfUser(home, user));
    return formula;
  });
}
