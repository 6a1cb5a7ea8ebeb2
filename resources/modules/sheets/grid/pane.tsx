/*
 * Draws one quarter of the grid around a single origin element, so that the layers in it can place
 * themselves in the sheet's own pixels and move together. The viewport's extents are first cut to
 * a span of rows and one of columns, and the range they make goes to the cells, signs and
 * drawings. The selection frame takes no part in that: it cuts its boxes by the session's sight.
 * Headings and the corner stand outside the check for an empty range, so they appear at the edges
 * even where the pane has no cells.
 */
import { classNames, Icon } from "../../../../ui/index.ts";
import { filled, startCommand } from "../../common/index.ts";
import { filterColumnCommand } from "../commands/filter.ts";
import { Drawings } from "../drawings/drawings.tsx";
import type { Session } from "../session.ts";
import { texts } from "../texts.ts";
import { mergeAt } from "../workbook/cells.ts";
import { headingAt } from "../workbook/lists/list.ts";
import { type CellPosition, type CellRange, layoutOf } from "../workbook/model.ts";
import { contains, numbers, rangeBetween, sizeOf } from "../workbook/ranges.ts";
import { Cells } from "./cells.tsx";
import { markedRange } from "./clipboard.ts";
import { type Box, boxOf, geometryOf } from "./geometry.ts";
import { Headings } from "./headings.tsx";
import { OverCells } from "./over-cells.tsx";
import type { Extent, Viewport } from "./viewport.ts";

interface PaneProps {
  session: Session;
  viewport: Viewport;
  /** Whether it stays at the window's top edge, and at its left one. */
  atTop: boolean;
  atLeft: boolean;
  /**
   * In the sheet's pixels like the layers' boxes, which is why it is drawn inside the same origin.
   */
  outline?: Box;
}

/**
 * What is drawn of an axis: a little more than is in sight, in steps, so that most scrolling draws nothing. A jump has
 * enough to draw, and is likely to be followed by another.
 */
function drawnOf(
  { axis, frozen, first, last }: Extent,
  stays: boolean,
  jumps: boolean | undefined,
  step: number,
): [number, number] {
  // With nothing frozen this gives 0 to -1. The end before the start is what tells `Pane` to draw
  // no cells.
  if (stays) return [0, frozen - 1];
  if (jumps) return [Math.max(frozen, first), Math.min(axis.last, last)];
  // With a step of 4, rows 10 to 30 in sight give 4 to 36: floor(2.5) - 1 is 1 step, ceil(7.5) + 1
  // is 9. The range stays the same while the first row is within 8 to 11 and the last within 29 to
  // 32.
  return [
    Math.max(frozen, (Math.floor(first / step) - 1) * step),
    Math.min(axis.last, (Math.ceil(last / step) + 1) * step),
  ];
}

/** A quarter of the grid: the cells that scroll, those frozen above or beside them, or the corner. */
export function Pane({ session, viewport, atTop, atLeft, outline }: PaneProps) {
  const { rows, columns, jumps } = viewport;
  const { book, sheet, selection } = session;
  const layout = layoutOf(sheet);
  const [[startRow, endRow], [startColumn, endColumn]] = [
    drawnOf(rows, atTop, jumps, 4),
    drawnOf(columns, atLeft, jumps, 2),
  ];
  const range = { startRow, endRow, startColumn, endColumn };
  // The layers count from the sheet's first row and column, frozen ones included. A pane that
  // scrolls therefore moves its origin back by the frozen band, and one at an edge makes room for
  // the headings.
  const origin = {
    top: atTop ? rows.heading : -rows.band,
    left: atLeft ? columns.heading : -columns.band,
  };
  const classes = classNames(
    "pane",
    atTop && "at-top",
    atLeft && "at-left",
    atTop && rows.frozen > 0 && "freezes-rows",
    atLeft && columns.frozen > 0 && "freezes-columns",
  );
  const headings = { range, selected: selection.range };
  return (
    <div className={classes}>
      <div className="pane-origin" style={origin}>
        {endRow >= startRow && endColumn >= startColumn && (
          <>
            <Cells {...{ book, sheet, range }} hasLines={!!layout.setup.showGridlines} />
            <Signs {...{ session, range }} />
            {!session.visualId && <SelectionFrame session={session} />}
            <Drawings
              {...{ book, sheet }}
              within={boxOf(geometryOf(book, sheet), range)}
              selectedId={session.visualId}
            />
            {outline && <div className="outline" style={outline} />}
          </>
        )}
        {atTop && rows.heading > 0 && (
          <Headings
            {...headings}
            line="column"
            axis={columns.axis}
            depth={rows.heading}
            lines={layout.columns}
          />
        )}
        {atLeft && columns.heading > 0 && (
          <Headings
            {...headings}
            line="row"
            axis={rows.axis}
            depth={columns.heading}
            lines={layout.rows}
          />
        )}
        {atTop && atLeft && (
          <div
            className="heading of-all"
            style={{
              top: -rows.heading,
              left: -columns.heading,
              width: columns.heading,
              height: rows.heading,
            }}
          />
        )}
      </div>
    </div>
  );
}

