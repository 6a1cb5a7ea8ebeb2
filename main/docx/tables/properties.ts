/** The property elements that tables, cells and table styles have in common. */
import { blend, hexToRgb, rgbToHex } from "../colors.ts";
import type { DocxBorders, DocxTableLook, Sides } from "../model/index.ts";
import { attributesOf, childrenNamed, firstChild, type Maybe } from "../xml/nodes.ts";
import {
  defined,
  filled,
  ifSet,
  isFalse,
  isHexColor,
  lookup,
  notEmpty,
  notNegative,
  numberOf,
  stripHash,
} from "../xml/values.ts";

const SHADING_PERCENT_TABLE = { pct12: 12.5, pct37: 37.5, pct62: 62.5, pct87: 87.5 };

/** The first that is written counts for its side. */
const outerSides = [
  ["w:top", "top"],
  ["w:left", "left"],
  ["w:bottom", "bottom"],
  ["w:right", "right"],
  ["w:start", "left"],
  ["w:end", "right"],
] as const;
const allSides = [...outerSides, ["w:insideH", "insideH"], ["w:insideV", "insideV"]] as const;

/** A width that is given in twips, not as a share or left to the layout. */
export function twipsOf(width: Maybe): number | undefined {
  return (width?.attributes["w:type"] ?? "dxa") === "dxa"
    ? numberOf(width?.attributes["w:w"])
    : undefined;
}

/** The one colour that a shading looks like from afar. */
export function shadingToFill(shd: Maybe): string | undefined {
  if (!shd) return undefined;
  const colorOf = (name: string) => {
    const color = stripHash(shd.attributes[name] ?? "");
    return isHexColor(color) ? color : undefined;
  };
  const fill = colorOf("w:fill");
  const pattern = shd.attributes["w:val"] ?? "clear";
  if (pattern === "solid") return colorOf("w:color") ?? "000000";
  const share = shareOfPattern(pattern);
  if (!(share > 0 && share <= 1)) return fill;
  return rgbToHex(
    blend(hexToRgb(colorOf("w:color")) ?? [0, 0, 0], hexToRgb(fill) ?? [255, 255, 255], share),
  );
}

function shareOfPattern(pattern: string): number {
  if (pattern.startsWith("pct"))
    return (lookup(SHADING_PERCENT_TABLE, pattern) ?? Number(pattern.slice(3))) / 100;
  if (!/stripe|cross/i.test(pattern)) return 0;
  return pattern.startsWith("thin") ? 0.25 : 0.5;
}

/** The borders that the children of that name give; a later child wins, side by side. */
export function mergeBorderElements(
  parent: Maybe,
  name: string,
  withInside: boolean,
): DocxBorders | undefined {
  const borders: DocxBorders = {};
  for (const element of childrenNamed(parent, name).reverse())
    for (const [childName, side] of withInside ? allSides : outerSides) {
      const { "w:val": style, "w:sz": size, "w:color": color } = attributesOf(element, childName);
      if (style)
        borders[side] ??= defined({
          style,
          szEighths: numberOf(size) || undefined,
          color: ifSet(notEmpty(color), stripHash),
        });
    }
  return filled(borders);
}

export function readCellMargins(element: Maybe): Sides<number> | undefined {
  if (!element) return undefined;
  const margins: Sides<number> = {};
  for (const [name, side] of outerSides)
    margins[side] ??= notNegative(twipsOf(firstChild(element, name)));
  return filled(margins);
}

/** Each flag from its own attribute, else from its bit of the older `w:val`, else as a new table has it. */
export function readTableLook(tblPr: Maybe): DocxTableLook {
  const look = attributesOf(tblPr, "w:tblLook");
  const written = Number.parseInt(look["w:val"] ?? "", 16);
  const bits = Number.isNaN(written) ? 0x04a0 : written;
  const isSet = (name: string, bit: number) =>
    look[name] === undefined ? (bits & bit) !== 0 : !isFalse(look[name]);
  return {
    firstRow: isSet("w:firstRow", 0x0020),
    lastRow: isSet("w:lastRow", 0x0040),
    firstColumn: isSet("w:firstColumn", 0x0080),
    lastColumn: isSet("w:lastColumn", 0x0100),
    bandedRows: !isSet("w:noHBand", 0x0200),
    bandedColumns: !isSet("w:noVBand", 0x0400),
  };
}
