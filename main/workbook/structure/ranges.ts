import {
  childSpans,
  childXml,
  childXmls,
  contentOf,
  editChildren,
  editElements,
  ownAttribute,
  replaceContent,
  withAttributes,
} from "../../common/xml/patch.ts";
import { isOn, numberAttribute, recounted, unlessEmpty } from "../package/elements.ts";
import { parseRangeList, parseRangeRef, rangeRef } from "../references/a1.ts";
import { type FormulaScope, shiftFormulaReferences } from "../references/formula.ts";
import { sizeOf } from "../references/ranges.ts";
import { shiftRuleFormula } from "../references/rule-formulas.ts";
import {
  type AxisShift,
  shiftIndex,
  shiftPlainReference,
  shiftSpan,
  spanOf,
  spansOverlap,
  withoutJoining,
} from "../references/shift.ts";
import { editFormulas } from "../worksheet/formulas.ts";

/** A list of ranges, parted by blanks, without those that are gone. */
function shiftRangeList(list: string, shift: AxisShift): string {
  return list
    .trim()
    .split(/\s+/)
    .flatMap(ref => shiftPlainReference(ref, shift) ?? [])
    .join(" ");
}

/** An element that follows its cells; nothing when they are all gone. */
export function followCells(xml: string, attribute: string, shift: AxisShift): string {
  const old = ownAttribute(xml, attribute);
  if (!old) return xml;
  const list = shiftRangeList(old, shift);
  return list === old ? xml : list && withAttributes(xml, { [attribute]: list });
}

/** An element with its `ref` shifted; one whose cells are all gone keeps the old. */
export const shiftRef = (xml: string, shift: AxisShift) => followCells(xml, "ref", shift) || xml;

/** Any part with its formulas following a shift. */
export function shiftFormulas(xml: string, shift: AxisShift, scope: FormulaScope): string {
  return editFormulas(xml, formula => shiftFormulaReferences(formula, shift, scope));
}

/** A format or a validation with its formulas, which are written for the first cell of this list. */
function shiftRuleFormulas(
  xml: string,
  list: string | undefined,
  shift: AxisShift,
  scope: FormulaScope,
): string {
  return editFormulas(xml, formula =>
    shiftRuleFormula(formula, parseRangeList(list), shift, scope),
  );
}

/** Excel knows no merged area of a single cell. */
function followMerge(merge: string, shift: AxisShift): string {
  const moved = followCells(merge, "ref", withoutJoining(shift));
  const range = parseRangeRef(ownAttribute(moved, "ref") ?? "");
  return range && sizeOf(range) === 1 ? "" : moved;
}

/** A list after its entries changed: gone when it is empty, and counted when it was. */
const tidy = (list: string) => (ownAttribute(list, "count") ? recounted(list) : unlessEmpty(list));

const rangeLists = [
  ["hyperlinks", "hyperlink", "ref"],
  ["protectedRanges", "protectedRange", "sqref"],
  ["ignoredErrors", "ignoredError", "sqref"],
] as const;

/** A frame in which everything that covers or reads cells follows them. */
export function shiftSheetReferences(frame: string, shift: AxisShift, scope: FormulaScope): string {
  const followRule = (rule: string) => {
    const moved = followCells(rule, "sqref", shift);
    return moved && shiftRuleFormulas(moved, ownAttribute(rule, "sqref"), shift, scope);
  };
  let xml = editChildren(shiftFilters(frame, shift), "mergeCells", list =>
    tidy(editChildren(list, "mergeCell", merge => followMerge(merge, shift))),
  );
  for (const [list, entry, attribute] of rangeLists)
    xml = editChildren(xml, list, old =>
      tidy(editChildren(old, entry, item => followCells(item, attribute, shift))),
    );
  xml = editChildren(xml, "dataValidations", list =>
    tidy(editChildren(list, "dataValidation", followRule)),
  );
  xml = editChildren(xml, "conditionalFormatting", followRule);
  xml = editChildren(xml, "extLst", list => followInside(list, shift, scope));
  xml = editChildren(xml, "dimension", dimension => shiftDimension(dimension, shift));
  xml = editChildren(xml, shift.axis === "row" ? "rowBreaks" : "colBreaks", list =>
    shiftBreaks(list, shift),
  );
  return shift.axis === "column"
    ? editChildren(xml, "cols", cols => shiftColumnDefinitions(cols, shift))
    : xml;
}

