import { ownAttribute, replaceContent, withAttributes } from "../../common/xml/patch.ts";
import { escapeXmlText } from "../../common/xml/tags.ts";
import { textOf } from "../package/elements.ts";
import type { CellRange } from "../records/shared.ts";
import { type CellPosition, parseCellRef, parseRangeRef } from "../references/a1.ts";
import { translateFormula } from "../references/formula.ts";
import { withPositions } from "./rows.ts";

/** A formula that is stored once, in the cell `origin`, for many cells of a range. */
export interface SharedFormula {
  readonly id: string;
  readonly formula: string;
  readonly origin: CellPosition;
  readonly range: CellRange;
}

const member = /<f\s[^>]*?\bt=["']shared["'][^>]*?(?:\/>|>[^<]*<\/f>)/g;
const idOf = (formulaXml: string) => /\ssi=["'](\d+)/.exec(formulaXml)?.[1];
const holdsRange = (formulaXml: string) => /\sref=/.test(formulaXml);

/** The ids of the shared formulas that are stored in a piece of a sheet. */
export function sharedFormulasIn(xml: string): string[] {
  return (
    xml
      .match(member)
      ?.filter(holdsRange)
      .flatMap(found => idOf(found) ?? []) ?? []
  );
}

/** The cell around a place in the text. */
function cellAt(rows: string, offset: number): CellPosition | undefined {
  const start = rows.lastIndexOf("<c", offset);
  return parseCellRef(/\sr=["'](\w+)/.exec(rows.slice(start, offset))?.[1] ?? "");
}

/** Rows in which each cell of the chosen groups has its own formula; the other groups stay byte for byte. */
export function unshareFormulas(rows: string, chosen: (group: SharedFormula) => boolean): string {
  if (!rows.includes("shared")) return rows;
  const placed = withPositions(rows);
  const groups = new Map<string | undefined, SharedFormula>();
  for (const { 0: xml, index } of placed.matchAll(member)) {
    if (!holdsRange(xml)) continue;
    const [id, origin, range] = [
      idOf(xml),
      cellAt(placed, index),
      parseRangeRef(ownAttribute(xml, "ref") ?? ""),
    ];
    const group = id && origin && range && { id, origin, range, formula: textOf(xml) };
    if (group && group.formula !== "" && chosen(group)) groups.set(id, group);
  }
  if (groups.size === 0) return rows;
  return placed.replace(member, (xml, offset: number) => {
    const group = groups.get(idOf(xml));
    const cell = group && cellAt(placed, offset);
    if (!cell) return xml;
    const formula = translateFormula(
      group.formula,
      cell.row - group.origin.row,
      cell.column - group.origin.column,
    );
    return replaceContent(
      withAttributes(xml, { t: null, ref: null, si: null }),
      escapeXmlText(formula),
    );
  });
}
