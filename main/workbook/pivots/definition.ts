/*
 * Builds the XML of a pivot table part from a layout, as pieces that pivotTableDefinitionXml
 * joins. The pieces refer to each other by number: a field by its place among the source fields,
 * with the calculated ones counted on after them, an item by its place in the list that
 * dimensionOf gives, and a value by its place in the layout's values. The cache lists its fields
 * and items in the same order, so a change of order here alone would make the table point at the
 * wrong ones. The layout is expected to have passed validatePivotAddition.
 */
import { type Attributes, xmlElement } from "../../common/xml/patch.ts";
import { countedList, onlyIfOn } from "../package/elements.ts";
import { namespaces, partXml } from "../package/namespaces.ts";
import type { PivotFilterSpec, PivotLineSpec, PivotValueSpec } from "../records/pivots.ts";
import { rangeRef } from "../references/a1.ts";
import { shortDateFormatId } from "../styles/short-date.ts";
import {
  axesOf,
  calculatedValues,
  dimensionOf,
  type PivotAxis,
  type PivotLayout,
} from "./layout.ts";

/** On a column axis, this field stands for the values. */
const valuesField = -2;

const captions = { sum: "Sum", count: "Count", average: "Average", max: "Max", min: "Min" };

/**
 * The file format reserves these ids, so they need no entry among the workbook's styles. Two codes
 * can share one, as "mm-dd-yy" and "m/d/yyyy" share 14.
 */
const builtinFormats: ReadonlyMap<string, number> = new Map([
  ["0", 1],
  ["0.00", 2],
  ["#,##0", 3],
  ["#,##0.00", 4],
  ["#,##0.00;(#,##0.00)", 4],
  ["0%", 9],
  ["0.00%", 10],
  ["0.00E+00", 11],
  ["# ?/?", 12],
  ["# ??/??", 13],
  ["mm-dd-yy", 14],
  ["m/d/yyyy", 14],
  ["d-mmm-yy", 15],
  ["h:mm AM/PM", 18],
  ["h:mm:ss AM/PM", 19],
  ["h:mm", 20],
  ["h:mm:ss", 21],
  ['_(* #,##0.00_);_(* (#,##0.00);_(* "-"??_);_(@_)', 43],
]);

/**
 * Gives undefined for a code that neither source knows.
 */
const builtinNumFmtId = (code: string) =>
  shortDateFormatId(code.trim()) ?? builtinFormats.get(code.trim());

/** The whole text of a pivot table part that shows a layout. */
export function pivotTableDefinitionXml(cacheId: number, layout: PivotLayout): string {
  const { row, column } = axesOf(layout);
  // With two or more row fields each gets a column of its own, which is why firstDataCol is their
  // count. The compact and outline forms must then be off both for the table and for its fields.
  const tabular = row.fields.length > 1;
  const attributes = {
    xmlns: namespaces.main,
    name: layout.name,
    cacheId,
    applyNumberFormats: 0,
    applyBorderFormats: 0,
    applyFontFormats: 0,
    applyPatternFormats: 0,
    applyAlignmentFormats: 0,
    applyWidthHeightFormats: 1,
    dataCaption: "Values",
    updatedVersion: 8,
    createdVersion: 8,
    minRefreshableVersion: 3,
    useAutoFormatting: 1,
    itemPrintTitles: 1,
    ...(tabular
      ? { compact: 0, compactData: 0, outline: 0, outlineData: 0 }
      : { outline: 1, outlineData: 1 }),
    multipleFieldFilters: 0,
  };
  const { pageFieldIndices = [], filters = [], values } = layout;
  const list = (name: string, entries: string[]) =>
    entries.length > 0 ? countedList(name, entries) : "";
  // The schema fixes the order of these children, so a new one has to go in at its proper place.
  // The lists that may be empty are left out whole, without a count of 0.
  const children = [
    xmlElement("location", {
      ref: rangeRef(layout.location),
      firstHeaderRow: 1,
      firstDataRow: Math.max(1, column.fields.length),
      firstDataCol: row.fields.length,
    }),
    pivotFieldsXml(layout, tabular ? { compact: 0, outline: 0 } : {}),
    axisXml("row", row),
    column.fields.length > 0 ? axisXml("col", column) : valueColumnsXml(values.length),
    list(
      "pageFields",
      pageFieldIndices.map(fld => xmlElement("pageField", { fld, hier: -1 })),
    ),
    list(
      "dataFields",
      values.map(value => dataFieldXml(value, layout)),
    ),
    xmlElement("pivotTableStyleInfo", {
      name: "PivotStyleLight16",
      showRowHeaders: 1,
      showColHeaders: 1,
      showRowStripes: 0,
      showColStripes: 0,
      showLastColumn: 1,
    }),
    list("filters", filters.map(filterXml)),
    buildPivotGroupingExt(layout),
  ];
  return partXml(xmlElement("pivotTableDefinition", attributes, children.join("")));
}

