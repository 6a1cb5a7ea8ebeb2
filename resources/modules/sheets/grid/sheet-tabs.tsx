/*
 * Shows the sheets as tabs and turns clicks, drags and the menu into changes of the session. A
 * plain click goes through `turnToSheet`, which leaves room for a formula that is still being
 * typed. Dragging and the menu first make the tab's sheet the shown one, because the move and the
 * menu's label work on that sheet and not on the tab they came from.
 */
import { useEffect, useRef, useState } from "react";
import { IconButton, Menu } from "../../../../ui/index.ts";
import { MenuEntries, startCommand } from "../../common/index.ts";
import { sheetCommands } from "../commands/sheets.ts";
import { type Session, tellFailure } from "../session.ts";
import { texts } from "../texts.ts";
import { moveSheet } from "../workbook/sheets.ts";
import { gapForReference, turnToSheet } from "./typing.ts";

/** A tab for each sheet that is not hidden. They are dragged into another order. */
export function SheetTabs({ session, focusGrid }: { session: Session; focusGrid: () => void }) {
  const { book, sheet: shown } = session;
  // Where the menu stands in the window; undefined while it is closed.
  const [menuAt, setMenuAt] = useState<{ x: number; y: number }>();
  const list = useRef<HTMLDivElement>(null);
  const { add, rename, entries } = sheetCommands(session);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab is selected
  useEffect(() => {
    const tab = list.current?.querySelector<HTMLElement>('[aria-selected="true"]');
    // `container` limits the scrolling to the nearest scroller, so that revealing a tab does not
    // move the page around it.
    const nearest = { block: "nearest", inline: "nearest", container: "nearest" };
    const reveal = () => tab?.scrollIntoView(nearest as ScrollIntoViewOptions);
    reveal();
    // The first tabs are laid out before their font has come.
    void document.fonts.ready.then(reveal);
  }, [shown.id]);
  const show = (id: string) => {
    focusGrid();
    session.showSheet(id);
  };
  return (
    <footer className="sheet-tabs">
      <IconButton small icon="plus" label={add.label} onClick={() => startCommand(add)} />
      <div ref={list} role="tablist" aria-label={texts.sheets}>
        {book.sheets.map(
          ({ id, name, hidden, file }, index) =>
            !hidden && (
              <button
                key={id}
                type="button"
                role="tab"
                draggable
                aria-selected={id === shown.id}
                style={{ borderBottomColor: file.meta.tabColor ?? undefined }}
                onClick={() => {
                  turnToSheet(session, id);
                  // A draft that is still there keeps the focus, so that typing can go on in it.
                  if (!session.draft) focusGrid();
                }}
                onMouseDown={event => gapForReference(session) && event.preventDefault()}
                onDoubleClick={() => startCommand(rename)}
                onContextMenu={event => {
                  event.preventDefault();
                  // Has to come with the menu, whose label is the name of the shown sheet.
                  show(id);
                  setMenuAt({ x: event.clientX, y: event.clientY });
                }}
                onDragStart={event => {
                  // A type of our own, by which `onDragOver` lets tabs be dropped here and nothing
                  // else.
                  event.dataTransfer.setData("application/x-sheet", id);
                  // The drop does not read the id again: it moves the sheet that is shown by then.
                  // Its index counts hidden sheets too.
                  show(id);
                }}
                onDragOver={event =>
                  event.dataTransfer.types.includes("application/x-sheet") && event.preventDefault()
                }
                onDrop={() =>
                  tellFailure(session.change((book, sheet) => moveSheet(book, sheet, index)))
                }
              >
                {name}
              </button>
            ),
        )}
      </div>
      {menuAt && (
        <Menu label={shown.name} at={menuAt} onClose={() => setMenuAt(undefined)}>
          <MenuEntries entries={entries} />
        </Menu>
      )}
    </footer>
  );
}
