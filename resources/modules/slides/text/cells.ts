/** Cells that were copied in a workbook or a document, on their way into a table of a slide. */
import { splitTabbed } from "../../../../main/common/delimited.ts";
import { type Block, begins, onlyTable } from "../../common/copied/content.ts";
import { tellNotesLeft, withoutNotes } from "../../common/copied/notes.ts";
import { paragraphsOf, readCopiedWords } from "../../common/copied/read.ts";
import { say, worded } from "../../common/index.ts";
import type { Reply } from "../deck/changes.ts";
import type { Target } from "../deck/edit.ts";
import { tavri } from "../tavri.ts";
import { editsOfContents } from "./contents.ts";

const MOST_LINES = 75;

/** Row by row, what stands in each cell. */
export type Cells = (readonly Block[])[][];

/** The rows that a clipboard holds; nothing when it holds other text. */
export function cellsIn(data: DataTransfer): Cells | undefined {
  const { blocks } = readCopiedWords(withoutNotes(data));
  const table = onlyTable(blocks);
  if (table) {
    tellNotesLeft(data);
    return table.rows.map((places, row) =>
      Array.from(places, (place, column) =>
        place && begins(place, row, column) ? place.cell.blocks : [],
      ),
    );
  }
  const text = data.getData("text/plain");
  if (data.getData("text/html") || !text.includes("\t")) return undefined;
  return splitTabbed(text).map(cells => cells.map(paragraphsOf));
}

/** Writes cells into the chosen table, from the chosen cell on. */
export async function fillTable(target: Target, rows: Cells): Promise<Reply> {
  if (rows.length > MOST_LINES || rows.some(cells => cells.length > MOST_LINES))
    throw worded(
      say(
        "một bảng trên trang chiếu nhận nhiều nhất 75 hàng và 75 cột.",
        "a table on a slide takes at most 75 rows and 75 columns.",
      ),
    );
  const filled = await tavri.tables.fill({
    ...target,
    rows: rows.map(cells => cells.map(editsOfContents)),
  });
  if (filled) return filled;
  throw worded(
    say(
      "ở chỗ cần điền có ô đã gộp hoặc có công thức. Hãy tách các ô đó, hoặc chọn ô khác để bắt đầu.",
      "merged cells or an equation are in the way. Split those cells, or begin at another one.",
    ),
  );
}
