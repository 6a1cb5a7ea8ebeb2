import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { spanOf } from "../../../../main/workbook/references/shift.ts";
import { classNames, Menu, Spinner } from "../../../../ui/index.ts";
import { commonTexts, type Entry, MenuEntries } from "../../common/index.ts";
import { type Session, tellFailure } from "../session.ts";
import { texts } from "../texts.ts";
import { loadCells } from "../workbook/cells.ts";
import type { CellRange } from "../workbook/model.ts";
import { CellEditor } from "./cell-editor.tsx";
import { type Box, geometryOf } from "./geometry.ts";
import { Pane } from "./pane.tsx";
import { pressPointer } from "./pointer.ts";
import { resizeLines } from "./sizes.ts";
import { editActiveCell, gapForReference } from "./typing.ts";
import {
  type Extent,
  type Scroller,
  scrollShowing,
  type Viewport,
  viewportOf,
} from "./viewport.ts";

interface GridProps {
  session: Session;
  /** The field that takes the keyboard for all cells. */
  field: RefObject<HTMLTextAreaElement | null>;
  /** What the right button offers. */
  menu: readonly Entry[];
}

/** The sheet that is shown. Only the cells in sight are drawn. */
export function Grid({ session, field, menu }: GridProps) {
  const { book, sheet } = session;
  const { element, scroller, measure } = useScroller(sheet.id);
  const [outline, setOutline] = useState<Box>();
  const [menuAt, setMenuAt] = useState<{ x: number; y: number }>();
  const viewport = viewportOf(sheet, geometryOf(book, sheet), scroller);
  const { rows, columns } = viewport;
  session.sight = {
    startRow: rows.first,
    endRow: rows.last,
    startColumn: columns.first,
    endColumn: columns.last,
  };
  useCellsInSight(session, viewport);

  const { wanted } = session;
  useLayoutEffect(() => {
    if (!wanted || !element.current || !scroller.clientHeight) return;
    session.wanted = undefined;
    const left = scrollShowing(columns, spanOf(wanted, "column"));
    const top = scrollShowing(rows, spanOf(wanted, "row"));
    // Even a scroll to the same place has the browser lay out the grid at once.
    if (left === columns.scrolled && top === rows.scrolled) return;
    element.current.scrollTo(left, top);
    measure();
  });

  const tracks = ({ axis, heading, band, last }: Extent, used: number, spare: number) =>
    `${heading + band}px ${axis.end(Math.min(axis.last, Math.max(used, last) + spare)) - band}px`;
  const { active } = session.selection;
  const style = {
    gridTemplateRows: tracks(
      rows,
      Math.max(sheet.extent.rows, active.row, wanted?.endRow ?? 0),
      40,
    ),
    gridTemplateColumns: tracks(
      columns,
      Math.max(sheet.extent.columns, active.column, wanted?.endColumn ?? 0),
      8,
    ),
  };
  return (
    <div className={classNames("grid-window", sheet.file.meta.rightToLeft && "mirrored")}>
      {/* biome-ignore lint/a11y/useSemanticElements: a table cannot draw only a part of itself */}
      <div
        ref={element}
        role="grid"
        // The Tab key comes by here, and is led on to the field.
        tabIndex={0}
        onFocus={({ target, currentTarget }) => {
          if (target === currentTarget) field.current?.focus({ preventScroll: true });
        }}
        className="grid"
        aria-label={sheet.name}
        aria-busy={!book.isCalculated}
        aria-rowcount={sheet.extent.rows}
        aria-colcount={sheet.extent.columns}
        onScroll={() => flushSync(measure)}
        onMouseDown={event => event.preventDefault()}
        onPointerDown={event => {
          pressPointer(session, event, setOutline);
          if (!gapForReference(session)) field.current?.focus({ preventScroll: true });
        }}
        onDoubleClick={({ clientX, clientY }) => {
          // The grid holds the pointer, so it is the event's target wherever that was pressed.
          const target = document.elementFromPoint(clientX, clientY) as HTMLElement;
          const { grip, index } = target.dataset;
          if (grip === "row" || grip === "column")
            tellFailure(resizeLines(session, grip, Number(index)));
          else if (!session.draft && !target.closest(".heading, .drawing, button"))
            editActiveCell(session);
        }}
        onContextMenu={event => {
          event.preventDefault();
          setMenuAt({ x: event.clientX, y: event.clientY });
        }}
      >
        <div className="grid-sheet" style={style}>
          {[true, false].map(atTop =>
            [true, false].map(atLeft => (
              <Pane key={`${atTop} ${atLeft}`} {...{ session, viewport, atTop, atLeft, outline }} />
            )),
          )}
        </div>
      </div>
      {!sheet.shifted && !sheet.file.has(session.sight) && (
        <p className="grid-loading">
          <Spinner label={texts.loading} />
          {texts.loading}
        </p>
      )}
      <CellEditor {...{ session, viewport, field }} />
      {menuAt && (
        <Menu label={commonTexts.commands} at={menuAt} onClose={() => setMenuAt(undefined)}>
          <MenuEntries entries={menu} />
        </Menu>
      )}
    </div>
  );
}

