/*
 * Writes print and view settings into the XML frame of a worksheet. The frame passes through one
 * step per group of settings, each taking the result of the step before, and a setting that is
 * undefined leaves its part of the frame as it was. Values equal to the usual ones are removed
 * rather than written, so applying defaults to a plain sheet does not change it. Child elements
 * have to stand in a fixed order, which is why insertions go through helpers that know that order.
 */
import {
  appendContent,
  childXml,
  contentOf,
  editChildren,
  ownAttribute,
  removeChildren,
  replaceContent,
  withAttributes,
  xmlElement,
} from "../../common/xml/patch.ts";
import { changeChild, onlyIfOn, unlessEmpty } from "../package/elements.ts";
import type { HeaderFooterSections, PageSetupState } from "../records/sheet-states.ts";
import { cellRef, lastColumn, lastRow } from "../references/a1.ts";
import { encodeCellText } from "../worksheet/cell-text.ts";
import { setElementAttributes, setSheetChild, worksheetOrder } from "../worksheet/frame.ts";

/** In inches. */
const MARGIN_PRESETS = {
  normal: { left: "0.7", right: "0.7", top: "0.75", bottom: "0.75", header: "0.3", footer: "0.3" },
  wide: { left: "1", right: "1", top: "1", bottom: "1", header: "0.5", footer: "0.5" },
  narrow: {
    left: "0.25",
    right: "0.25",
    top: "0.75",
    bottom: "0.75",
    header: "0.3",
    footer: "0.3",
  },
};

/**
 * Decides where a new child goes: an oddHeader added beside a stored firstHeader lands in front of
 * it.
 */
const headerFooterOrder = [
  "oddHeader",
  "oddFooter",
  "evenHeader",
  "evenFooter",
  "firstHeader",
  "firstFooter",
];

/** A setting as an attribute: left alone when it is not given, and removed when it has its usual value. */
function setting<T extends boolean | number>(
  value: T | undefined,
  usual: T,
): number | null | undefined {
  // With a usual value of 100, a scale of 80 gives 80, 100 gives null and so removes the
  // attribute, and undefined leaves it alone. Booleans become 1 or 0.
  return value === undefined ? undefined : value === usual ? null : Number(value);
}

/** A frame with the given print and view settings; all others stay. */
export function applyPageSetupState(frame: string, state: PageSetupState): string {
  let xml = editFirstView(frame, view => applyViewSettings(view, state));
  xml = setElementAttributes(xml, "printOptions", {
    gridLines: setting(state.printGridlines, false),
    headings: setting(state.printHeadings, false),
  });
  // A preset gives all six margins, so none of the stored ones survives.
  if (state.margins) xml = setElementAttributes(xml, "pageMargins", MARGIN_PRESETS[state.margins]);
  xml = setElementAttributes(xml, "pageSetup", {
    orientation: state.orientation,
    paperSize: state.paperSize,
    scale: setting(state.scale, 100),
    fitToWidth: setting(state.fitToWidth, 1),
    fitToHeight: setting(state.fitToHeight, 1),
  });
  if (state.fitToPage !== undefined) xml = setFitToPage(xml, state.fitToPage);
  if (state.header !== undefined) xml = setHeaderOrFooter(xml, "oddHeader", state.header);
  if (state.footer !== undefined) xml = setHeaderOrFooter(xml, "oddFooter", state.footer);
  // A break line runs across the whole sheet, so a row break extends to the last column and a
  // column break to the last row.
  if (state.rowBreaks) xml = writeManualBreaks(xml, "rowBreaks", state.rowBreaks, lastColumn);
  if (state.colBreaks) xml = writeManualBreaks(xml, "colBreaks", state.colBreaks, lastRow);
  return xml;
}