function pivotFieldsXml(layout: PivotLayout, form: Attributes): string {
  // The default item, which stands for the subtotal, comes after the real ones: three captions
  // make four items. A page field gets this item alone.
  const itemList = (items: string[]) => countedList("items", [...items, '<item t="default"/>']);
  const fields = layout.fieldNames.map((_, field) => {
    // A value with a formula does not mark a source field as data; its own field is added after
    // the source fields.
    const dataField = onlyIfOn(
      layout.values.some(value => value.formula === undefined && value.fieldIndex === field),
    );
    const dimension = dimensionOf(layout, field);
    if (dimension) {
      // Hidden items are given by their index within this field's level, the same number as x.
      const hidden = new Set(dimension.hidden);
      const items = dimension.items.map((_, x) =>
        xmlElement("item", { x, h: onlyIfOn(hidden.has(x)) }),
      );
      return xmlElement(
        "pivotField",
        { axis: dimension.axis === "row" ? "axisRow" : "axisCol", dataField, showAll: 0, ...form },
        itemList(items),
      );
    }
    return layout.pageFieldIndices?.includes(field)
      ? xmlElement("pivotField", { axis: "axisPage", dataField, showAll: 0 }, itemList([]))
      : xmlElement("pivotField", { dataField, showAll: 0, ...form });
  });
  // One for each calculated value and in their order, because dataFieldXml works out their field
  // numbers from that order.
  const calculated = calculatedValues(layout).map(() =>
    xmlElement("pivotField", { dataField: 1, showAll: 0, ...form }),
  );
  return countedList("pivotFields", [...fields, ...calculated]);
}

/**
 * Index 0 is passed as null, since a missing v means 0 in the format.
 */
const memberXml = (index: number) => xmlElement("x", { v: index || null });
const fieldsXml = (name: string, fields: readonly number[]) =>
  countedList(
    name,
    fields.map(x => xmlElement("field", { x })),
  );

function axisXml(axis: "row" | "col", { fields, lines }: PivotAxis): string {
  // Each line is compared with the full members of the line before, not with the shortened form
  // that was written for it.
  const items = lines.map((line, i) => lineXml(line, lines[i - 1]?.members ?? []));
  return (
    fieldsXml(`${axis}Fields`, fields) +
    countedList(`${axis}Items`, [...items, '<i t="grand"><x/></i>'])
  );
}

/** A line leaves out the leading members that it shares with the one before, but never its last. */
function lineXml({ t, members }: PivotLineSpec, previous: readonly number[]): string {
  const repeated = members.findIndex(
    (member, level) => member !== previous[level] || level === members.length - 1,
  );
  return xmlElement(
    "i",
    { r: repeated || null, t: t === "data" ? null : t },
    members.slice(repeated).map(memberXml).join(""),
  );
}

