/*
 * Writes the two parts of a pivot cache: the definition, which lists the fields and their shared
 * items, and the records, with one entry for each source row. A row or column field is stored as
 * an index into its shared items, and both parts take those items from dimensionOf, so they must
 * be made from the same layout. Calculated fields stand after the source fields in the definition
 * and have no place in the records.
 */
import { xmlElement } from "../../common/xml/patch.ts";
import { countedList } from "../package/elements.ts";
import { namespaces, partXml } from "../package/namespaces.ts";
import { rangeRef } from "../references/a1.ts";
import { formatCalcFormula, parseCalcFormula } from "./calculated-fields.ts";
import { groupLabel } from "./grouping.ts";
import { calculatedValues, dimensionOf, type PivotLayout } from "./layout.ts";
import type { SourceValue } from "./source.ts";

const declared = { xmlns: namespaces.main, "xmlns:r": namespaces.r };
const missing = "<m/>";

const recordsPart = (records: readonly string[]) =>
  partXml(
    xmlElement("pivotCacheRecords", { ...declared, count: records.length }, records.join("")),
  );

export const emptyPivotCacheRecordsXml = recordsPart([]);

/** The source as a cache holds it: a row or column field by the index of its item, any other by its value. */
export function pivotCacheRecordsXml(
  rows: readonly SourceValue[][],
  layout: PivotLayout,
  date1904: boolean,
): string {
  const writers = layout.fieldNames.map((_, field) => {
    const items = dimensionOf(layout, field)?.items;
    if (!items) return plainValueXml;
    // Reversed so that the first of two equal captions wins: for a, b, a the last entry set for
    // "a" is index 0.
    const entries = new Map(
      items.map((caption, index) => [caption, `<x v="${index}"/>`] as const).reverse(),
    );
    const grouping = layout.groupings?.find(({ fieldIndex }) => fieldIndex === field);
    // A grouped value is looked up by the label of its group, so 23 in steps of 10 from 0 is found
    // under "20-30". A value without an item is written as missing.
    return (value: SourceValue) =>
      entries.get(grouping ? groupLabel(grouping, value, date1904).label : String(value ?? "")) ??
      missing;
  });
  return recordsPart(
    rows.map(row => `<r>${writers.map((write, field) => write(row[field] ?? null)).join("")}</r>`),
  );
}

function plainValueXml(value: SourceValue): string {
  if (value === null || value === "") return missing;
  // The code "007" is no number 7.
  const isNumber = Number.isFinite(Number(value)) && String(Number(value)) === String(value);
  // The text "1.50" stays a string too, since it would come back as 1.5.
  return isNumber ? `<n v="${value}"/>` : xmlElement("s", { v: value });
}

export function pivotCacheDefinitionXml(
  recordsId: string,
  layout: PivotLayout,
  recordCount: number,
): string {
  const source = xmlElement("worksheetSource", {
    ref: rangeRef(layout.sourceArea),
    sheet: layout.sourceSheetName,
  });
  const fields = layout.fieldNames.map((name, field) => {
    const items = dimensionOf(layout, field)?.items.map(v => xmlElement("s", { v }));
    return xmlElement(
      "cacheField",
      { name, numFmtId: 0 },
      items?.length ? countedList("sharedItems", items) : "<sharedItems/>",
    );
  });
  // Parsing and formatting again stores the field names as the source spells them. The parser
  // throws on a bad formula, which validatePivotAddition has tried beforehand in addPivot.
  const calculated = calculatedValues(layout).map(({ calcName, formula = "" }) =>
    xmlElement("cacheField", {
      name: calcName,
      formula: formatCalcFormula(parseCalcFormula(formula, layout.fieldNames)),
      databaseField: 0,
      numFmtId: 0,
    }),
  );
  const attributes = {
    ...declared,
    "r:id": recordsId,
    refreshedBy: "dunmo",
    createdVersion: 8,
    refreshedVersion: 8,
    minRefreshableVersion: 3,
    recordCount,
  };
  return partXml(
    xmlElement(
      "pivotCacheDefinition",
      attributes,
      xmlElement("cacheSource", { type: "worksheet" }, source) +
        countedList("cacheFields", [...fields, ...calculated]),
    ),
  );
}
