/** What a press of the mouse in the grid does, and the drag that follows it. */
import type { PointerEvent as Press } from "react";
import { lastColumn, lastRow } from "../../../../main/workbook/references/index.ts";
import { moveVisual, selectedVisual } from "../drawings/edits.ts";
import { type Session, tellFailure } from "../session.ts";
import type { CellPosition, CellRange } from "../workbook/model.ts";
import { around, contains, endOf, rangeBetween, startOf } from "../workbook/ranges.ts";
import { fillFrom } from "../workbook/writing.ts";
import { type Box, boxOf, boxOfAnchor, geometryOf } from "./geometry.ts";
import { resizeLines } from "./sizes.ts";
import { commitDraft, gapForReference, pointAt } from "./typing.ts";
import { type Extent, sheetPixel, viewportOf } from "./viewport.ts";

/**
 * In pixels, for lines and drawings alike. It also keeps a dragged line from reaching 0, which
 * `resizeLines` would take as a wish to fit the text.
 */
const LEAST_SIZE = 8;

/** The pointer in the sheet: its pixels, and the cell under it. */
interface Spot extends CellPosition {
  /**
   * Counted from the first cell, so a spot over the headings is negative. `selecting` tells whole
   * rows and columns by that.
   */
  readonly x: number;
  readonly y: number;
}

/**
 * `move` may come many times, also from the timer that scrolls. `end` comes at most once, and not
 * when the drag is cancelled, so lasting changes belong there.
 */
interface Drag {
  move(spot: Spot): void;
  end?(): void;
}

/** Shows where a drag would leave something. */
export type ShowOutline = (box: Box | undefined) => void;

/**
 * Asks `dragFrom` what the press means, then feeds that drag with spots until the button is let
 * go. Without a drag no listener or timer is set up.
 */
export function pressPointer(
  session: Session,
  press: Press<HTMLElement>,
  showOutline: ShowOutline,
): void {
  const scroller = press.currentTarget;
  const target = press.target as HTMLElement;
  if (target === scroller || target.closest("button")) return;
  // Worked out anew at each call, because scrolling, edits and a change of sheet during the drag
  // would make a kept one stale.
  const viewport = () =>
    viewportOf(session.sheet, geometryOf(session.book, session.sheet), scroller);
  const inWindow = ({ clientX, clientY }: Pick<PointerEvent, "clientX" | "clientY">) => {
    const { left, right, top } = scroller.getBoundingClientRect();
    // A sheet that runs from right to left is measured from the right edge: with that edge at 800,
    // a pointer at 700 is at 100.
    return {
      x: session.sheet.file.meta.rightToLeft ? right - clientX : clientX - left,
      y: clientY - top,
    };
  };
  const spotAt = (point: { x: number; y: number }): Spot => {
    const { rows, columns } = viewport();
    const [x, y] = [sheetPixel(columns, point.x), sheetPixel(rows, point.y)];
    return { x, y, row: rows.axis.indexAt(y), column: columns.axis.indexAt(x) };
  };
  // Kept between events, since the timer below needs the last place of a pointer that rests.
  let point = inWindow(press);
  const start = spotAt(point);
  const drag = dragFrom(session, press, start, showOutline);
  if (!drag) return;

  const follow = (event: PointerEvent) => {
    point = inWindow(event);
    drag.move(spotAt(point));
  };
  // A pointer held still beyond the edge sends no events, so the timer goes on scrolling. The drag
  // moves after the scroll, as the same point in the window then lies over another cell.
  const scrolling = setInterval(() => {
    const { rows, columns } = viewport();
    const [across, down] = [beyond(columns, point.x, start.x), beyond(rows, point.y, start.y)];
    if (!across && !down) return;
    scroller.scrollBy(across, down);
    drag.move(spotAt(point));
  }, 40);
  // Or the page would not hear of a button that is let go beside it, and the drag would go on without one.
  scroller.setPointerCapture(press.pointerId);
  // Passed whole as the listeners' options, of which it has `signal`; one abort removes all three.
  const stop = new AbortController();
  const end = (event: PointerEvent) => {
    // Listening and scrolling stop before `end` changes the book, so no late `move` can follow. A
    // cancelled drag loses its outline and writes nothing.
    stop.abort();
    clearInterval(scrolling);
    showOutline(undefined);
    if (event.type === "pointerup") drag.end?.();
  };
  addEventListener("pointermove", follow, stop);
  addEventListener("pointerup", end, stop);
  addEventListener("pointercancel", end, stop);
}

/** How far a drag has left the part of the window that scrolls. */
function beyond({ heading, band, length }: Extent, pixel: number, startedAt: number): number {
  if (pixel > length) return pixel - length;
  // Scrolls back only for a drag that began in the scrolling part; one from the headings or frozen
  // cells may stay over them. With a heading of 24 and a band of 40, pixel 50 gives -14.
  return startedAt >= band && pixel < heading + band ? pixel - heading - band : 0;
}

/**
 * The order matters: a formula that awaits a reference must get the press before the draft is
 * committed, and a drawing is selected before the button is looked at, so that any button selects
 * it.
 */