function valueColumnsXml(count: number): string {
  // A single value needs no field on the column axis, just one plain column. Several values are
  // spread over the columns by the values field, and i tells which value a column shows: left out
  // for the first, then 1, 2 and so on.
  if (count === 1) return countedList("colItems", ["<i/>"]);
  const columns = Array.from({ length: count }, (_, i) =>
    xmlElement("i", { i: i || null }, memberXml(i)),
  );
  return fieldsXml("colFields", [valuesField]) + countedList("colItems", columns);
}

function dataFieldXml(value: PivotValueSpec, layout: PivotLayout): string {
  const { fieldIndex, agg, calcName, showDataAs, numFmt } = value;
  // Found by identity, so the value must be the very object that stands in the layout, not a copy.
  // With 5 source fields the second calculated value gets the field number 5 + 1 = 6.
  const calculated = calculatedValues(layout).indexOf(value);
  // The sum is left unnamed because it is the format's default subtotal. A format of the value's
  // own goes before the percent format that showDataAs brings.
  return xmlElement("dataField", {
    name: `${captions[agg]} of ${calculated === -1 ? layout.fieldNames[fieldIndex] : calcName}`,
    fld: calculated === -1 ? fieldIndex : layout.fieldNames.length + calculated,
    subtotal: agg === "sum" ? null : agg,
    showDataAs,
    baseField: 0,
    baseItem: 0,
    numFmtId: numFmt ? builtinNumFmtId(numFmt) : showDataAs && builtinNumFmtId("0.00%"),
  });
}

/** The file's name for each test of a filter. */
export const filterTypes = {
  equal: "captionEqual",
  contains: "captionContains",
  beginsWith: "captionBeginsWith",
  top: "count",
  greaterThan: "valueGreaterThan",
  between: "valueBetween",
} as const;

function filterXml(filter: PivotFilterSpec, index: number): string {
  // A label filter carries the text that it compares; a value filter names the data field that it
  // measures, by its place among the values.
  const subject =
    filter.kind === "label" ? { stringValue1: filter.value } : { iMeasureFld: filter.dataField };
  const column = xmlElement("filterColumn", { colId: 0 }, criteriaXml(filter));
  return xmlElement(
    "filter",
    { fld: filter.field, type: filterTypes[filter.op], evalOrder: -1, id: index + 1, ...subject },
    xmlElement("autoFilter", { ref: "A1" }, column),
  );
}

function criteriaXml(filter: PivotFilterSpec): string {
  // Without an operator the format tests for equality, which is what the label tests rely on.
  const condition = (val: unknown, operator?: string) =>
    xmlElement("customFilter", { operator, val: String(val) });
  if (filter.kind === "label") {
    const { value, op } = filter;
    // The tests on a part of the text are equality with wildcards: "contains" with ab looks for
    // *ab*, "beginsWith" for ab*.
    return xmlElement(
      "customFilters",
      {},
      condition({ equal: value, contains: `*${value}*`, beginsWith: `${value}*` }[op]),
    );
  }
  if (filter.op === "top") return xmlElement("top10", { val: filter.count });
  if (filter.op === "greaterThan")
    return xmlElement("customFilters", {}, condition(filter.from, "greaterThan"));
  // Both ends belong to the range, so 10 to 20 keeps 10 and 20. The "and" is needed because custom
  // filters are otherwise joined by "or".
  return xmlElement(
    "customFilters",
    { and: 1 },
    condition(filter.from, "greaterThanOrEqual") + condition(filter.to, "lessThanOrEqual"),
  );
}

/** The cache holds only the captions of groups; the rules behind them are kept in an extension of our own. */
function buildPivotGroupingExt({ groupings = [] }: PivotLayout): string {
  if (groupings.length === 0) return "";
  // The groupings go in as one JSON string, so the property names of PivotGrouping are part of
  // what is saved, and renaming one changes the file's content.
  const rules = xmlElement("vst:vstPivotGroupings", { v: JSON.stringify(groupings) });
  return `<extLst><ext uri="{VST-PIVOT-GROUPINGS}" xmlns:vst="urn:vestrali:pivot">${rules}</ext></extLst>`;
}