/**
 * Gets no range from its pane: each pane with cells draws the same frame by its own origin, so a
 * selection across a frozen edge has its part on both sides.
 */
function SelectionFrame({ session }: { session: Session }) {
  const { book, sheet, selection, draft, sight } = session;
  const geometry = geometryOf(book, sheet);
  // Cut off a little beyond what is in sight: a whole column is twenty million pixels long.
  const near = (range: CellRange) =>
    boxOf(geometry, {
      ...range,
      endRow: Math.max(range.startRow, Math.min(range.endRow, sight.endRow + 50)),
      endColumn: Math.max(range.startColumn, Math.min(range.endColumn, sight.endColumn + 20)),
    });
  const active = mergeAt(sheet, selection.active) ?? rangeBetween(selection.active);
  // While a formula is being typed, the cells it points at take precedence over the range that the
  // clipboard has marked.
  const marked = draft?.pointed
    ? rangeBetween(draft.pointed.from, draft.pointed.to)
    : markedRange(session);
  // Equal sizes mean that the selection is no more than the active cell or its merged area. A
  // merged area of 2 by 2 that is selected by itself gets one frame, not two.
  const isOne = sizeOf(active) === sizeOf(selection.range);
  return (
    <>
      <div
        className={classNames("selection", !isOne && "of-several")}
        style={near(selection.range)}
      >
        {!draft && <i data-grip="fill" />}
      </div>
      {!isOne && <div className="selection" style={near(active)} />}
      {marked && <div className="outline" style={near(marked)} />}
    </>
  );
}

/** The corners that tell of notes, and the buttons of a filter. */
function Signs({ session, range }: { session: Session; range: CellRange }) {
  const { book, sheet } = session;
  const { notes, filter } = layoutOf(sheet);
  const boxAt = (place: CellPosition) =>
    boxOf(geometryOf(book, sheet), mergeAt(sheet, place) ?? rangeBetween(place));
  // Cut to the drawn columns first, so a wide filter costs no more than the pane shows.
  const headings = filter
    ? numbers(
        Math.max(filter.range.startColumn, range.startColumn),
        Math.min(filter.range.endColumn, range.endColumn),
      )
    : [];
  return (
    <>
      {notes
        .filter(note => contains(range, note))
        .map(note => (
          <i
            key={`${note.row}:${note.column}`}
            className="note-corner"
            style={boxAt(note)}
            title={note.text}
          />
        ))}
      {headings.map(column => {
        // The 0 is never used: without a filter there are no headings to go through.
        const place = { row: filter?.range.startRow ?? 0, column };
        const { left, top, width, height } = boxAt(place);
        // Until here only the columns were held against the range, not the filter's row. A box
        // without width or height belongs to a line that takes no room, and gets no button.
        if (!filter || !contains(range, place) || !width || !height) return null;
        // `colId` counts from the filter's first column: in a filter that starts at column 2, a
        // `colId` of 1 is column 3.
        const isOn = filter.columns.some(
          ({ colId }) => filter.range.startColumn + colId === column,
        );
        // `pressPointer` ignores a press on a button, so this one neither selects the cell nor
        // starts a drag.
        return (
          <OverCells key={column}>
            <button
              type="button"
              tabIndex={-1}
              className={classNames("cell-button", isOn && "is-on")}
              style={{ left: left + width - 18, top: top + height - 18 }}
              aria-label={filled(texts.filterBy, headingAt(book, sheet, place))}
              onClick={() => startCommand(filterColumnCommand(session, column))}
            >
              <Icon name={isOn ? "filter" : "chevronDown"} size={12} />
            </button>
          </OverCells>
        );
      })}
    </>
  );
}