/** The size of the grid's window and how far it is scrolled, which each sheet remembers. */
function useScroller(sheetId: string) {
  const element = useRef<HTMLDivElement>(null);
  const [size, setSize] = useState({ clientWidth: 0, clientHeight: 0 });
  const [places, setPlaces] = useState<
    Record<string, Pick<Scroller, "scrollTop" | "scrollLeft" | "jumps">>
  >({});
  const { scrollTop = 0, scrollLeft = 0, jumps = false } = places[sheetId] ?? {};
  const measure = () => {
    const now = element.current;
    if (!now || (now.scrollTop === scrollTop && now.scrollLeft === scrollLeft)) return;
    const jumps =
      2 * Math.abs(now.scrollTop - scrollTop) > now.clientHeight ||
      2 * Math.abs(now.scrollLeft - scrollLeft) > now.clientWidth;
    const { scrollTop: top, scrollLeft: left } = now;
    setPlaces({ ...places, [sheetId]: { scrollTop: top, scrollLeft: left, jumps } });
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another sheet moves the window
  useLayoutEffect(() => void element.current?.scrollTo(scrollLeft, scrollTop), [sheetId]);
  useLayoutEffect(() => {
    const grid = element.current as HTMLDivElement;
    // Before the browser paints: the sheet would show white where its headings and cells will be.
    const observer = new ResizeObserver(() =>
      flushSync(() => setSize({ clientWidth: grid.clientWidth, clientHeight: grid.clientHeight })),
    );
    observer.observe(grid);
    return () => observer.disconnect();
  }, []);
  return { element, scroller: { ...size, scrollTop, scrollLeft, jumps }, measure };
}

/** Reads what is in sight, then the rest of the sheet. */
function useCellsInSight({ sheet, sight }: Session, { rows, columns }: Viewport): void {
  const { file } = sheet;
  const bands = (extent: Extent) => [
    [extent.first, extent.last + 8],
    ...(extent.frozen ? [[0, extent.frozen - 1]] : []),
  ];
  const ranges = bands(rows).flatMap(([startRow = 0, endRow = 0]) =>
    bands(columns).map(
      ([startColumn = 0, endColumn = 0]): CellRange => ({
        startRow,
        endRow,
        startColumn,
        endColumn,
      }),
    ),
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: the ranges follow from these
  useEffect(() => {
    for (const range of ranges) tellFailure(loadCells(sheet, range));
  }, [file, rows.frozen, columns.frozen, ...Object.values(sight)]);
  useEffect(() => {
    // Whatever needs these asks again, and tells of a failure then.
    Promise.all([file.loadAll(), file.loadFormulas()]).catch(() => {});
  }, [file]);
}
