import { tavri } from "../tavri.ts";
import type { Reply } from "./changes.ts";
import type { Target } from "./edit.ts";

/** Adds a row or column beside one of the chosen table, and selects its first cell. A table with merged cells gets none. */
export async function addLine(
  target: Target,
  kind: "insert-row" | "insert-col",
  index: number,
  before = false,
): Promise<Reply> {
  const made = await tavri.tables.structure({ ...target, kind, index, before });
  const place = before ? index : index + 1;
  const cell = kind === "insert-row" ? { row: place, col: 0 } : { row: 0, col: place };
  return made && { ...made, cell };
}
