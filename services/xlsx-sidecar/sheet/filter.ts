/*
 * Turns the filter columns in a sheet's XML into checked records, each with either a list of
 * values or custom comparisons. A column that the schema refuses is dropped without an error, and
 * the limit counts only those that remain.
 */
import { isTrue } from "../../../main/common/values.ts";
import { childrenNamed, firstChild } from "../../../main/common/xml/tree.ts";
import { FilterColumn } from "../../../main/workbook/records/index.ts";
import type { Found } from "../package/xml.ts";

const mostColumns = 1000;

/** The columns of a sheet's filter that test values. Those that test colours, ranks or groups of dates are left out. */
export function readFilterColumns(frame: Found): FilterColumn[] {
  return childrenNamed(firstChild(frame, "autoFilter"), "filterColumn")
    .flatMap(column => {
      const read = { colId: Number(column.attributes.colId), ...criteriaOf(column) };
      return FilterColumn.safeParse(read).data ?? [];
    })
    .slice(0, mostColumns);
}

function criteriaOf(column: Found): object {
  const [listed, customs] = [firstChild(column, "filters"), firstChild(column, "customFilters")];
  if (listed && !firstChild(listed, "dateGroupItem"))
    return {
      values: childrenNamed(listed, "filter").map(({ attributes }) => attributes.val ?? ""),
      blank: isTrue(listed.attributes.blank),
    };
  // Only plain decimals become numbers: "12.50" gives 12.5, while "1e3" and an empty text stay
  // text. A column without custom filters gets an empty list here.
  const filters = childrenNamed(customs, "customFilter").map(
    ({ attributes: { operator, val = "" } }) => ({
      operator,
      val: /^-?\d+(?:\.\d+)?$/.test(val) ? Number(val) : val,
    }),
  );
  return { customs: { and: isTrue(customs?.attributes.and), filters } };
}
