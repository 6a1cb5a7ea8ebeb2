/*
 * Writes a sheet's filter and the row visibility that goes with it into the worksheet XML. The
 * sheet is split into its frame and its rows, the frame gets the autoFilter element, the rows get
 * their hidden marks, and both are joined again. Without a filter the element is empty text, yet
 * the rows are still updated.
 */
import { xmlElement } from "../../common/xml/patch.ts";
import { onlyIfOn } from "../package/elements.ts";
import type { FilterColumn, FilterState } from "../records/sheet-states.ts";
import { lastRow, rangeRef } from "../references/a1.ts";
import { joinWorksheet, setSheetChild, splitWorksheet } from "../worksheet/frame.ts";
import { setRowAttributes } from "../worksheet/rows.ts";

/** A worksheet with a filter, or none, and with the rows hidden that the page found it to hide. */
export function applyFilterState(
  xml: string,
  { filter, hiddenRows, visibilityRange }: FilterState,
): string {
  const { frame, rows } = splitWorksheet(xml);
  const columns = filter?.columns.toSorted((a, b) => a.colId - b.colId).map(filterColumnXml);
  const element = filter
    ? xmlElement("autoFilter", { ref: rangeRef(filter.range) }, columns?.join(""))
    : "";
  // Row indexes count from 0, so index 2 is the row with r="3".
  const hidden = new Set(hiddenRows);
  // The header row is left out, so its visibility stays untouched even when its index is listed.
  const managed = {
    start: visibilityRange.startRow + 1,
    end: Math.min(visibilityRange.endRow, lastRow),
  };
  return joinWorksheet({
    frame: setSheetChild(frame, "autoFilter", element),
    rows: setRowAttributes(rows, managed, row => ({ hidden: onlyIfOn(hidden.has(row)) })),
  });
}

function filterColumnXml({ colId, values, blank, customs }: FilterColumn): string {
  // The file format takes one kind of criteria for a column.
  if (values || blank) {
    const entries = values?.map(val => xmlElement("filter", { val })).join("");
    return xmlElement(
      "filterColumn",
      { colId },
      xmlElement("filters", { blank: onlyIfOn(blank) }, entries),
    );
  }
  if (!customs) return "";
  // The format reads a missing operator as "equal", so that one is left out.
  const conditions = customs.filters.map(({ operator, val }) =>
    xmlElement("customFilter", {
      operator: operator === "equal" ? null : operator,
      val: String(val),
    }),
  );
  return xmlElement(
    "filterColumn",
    { colId },
    xmlElement("customFilters", { and: onlyIfOn(customs.and) }, conditions.join("")),
  );
}
