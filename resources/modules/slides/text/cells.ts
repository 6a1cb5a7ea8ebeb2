/** Cells that were copied in a workbook or a document, on their way into a table of a slide. */
import { rowsCopied, tableIn } from "../../common/copied-table.ts";
import { say, worded } from "../../common/index.ts";
import type { Reply } from "../deck/changes.ts";
import type { Target } from "../deck/edit.ts";
import { tavri } from "../tavri.ts";

const MOST_LINES = 75;

/** The rows that a clipboard holds; nothing when it holds other text. */
export function cellsIn(clipboard: DataTransfer): string[][] | undefined {
  const [html = "", text = ""] = ["text/html", "text/plain"].map(type => clipboard.getData(type));
  const table = tableIn(html);
  return text && (html ? table : text.includes("\t")) ? rowsCopied(text, table) : undefined;
}

/** Writes cells into the chosen table, from the chosen cell on. */
export async function fillTable(target: Target, rows: string[][]): Promise<Reply> {
  if (rows.length > MOST_LINES || rows.some(cells => cells.length > MOST_LINES))
    throw worded(
      say(
        "một bảng trên trang chiếu nhận nhiều nhất 75 hàng và 75 cột.",
        "a table on a slide takes at most 75 rows and 75 columns.",
      ),
    );
  const filled = await tavri.tables.fill({ ...target, rows });
  if (filled) return filled;
  throw worded(
    say(
      "ở chỗ cần điền có ô đã gộp hoặc có công thức. Hãy tách các ô đó, hoặc chọn ô khác để bắt đầu.",
      "merged cells or an equation are in the way. Split those cells, or begin at another one.",
    ),
  );
}