/** The views of the workbook's other windows stay. A sheet without a view gets one only when it has something to say. */
function editFirstView(frame: string, change: (view: string) => string): string {
  const views = childXml(frame, "sheetViews");
  if (views && childXml(views, "sheetView"))
    return setSheetChild(
      frame,
      "sheetViews",
      editChildren(views, "sheetView", (view, i) => (i === 0 ? change(view) : view)),
    );
  // The change is tried on a minimal view. If the same string comes back there was nothing to say,
  // and the frame is returned without a new sheetViews element.
  const plain = '<sheetView workbookViewId="0"/>';
  const view = change(plain);
  return view === plain
    ? frame
    : setSheetChild(frame, "sheetViews", xmlElement("sheetViews", {}, view));
}

function applyViewSettings(view: string, state: PageSetupState): string {
  const { frozenRows, frozenColumns } = state;
  // When just one of the two counts is given, the other becomes 0: frozenRows 1 alone also
  // unfreezes the columns. The stored pane stays only when both are undefined.
  const frozen =
    (frozenRows ?? frozenColumns) === undefined
      ? view
      : setFrozenPane(view, frozenRows ?? 0, frozenColumns ?? 0);
  const flags = {
    showGridLines: setting(state.showGridlines, true),
    showFormulas: setting(state.showFormulas, false),
    showRowColHeaders: setting(state.showHeadings, true),
  };
  return withAttributes(frozen, flags, "last");
}

function setFrozenPane(view: string, rows: number, columns: number): string {
  // The old pane goes, and with it the selections tied to a pane, since the new layout may not
  // have that pane. A selection without a pane attribute stays.
  const free = editChildren(removeChildren(view, "pane"), "selection", selection =>
    ownAttribute(selection, "pane") ? "" : selection,
  );
  if (rows === 0 && columns === 0) return free;
  // The counts are also the zero-based position of the first cell that scrolls: 2 rows and 1
  // column give B3 and bottomRight, 1 row alone gives A2 and bottomLeft. A split of 0 is left out.
  const pane = xmlElement("pane", {
    xSplit: columns || null,
    ySplit: rows || null,
    topLeftCell: cellRef(rows, columns),
    activePane: (rows > 0 ? "bottom" : "top") + (columns > 0 ? "Right" : "Left"),
    state: "frozen",
  });
  // The pane has to come before the selections in a view, so it goes in front of the remaining
  // content.
  return replaceContent(free, pane + contentOf(free));
}

function setFitToPage(frame: string, on: boolean): string {
  const exists = childXml(childXml(frame, "sheetPr"), "pageSetUpPr") !== undefined;
  // Switching off what is not there must not leave empty elements behind.
  if (!exists && !on) return frame;
  return changeChild(frame, "sheetPr", worksheetOrder, sheetPr =>
    editChildren(
      exists ? sheetPr : appendContent(sheetPr, "<pageSetUpPr/>"),
      "pageSetUpPr",
      setUp => withAttributes(setUp, { fitToPage: onlyIfOn(on) }),
    ),
  );
}

/** The headers and footers of first and even pages stay. */
function setHeaderOrFooter(
  frame: string,
  name: string,
  sections: HeaderFooterSections | null,
): string {
  // Left "A" and right "B" give "&LA&RB". A missing or empty section adds no code, so null
  // sections yield an empty text, which removes the element.
  const section = (code: string, text?: string) => (text ? code + text : "");
  const text =
    section("&L", sections?.left) +
    section("&C", sections?.center) +
    section("&R", sections?.right);
  return changeChild(frame, "headerFooter", worksheetOrder, old =>
    unlessEmpty(
      changeChild(
        old,
        name,
        headerFooterOrder,
        () => text && xmlElement(name, {}, encodeCellText(text)),
      ),
    ),
  );
}

function writeManualBreaks(
  frame: string,
  name: string,
  indexes: readonly number[],
  max: number,
): string {
  // Indexes [5, 2, 5] become 2 and 5, each once and ascending. 0 is dropped because nothing
  // precedes the first row or column. If no index is left, the empty string removes the whole
  // element.
  const ids = [...new Set(indexes)].filter(id => id > 0).sort((a, b) => a - b);
  const breaks = ids.map(id => xmlElement("brk", { id, max, man: 1 })).join("");
  return setSheetChild(
    frame,
    name,
    breaks && xmlElement(name, { count: ids.length, manualBreakCount: ids.length }, breaks),
  );
}
