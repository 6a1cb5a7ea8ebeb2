/*
 * Turns the XML of a pivot table and of its cache definition into one checked record. The source,
 * the groupings and the cache fields are read first, because data fields and the test for
 * calculated dimensions look fields up by their index in the cache. Each reader gets the same
 * report callback and carries on after using it, so one pass can collect several reasons. Filters
 * and row and column lines come last, while the record is put together.
 */
import { childXml, childXmls, elementXml, nameOf, ownAttribute } from "../../common/xml/patch.ts";
import { decodeXml } from "../../common/xml/tags.ts";
import { PivotDefinitionError } from "../errors.ts";
import { isOn, numberAttribute } from "../package/elements.ts";
import { withoutRootPrefix } from "../package/namespaces.ts";
import {
  PivotDefinitionModel,
  type PivotGrouping,
  PivotGroupingSpec,
  type PivotLine,
  PivotShowDataAs,
} from "../records/pivots.ts";
import type { CellValue } from "../records/shared.ts";
import { calcFormulaProblem } from "./calculated-fields.ts";
import { filterTypes } from "./definition.ts";

type Model = PivotDefinitionModel;

/** Takes a reason why the pivot cannot be computed anew. */
type Report = (reason: string) => void;

/**
 * Other subtotals, such as var, are still read into the record but add a reason not to recompute.
 */
const SUPPORTED_PIVOT_AGGREGATIONS = [
  "sum",
  "count",
  "countNums",
  "average",
  "max",
  "min",
  "product",
];

/**
 * A missing list counts as an empty one.
 */
const entriesOf = (xml: string, list: string, name: string) =>
  childXmls(childXml(xml, list) ?? "", name);
/**
 * Keeps a missing attribute apart from a stored 0, which is a valid item position.
 */
const indexOrNull = (xml: string, name: string) =>
  ownAttribute(xml, name) === undefined ? null : numberAttribute(xml, name);

/**
 * A pivot table and its cache definition as one validated record. What cannot be computed anew becomes a
 * reason in `unsupported`; only a pivot without a place, or beyond the record's bounds, fails.
 */
export function parsePivotDefinition(pivotTableXml: string, cacheDefinitionXml: string): Model {
  const [table, cache] = [withoutRootPrefix(pivotTableXml), withoutRootPrefix(cacheDefinitionXml)];
  const location = childXml(table, "location");
  if (!location) throw new PivotDefinitionError("pivotTable part has no location element.");
  const outputRef = ownAttribute(location, "ref");
  if (!outputRef) throw new PivotDefinitionError("pivotTable location has no ref.");

  // All readers append to this one array. The filters are read while the argument of parse is
  // being built, so their reasons are in it before the record is checked.
  const unsupported: string[] = [];
  const report: Report = reason => unsupported.push(reason);
  const source = readSource(cache, report);
  const fields = readFields(cache, readGroupings(table, report), report);
  const [rowFields = [], colFields = []] = ["rowFields", "colFields"].map(list =>
    entriesOf(table, list, "field").map(field => numberAttribute(field, "x")),
  );
  const dataFields = readDataFields(table, fields, report);
  const pageFields = entriesOf(table, "pageFields", "pageField").map(xml => ({
    field: numberAttribute(xml, "fld"),
    item: indexOrNull(xml, "item"),
  }));
  // The set reports a field once even if it sits on several axes. The column axis can hold -2 for
  // the values, which is no cache field, so the lookup must tolerate undefined.
  for (const index of new Set([
    ...rowFields,
    ...colFields,
    ...pageFields.map(({ field }) => field),
  ]))
    if (fields[index]?.formula !== undefined)
      report(
        `calculated field "${fields[index].name}" is used as a dimension, recompute not supported`,
      );

  // Throws when the record breaks a bound of the model, unlike the findings above, which only add
  // to unsupported.
  return PivotDefinitionModel.parse({
    outputRef,
    firstDataRow: numberAttribute(location, "firstDataRow", 1),
    firstDataCol: numberAttribute(location, "firstDataCol", 1),
    fields,
    fieldItems: entriesOf(table, "pivotFields", "pivotField").map(readItems),
    rowFields,
    colFields,
    rowLines: readPivotLines(childXml(table, "rowItems"), rowFields.length),
    colLines: readPivotLines(childXml(table, "colItems"), colFields.length),
    dataFields,
    pageFields,
    filters: entriesOf(table, "filters", "filter").flatMap(xml => readFilter(xml, report)),
    ...source,
    unsupported,
  } satisfies Model);
}