function dragFrom(
  session: Session,
  press: Press<HTMLElement>,
  start: Spot,
  show: ShowOutline,
): Drag | undefined {
  const target = press.target as HTMLElement;
  const { grip, index } = target.dataset;
  if (press.button === 0 && start.x >= 0 && start.y >= 0 && gapForReference(session)) {
    pointAt(session, start, start);
    return { move: spot => pointAt(session, start, spot) };
  }
  // Held from before the commit, which may turn the session to another sheet.
  const { sheet } = session;
  commitDraft(session);
  // The formula has taken the user back to its own sheet, in which she has not pressed.
  if (session.sheet.id !== sheet.id) return undefined;
  const visualId = target.closest<HTMLElement>("[data-visual]")?.dataset.visual;
  if (visualId) session.selectVisual(visualId);
  if (press.button !== 0) {
    // Another button inside the selection leaves it whole; outside, it selects the cell pressed.
    // Neither starts a drag.
    if (!visualId && !contains(session.selection.range, start)) selecting(session, start, false);
    return undefined;
  }
  if (visualId) return draggingVisual(session, start, grip === "size", show);
  if (grip === "row" || grip === "column")
    return resizing(session, grip, Number(index), start, show);
  return grip === "fill" ? filling(session, show) : selecting(session, start, press.shiftKey);
}

function selecting(session: Session, start: Spot, extending: boolean): Drag {
  // A press on the heading of row 5 has a negative x, so it selects from column 0 to the last one,
  // and a drag then changes the row alone.
  const [allRows, allColumns] = [start.y < 0, start.x < 0];
  const from = extending ? session.selection.active : start;
  const move = (to: CellPosition) =>
    session.select(
      { row: allRows ? 0 : from.row, column: allColumns ? 0 : from.column },
      { row: allRows ? lastRow : to.row, column: allColumns ? lastColumn : to.column },
      { reveal: false },
    );
  // Selects at once, as a press without any movement sends no `move`.
  move(start);
  return { move };
}

function filling(session: Session, show: ShowOutline): Drag {
  const source = session.selection.range;
  let range: CellRange = source;
  return {
    move({ row, column }) {
      // How far the pointer is past the source's end. The larger distance decides the direction,
      // and a tie goes down: 3 rows below and 1 column beside fills 3 rows.
      const [down, right] = [row - source.endRow, column - source.endColumn];
      const end =
        down >= right
          ? { row: source.endRow + Math.max(0, down) }
          : { column: source.endColumn + Math.max(0, right) };
      range = around(source, rangeBetween({ ...endOf(source), ...end }));
      show(boxOf(geometryOf(session.book, session.sheet), range));
    },
    end() {
      tellFailure(
        session.changeCells((sheet, _, book) => fillFrom(book, sheet, source, range), range),
      );
      session.select(startOf(range), endOf(range), { reveal: false });
    },
  };
}

function resizing(
  session: Session,
  line: "row" | "column",
  index: number,
  start: Spot,
  show: ShowOutline,
): Drag {
  const isRow = line === "row";
  const cells = isRow
    ? rangeBetween({ row: index, column: 0 }, { row: index, column: session.sight.endColumn })
    : rangeBetween({ row: 0, column: index }, { row: session.sight.endRow, column: index });
  const box = boxOf(geometryOf(session.book, session.sheet), cells);
  const before = isRow ? box.height : box.width;
  let size = before;
  return {
    move({ x, y }) {
      size = Math.max(LEAST_SIZE, before + (isRow ? y - start.y : x - start.x));
      show({ ...box, [isRow ? "height" : "width"]: size });
    },
    // A grip that was pressed but not moved leaves the size as it was, and writes nothing.
    end: () => size !== before && tellFailure(resizeLines(session, line, index, size)),
  };
}

function draggingVisual(
  session: Session,
  start: Spot,
  sizing: boolean,
  show: ShowOutline,
): Drag | undefined {
  const visual = selectedVisual(session);
  if (!visual) return undefined;
  const before = boxOfAnchor(geometryOf(session.book, session.sheet), visual.anchor);
  let box = before;
  return {
    move({ x, y }) {
      const [right, down] = [x - start.x, y - start.y];
      // A shaky click moves nothing. Once `box` is another object the threshold is over, so the
      // drawing can be brought back close to where it was.
      if (box === before && Math.hypot(right, down) < 4) return;
      const width = Math.max(LEAST_SIZE, before.width + right);
      // A picture keeps its proportions and follows the sideways movement alone: 200 by 100 drawn
      // 50 to the right becomes 250 by 125. The 1 avoids a division by zero.
      const height =
        visual.kind === "image"
          ? (width * before.height) / (before.width || 1)
          : Math.max(LEAST_SIZE, before.height + down);
      box = sizing
        ? { ...before, width, height }
        : {
            ...before,
            left: Math.max(0, before.left + right),
            top: Math.max(0, before.top + down),
          };
      show(box);
    },
    end: () => box !== before && tellFailure(moveVisual(session, box)),
  };
}
