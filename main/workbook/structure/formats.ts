import {
  type Attributes,
  childXml,
  childXmls,
  ownAttribute,
  withAttributes,
  xmlElement,
} from "../../common/xml/patch.ts";
import { highestNumber, numberAttribute, onlyIfOn } from "../package/elements.ts";
import type { StructuralOp } from "../records/cell-edits.ts";
import { lastColumn } from "../references/a1.ts";
import type { Span } from "../references/shift.ts";
import type { StyleResolver } from "../styles/interner.ts";
import {
  setElementAttributes,
  setSheetChild,
  setsSomething,
  type Worksheet,
} from "../worksheet/frame.ts";
import { setRowAttributes } from "../worksheet/rows.ts";

/** An operation that sets the size, format, outline level or visibility of rows or columns. */
type RangeOp = Extract<StructuralOp, { start: number }>;

/** The width of a digit of the usual font. */
const digitPixels = 7;

function sharedAttributes(op: RangeOp): Attributes {
  if ("hidden" in op) return { hidden: onlyIfOn(op.hidden) };
  if (!("level" in op)) return {};
  return {
    outlineLevel: op.level || null,
    collapsed: op.collapsed === undefined ? undefined : onlyIfOn(op.collapsed),
  };
}

export function applyRowRangeOp(rows: string, op: RangeOp): string {
  const attributes =
    "size" in op
      ? { ht: op.size && String(Math.round(op.size * 100) / 100), customHeight: onlyIfOn(op.size) }
      : sharedAttributes(op);
  return setRowAttributes(rows, op, () => attributes);
}

/** A frame whose column definitions are split at the ends of a span, and changed inside it. */
export function applyColumnRangeOp(
  frame: string,
  op: RangeOp,
  resolveStyle: StyleResolver,
): string {
  const attributesFor = (col: string): Attributes => {
    if ("style" in op) return { style: resolveStyle(numberAttribute(col, "style"), op.style) };
    if ("size" in op)
      return { width: op.size && String(op.size), customWidth: onlyIfOn(op.size), bestFit: null };
    return sharedAttributes(op);
  };
  const width = defaultWidthOf(frame);
  const changed = (old: string) => {
    const col = withAttributes(old, attributesFor(old), "last");
    // A definition without a width is drawn as a column of none.
    const needsWidth = saysSomething(col) && ownAttribute(col, "width") === undefined;
    return needsWidth ? withAttributes(col, { width }, "last") : col;
  };
  const cols = allColumns(childXmls(childXml(frame, "cols") ?? "", "col")).flatMap(
    ({ start, end, xml }) => {
      const inside = { start: Math.max(start, op.start), end: Math.min(end, op.end) };
      if (inside.start > inside.end) return colXml(xml, { start, end });
      return [
        colXml(xml, { start, end: inside.start - 1 }),
        colXml(changed(xml), inside),
        colXml(xml, { start: inside.end + 1, end }),
      ];
    },
  );
  const content = cols.join("");
  return setSheetChild(frame, "cols", content && xmlElement("cols", {}, content));
}

/** The definitions in order, with bare ones for the columns between them. */
function allColumns(cols: readonly string[]): (Span & { xml: string })[] {
  const defined = cols
    .map(xml => ({
      start: numberAttribute(xml, "min") - 1,
      end: numberAttribute(xml, "max") - 1,
      xml,
    }))
    .filter(({ start, end }) => Number.isInteger(start) && Number.isInteger(end) && start >= 0)
    .sort((a, b) => a.start - b.start);
  const gap = (next: number, end: number) => ({
    start: (defined[next - 1]?.end ?? -1) + 1,
    end,
    xml: '<col min="" max=""/>',
  });
  return [
    ...defined.flatMap((col, i) => [gap(i, col.start - 1), col]),
    gap(defined.length, lastColumn),
  ];
}

/** In digits. Unless the sheet states it: its base width and a margin, rounded up to eight pixels. */
function defaultWidthOf(frame: string): string {
  const format = childXml(frame, "sheetFormatPr");
  const pixels = Math.ceil((numberAttribute(format, "baseColWidth", 8) * digitPixels + 5) / 8) * 8;
  return String(
    numberAttribute(format, "defaultColWidth") || Math.floor((pixels / digitPixels) * 256) / 256,
  );
}

const saysSomething = (col: string) => withAttributes(col, { min: null, max: null }).includes("=");

/** A definition for a span; nothing when it has no column or says nothing. */
function colXml(xml: string, { start, end }: Span): string {
  return start <= end && saysSomething(xml)
    ? withAttributes(xml, { min: start + 1, max: end + 1 })
    : "";
}

/** A worksheet that states its deepest outline levels, from which programs size the margin of the outline. */
export function refreshOutlineSummary({ frame, rows }: Worksheet): Worksheet {
  const levels = {
    outlineLevelRow: highestNumber(rows, /<row\s[^>]*?\boutlineLevel=["'](\d+)/g) || null,
    outlineLevelCol: highestNumber(frame, /<col\s[^>]*?\boutlineLevel=["'](\d+)/g) || null,
  };
  const needsHeight = setsSomething(levels) && !childXml(frame, "sheetFormatPr");
  const attributes = needsHeight ? { defaultRowHeight: 15, ...levels } : levels;
  return { frame: setElementAttributes(frame, "sheetFormatPr", attributes), rows };
}