function readSource(cache: string, report: Report): Pick<Model, "sourceSheet" | "sourceRef"> {
  const source = childXml(childXml(cache, "cacheSource"), "worksheetSource");
  const [sourceSheet = "", sourceRef = ""] = [
    ownAttribute(source, "sheet"),
    ownAttribute(source, "ref"),
  ];
  // A relationship id wins over sheet and ref, since these then describe a range outside this
  // workbook. Whatever is missing is returned as an empty string along with the reason.
  if (!source || ownAttribute(source, "r:id"))
    report("the data source is not a worksheet range (external/consolidated source)");
  else if (!sourceSheet || !sourceRef)
    report("the data source uses a defined name, recompute not supported yet");
  return { sourceSheet, sourceRef };
}

function readGroupings(table: string, report: Report): Map<number, PivotGrouping> {
  const groupings = new Map<number, PivotGrouping>();
  // The groupings are a JSON list in an attribute, hence the decoding of entities before parsing.
  // The element may carry any namespace prefix; without it the list is empty and nothing is
  // reported.
  const stored = /<(?:[\w.-]+:)?vstPivotGroupings\s(?:[^>]*?\s)?v="([^"]*)"/.exec(table)?.[1];
  try {
    for (const entry of JSON.parse(decodeXml(stored ?? "[]"))) {
      const { fieldIndex, ...grouping } = PivotGroupingSpec.parse(entry);
      // Entries before a faulty one stay in the map, because the catch lies outside the loop.
      groupings.set(fieldIndex, grouping);
    }
  } catch {
    report("grouped-field extension metadata cannot be parsed");
  }
  return groupings;
}

function readFields(
  cache: string,
  groupings: ReadonlyMap<number, PivotGrouping>,
  report: Report,
): Model["fields"] {
  const elements = entriesOf(cache, "cacheFields", "cacheField");
  const fields = elements.map((xml, index) => ({
    name: ownAttribute(xml, "name") ?? "",
    sharedItems: childXmls(childXml(xml, "sharedItems") ?? "").map(readSharedItem),
    grouping: groupings.get(index),
    formula: ownAttribute(xml, "formula")?.replace(/^\s*=/, ""),
  }));
  // Formulas may refer to source fields only, so calculated names are left out of this list. Its
  // length is also the first index a calculated field may have: in Region, Tax, Sales there are
  // two source fields, and Tax at index 1 is reported.
  const sourceNames = fields.filter(({ formula }) => formula === undefined).map(({ name }) => name);
  for (const [index, { name, formula }] of fields.entries()) {
    if (formula === undefined) continue;
    const problem = calcFormulaProblem(formula, sourceNames);
    if (index < sourceNames.length)
      report(
        `calculated field "${name}" does not come after the source fields, recompute not supported`,
      );
    else if (problem)
      report(`the formula of calculated field "${name}" does not support recompute (${problem})`);
  }
  // Groups stored in the cache itself are not turned into a grouping; only those from the
  // extension metadata are.
  for (const [index, xml] of elements.entries())
    if (childXml(xml, "fieldGroup"))
      report(`grouped field "${fields[index]?.name}" does not support recompute`);
  return fields;
}

/**
 * Text and dates both take the default branch, so a date remains the text that was stored.
 */
function readSharedItem(xml: string): CellValue {
  switch (nameOf(xml)) {
    case "n":
      return numberAttribute(xml, "v");
    case "b":
      return isOn(xml, "v");
    case "m":
      return null;
    case "e":
      return ownAttribute(xml, "v") ?? "#ERROR";
    default:
      return ownAttribute(xml, "v") ?? "";
  }
}

/** The items of a field without its totals, which carry a type. */
function readItems(pivotField: string): Model["fieldItems"][number] {
  return entriesOf(pivotField, "items", "item")
    .filter(item => (ownAttribute(item, "t") ?? "data") === "data")
    .map(item => ({ x: indexOrNull(item, "x"), hidden: isOn(item, "h") }));
}