/** The dimension is only a bound, so a move widens it where it would tear any other range apart. */
function shiftDimension(dimension: string, shift: AxisShift): string {
  if (!shift.swap) return shiftRef(dimension, shift);
  const range = parseRangeRef(ownAttribute(dimension, "ref") ?? "");
  const moved = { start: shift.swap.first.start, end: shift.swap.second.end };
  if (!range || !spansOverlap(spanOf(range, "row"), moved)) return dimension;
  const rows = {
    startRow: Math.min(range.startRow, moved.start),
    endRow: Math.max(range.endRow, moved.end),
  };
  return withAttributes(dimension, { ref: rangeRef({ ...range, ...rows }) });
}

/** A page break stays before its row or column, and goes with it. */
function shiftBreaks(list: string, shift: AxisShift): string {
  const breaks = childXmls(list, "brk")
    .flatMap(old => {
      const id = shiftIndex(numberAttribute(old, "id"), shift);
      return id ? withAttributes(old, { id }) : [];
    })
    .sort((a, b) => numberAttribute(a, "id") - numberAttribute(b, "id"));
  const manualBreakCount = breaks.filter(entry => isOn(entry, "man")).length;
  return recounted(
    withAttributes(replaceContent(list, breaks.join("")), { manualBreakCount }, "last"),
  );
}

function shiftColumnDefinitions(cols: string, shift: AxisShift): string {
  const shifted = editChildren(cols, "col", col => {
    const [min, max] = [numberAttribute(col, "min"), numberAttribute(col, "max")];
    if (!(min >= 1 && max >= min)) return col;
    const span = shiftSpan(min - 1, max - 1, shift);
    return span ? withAttributes(col, { min: span.start + 1, max: span.end + 1 }) : "";
  });
  return unlessEmpty(shifted);
}

/** A frame or a table whose filter and sort order follow their cells, or go with them. */
export function shiftFilters(xml: string, shift: AxisShift): string {
  const follow = (element: string) => followCells(element, "ref", shift);
  const filtered = editChildren(xml, "autoFilter", filter =>
    follow(shiftFilterColumns(filter, shift)),
  );
  return editElements(filtered, "sortState", state =>
    follow(editChildren(state, "sortCondition", follow)),
  );
}

/** The columns of a filter are counted from its first, so they move when columns come or go inside it. */
function shiftFilterColumns(filter: string, shift: AxisShift): string {
  const range = shift.axis === "column" && parseRangeRef(ownAttribute(filter, "ref") ?? "");
  const span = range && shiftSpan(range.startColumn, range.endColumn, shift);
  if (!span) return filter;
  return editChildren(filter, "filterColumn", column => {
    const index = shiftIndex(range.startColumn + numberAttribute(column, "colId"), shift);
    return index === null ? "" : withAttributes(column, { colId: index - span.start });
  });
}

/** Sparklines, and the formats and validations of extensions, go with their cells; a list that loses its last goes too. */
function followInside(xml: string, shift: AxisShift, scope: FormulaScope): string {
  if (!xml.includes("<xm:sqref")) return shiftFormulas(xml, shift, scope);
  const sqref = childXml(xml, "xm:sqref");
  if (sqref) {
    const [old, list] = [contentOf(sqref), shiftRangeList(contentOf(sqref), shift)];
    const moved = list && editChildren(xml, "xm:sqref", element => replaceContent(element, list));
    return moved && shiftRuleFormulas(moved, old, shift, scope);
  }
  const names = childSpans(xml).map(({ name }) => name);
  const changed = editChildren(xml, names, child => followInside(child, shift, scope));
  return names.includes("x14:sparklines") && !changed.includes("<x14:sparklines")
    ? ""
    : tidy(changed);
}
