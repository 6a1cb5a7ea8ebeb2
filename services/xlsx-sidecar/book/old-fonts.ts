import {
  fontForWords,
  fontOfLetters,
  oldFontsOf,
} from "../../../main/common/fonts/vietnamese-fonts.ts";
import type { CellData, CellStyle } from "../../../main/workbook/records/index.ts";
import type { Sheet } from "../sheet/sheet.ts";

const everything = { startRow: 0, startColumn: 0, endRow: Infinity, endColumn: Infinity };

/**
 * Names fonts of today in the place of those from before Unicode for which the texts are not written. To judge these it
 * takes all cells, for which only a workbook with such a font has to wait.
 */
export async function nameFontsOfLetters(
  styles: readonly CellStyle[],
  sheets: readonly Sheet[],
): Promise<void> {
  if (!styles.some(({ fontFamily = "" }) => fontForWords(fontFamily))) return;
  // A damaged sheet is reported by whoever reads it.
  await Promise.all(sheets.map(({ cells }) => cells.whole().catch(() => {})));
  const cells = sheets.flatMap(sheet => sheet.cells.within(everything));
  const fonts = oldFontsOf(textsIn(cells, styles));
  for (const { rich = [] } of cells)
    for (const run of rich) run.family = fontOfLetters(run.family, fonts);
  for (const style of styles) style.fontFamily = fontOfLetters(style.fontFamily, fonts);
}

function* textsIn(cells: readonly CellData[], styles: readonly CellStyle[]) {
  for (const { value, rich, styleIndex = 0 } of cells) {
    const { fontFamily = "" } = styles[styleIndex] ?? {};
    if (rich) for (const { family, text } of rich) yield [family ?? fontFamily, text] as const;
    else if (typeof value === "string") yield [fontFamily, value] as const;
  }
}