function readDataFields(
  table: string,
  fields: Model["fields"],
  report: Report,
): Model["dataFields"] {
  const dataFields = entriesOf(table, "dataFields", "dataField").map(xml => {
    // A missing mode means normal, which leaves showDataAs unset without a reason.
    const mode = ownAttribute(xml, "showDataAs") ?? "normal";
    const showDataAs = PivotShowDataAs.safeParse(mode).data;
    if (!showDataAs && mode !== "normal")
      report(`"show values as" mode "${mode}" does not support recompute`);
    // The index points into the cache fields, so a value over a calculated field picks up its
    // formula here: field 3 in the tests gives the formula of Tax.
    const field = numberAttribute(xml, "fld");
    return {
      name: ownAttribute(xml, "name") ?? "",
      field,
      subtotal: ownAttribute(xml, "subtotal") ?? "sum",
      showDataAs,
      formula: fields[field]?.formula,
    };
  });
  for (const { subtotal } of dataFields)
    if (!SUPPORTED_PIVOT_AGGREGATIONS.includes(subtotal))
      report(`aggregation "${subtotal}" does not support recompute`);
  if (dataFields.length === 0) report("this pivot table has no data fields");
  return dataFields;
}

function readFilter(xml: string, report: Report): Model["filters"] {
  const [type, field] = [ownAttribute(xml, "type") ?? "", numberAttribute(xml, "fld")];
  // Only these label tests are recognised; any other type goes on to the value filters below.
  const op = (["equal", "contains", "beginsWith"] as const).find(
    test => filterTypes[test] === type,
  );
  if (op) return [{ kind: "label", field, op, value: ownAttribute(xml, "stringValue1") ?? "" }];

  const measured = {
    kind: "value",
    field,
    dataField: numberAttribute(xml, "iMeasureFld"),
  } as const;
  const top = elementXml(xml, "top10");
  const count = numberAttribute(top, "val");
  // A missing top attribute counts as true. With 0 or false the filter keeps the lowest items,
  // which is not supported, so it falls through to the report.
  if (
    type === filterTypes.top &&
    count >= 1 &&
    !/^(?:0|false)$/.test(ownAttribute(top, "top") ?? "")
  )
    return [{ ...measured, op: "top", count }];
  // A missing bound must not pass for 0, so it becomes NaN. The sum a + b is then NaN too, which
  // lets one check cover both bounds.
  const [a = Number.NaN, b = Number.NaN] = childXmls(elementXml(xml, "customFilters") ?? "").map(
    test => numberAttribute(test, "val", Number.NaN),
  );
  if (type === filterTypes.greaterThan && Number.isFinite(a))
    return [{ ...measured, op: "greaterThan", from: a }];
  // The two bounds may be stored in either order; 9 and 0.5 give from 0.5 to 9.
  if (type === filterTypes.between && Number.isFinite(a + b))
    return [{ ...measured, op: "between", from: Math.min(a, b), to: Math.max(a, b) }];
  // Also reached by supported types whose count or bounds are unusable.
  report(`value/label filter (pivotFilters) type "${type}" does not support recompute`);
  return [];
}

/** A stored line names only what differs from the line before; here each names all its members. */
function readPivotLines(items: string | undefined, fieldCount: number): PivotLine[] {
  // Without a list of lines there is still one line to show, with no members.
  if (items === undefined) return [{ t: "data", members: [], depth: 0, dataField: 0 }];
  // Shared by all lines, as each overwrites only the members from position r on. After [0, 0], a
  // line with r 1 and member 1 starts at depth 1 and gives [0, 1] at depth 2. A default line with
  // the one member 0 then starts at 0, ends at depth 1 and becomes [0, null].
  const members = new Array<number | null>(fieldCount).fill(null);
  let dataField = 0;
  return childXmls(items, "i").map(line => {
    const t = ownAttribute(line, "t") ?? "data";
    let depth = numberAttribute(line, "r");
    for (const member of childXmls(line, "x")) members[depth++] = numberAttribute(member, "v");
    // A total has no members below its own level, so those left by the line before are cleared.
    if (t !== "data") members.fill(null, depth, fieldCount);
    dataField = numberAttribute(line, "i", dataField);
    // The copy is needed because the next line changes the shared array. A grand total may store a
    // member, yet its depth is 0.
    return {
      t,
      members: Array.from(members, member => member ?? null),
      depth: t === "grand" ? 0 : depth,
      dataField,
    };
  });
}
