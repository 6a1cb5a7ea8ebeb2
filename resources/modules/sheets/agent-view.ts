import { compactRangeRef } from "../../../main/workbook/references/index.ts";
import type { Session } from "./session.ts";
import type { Area } from "./workbook/areas.ts";
import { cellAt } from "./workbook/cells.ts";
import type { Book, CellPosition, Sheet } from "./workbook/model.ts";
import { contains, placesIn } from "./workbook/ranges.ts";
import { holdSame } from "./workbook/writing.ts";

/** The workbook as the agent knows it: as it was when the user asked, with what it has read and written since. */
export class AgentView {
  readonly #book: Book;
  /** The sheet that the user had in sight, which a range without a name means. */
  readonly sheetId: string;
  readonly selected: string;
  readonly #known: Area[] = [];

  constructor({ book, sheet, selection }: Session) {
    this.#book = book;
    this.sheetId = sheet.id;
    this.selected = compactRangeRef(selection.range);
  }

  /** The cells of an area are known as they are now. */
  know(area: Area): void {
    this.#known.push(area);
  }

  /** The first cell of an area that somebody else has changed. */
  changedIn({ sheet, range }: Area): CellPosition | undefined {
    return placesIn(range).find(place => {
      const seen = this.#lastSeen(sheet, place);
      return seen && !holdSame(cellAt(seen, place), cellAt(sheet, place));
    });
  }

  #lastSeen({ id }: Sheet, place: CellPosition): Sheet | undefined {
    const read = this.#known.findLast(
      ({ sheet, range }) => sheet.id === id && contains(range, place),
    );
    return read?.sheet ?? this.#book.sheets.find(sheet => sheet.id === id);
  }
}
