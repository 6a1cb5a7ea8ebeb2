import { childXml, childXmls } from "../../common/xml/patch.ts";
import { isOn, numberAttribute } from "../package/elements.ts";
import { lastColumn } from "../references/a1.ts";

// A place without a cell shows the format of its row, or else of its column. A cell shows only its own,
// so one that is made there has to take that format with it.

/** The format of each column of a frame; 0 for those without one. */
export function columnStyles(frame: string): ArrayLike<number> {
  const styles = new Uint32Array(lastColumn + 1);
  for (const col of childXmls(childXml(frame, "cols") ?? "", "col"))
    styles.fill(
      numberAttribute(col, "style"),
      numberAttribute(col, "min") - 1,
      numberAttribute(col, "max"),
    );
  return styles;
}

/** The format of a row; 0 when it has none. */
export const rowStyle = (row: string) =>
  isOn(row, "customFormat") ? numberAttribute(row, "s") : 0;

/** Whether a cell is missing, or says nothing but where it stands. */
export const isVacant = (cell: string) => /^(?:<c r="\w+"\s*\/>)?$/.test(cell);
