/*
 * Makes and changes the XML of one cell as text. An edit first settles the style index, then
 * either builds the cell anew from its formula, value or rich text, or changes just the s
 * attribute of the one that stands. Computed results take a separate way, which replaces the
 * stored result and leaves the formula alone.
 */
import {
  appendContent,
  removeChildren,
  withAttributes,
  xmlElement,
} from "../../common/xml/patch.ts";
import { escapeXmlText } from "../../common/xml/tags.ts";
import type { CellEdit } from "../records/cell-edits.ts";
import type { FormulaValue } from "../records/save.ts";
import type { RichTextRun } from "../records/shared.ts";
import { isArrayFormula } from "../references/array-formula.ts";
import { storedFormula } from "../references/stored-formula.ts";
import { colorElement } from "../styles/colors.ts";
import type { StyleResolver } from "../styles/interner.ts";
import { encodeCellText, textElement } from "../worksheet/cell-text.ts";

/** What an edit says of its cell. */
export type CellChange = Omit<CellEdit, "sheetId" | "row" | "column">;

/** A cell after an edit. An empty text stands for a cell without an element, before as after. */
export function applyCellEdit(
  cell: string,
  ref: string,
  edit: CellChange,
  resolveStyle: StyleResolver,
): string {
  // Undefined, for a cell that names no style, is kept apart from 0: the first writes no s
  // attribute, the second writes s="0", as a reset does.
  const own = cell === "" ? undefined : cellStyleIndex(cell);
  const base = edit.styleReset ? 0 : own;
  // The reset comes before the new style: a cell with s="3" that is reset and made bold gets bold
  // upon style 0, not upon 3.
  const style = edit.style ? resolveStyle(base ?? 0, edit.style) : base;
  if (edit.writeValue) return buildCellXml(ref, edit, style);
  return cell === ""
    ? buildCellXml(ref, { value: null }, style)
    : withAttributes(cell, { s: style }, "last");
}

function cellStyleIndex(cell: string): number | undefined {
  const digits = /^<c[^>]*?\ss=["'](\d+)/.exec(cell)?.[1];
  return digits === undefined ? undefined : Number(digits);
}

/** Text is stored in the cell itself, so the shared strings never change. */
function buildCellXml(
  ref: string,
  { value, formula, rich }: Pick<CellChange, "value" | "formula" | "rich">,
  style?: number,
): string {
  const start = style === undefined ? `<c r="${ref}"` : `<c r="${ref}" s="${style}"`;
  // A formula goes before the value, which is not written with it; the result comes later through
  // writeCachedFormulaValue.
  if (formula) {
    // The array covers the one cell that holds the formula, so its ref is the cell's own.
    const array = isArrayFormula(formula.replace(/^=/, "")) ? ` t="array" ref="${ref}"` : "";
    return `${start}><f${array}>${escapeXmlText(storedFormula(formula))}</f></c>`;
  }
  if (value === null) return style === undefined ? "" : `${start}/>`;
  if (typeof value === "number") return `${start}><v>${value}</v></c>`;
  if (typeof value === "boolean") return `${start} t="b"><v>${Number(value)}</v></c>`;
  return `${start} t="inlineStr"><is>${rich?.length ? rich.map(runXml).join("") : textElement(value)}</is></c>`;
}

function runXml(run: RichTextRun): string {
  // Falsy entries are filtered out, so a size of 0 or a color without six hex digits adds nothing.
  const properties = [
    run.bold && "<b/>",
    run.italic && "<i/>",
    run.strikethrough && "<strike/>",
    run.underline && "<u/>",
    run.size && `<sz val="${run.size}"/>`,
    run.color && /^#?[\da-f]{6}$/i.test(run.color) && colorElement(run.color),
    run.family && xmlElement("rFont", { val: run.family }),
    run.vertAlign && `<vertAlign val="${run.vertAlign}"/>`,
  ]
    .filter(Boolean)
    .join("");
  return `<r>${properties && `<rPr>${properties}</rPr>`}${textElement(run.text)}</r>`;
}

/** A cell with the computed result of its formula, or of the array that fills it. */
export function writeCachedFormulaValue(cell: string, value: FormulaValue["value"]): string {
  // The old type goes with the old result, or a number put into a cell with t="str" would still be
  // read as text.
  const bare = withAttributes(removeChildren(cell, ["v", "is"]), { t: null });
  if (value === null || value === "") return bare;
  const [t, stored] =
    typeof value === "string"
      ? ["str", encodeCellText(value)]
      : [typeof value === "boolean" ? "b" : null, Number(value)];
  return appendContent(withAttributes(bare, { t }, "last"), `<v>${stored}</v>`);
}
