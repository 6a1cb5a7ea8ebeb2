/*
 * Draws the textarea that lies over the active cell, a spoken line with that cell's reference and
 * text, and the help beside it. The session's draft decides whether the field shows and whether
 * copy, cut and paste act on the typed text or on the sheet. Positions become window pixels and
 * are then held inside the viewport; the help appears where that holding moved nothing and the
 * session has no `visualId`. A choice from a validation list goes back through the session as a
 * draft and is committed at once.
 */
import { type ClipboardEvent, type RefObject, useLayoutEffect } from "react";
import { cellRef } from "../../../../main/workbook/references/index.ts";
import { classNames, Icon, MenuButton, MenuItem } from "../../../../ui/index.ts";
import { announceChange } from "../changes.ts";
import { followLink, linkAt } from "../commands/annotations.ts";
import { type Session, tellFailure } from "../session.ts";
import { texts } from "../texts.ts";
import { textAt } from "../workbook/cell-texts.ts";
import { mergeAt } from "../workbook/cells.ts";
import { layoutOf } from "../workbook/model.ts";
import { rangeBetween, samePlace } from "../workbook/ranges.ts";
import { styleAt } from "../workbook/styles.ts";
import { choicesOf, validationAt } from "../workbook/validation.ts";
import { copyTo, pasteFrom } from "./clipboard.ts";
import { useDraftField } from "./draft-field.ts";
import { type Box, boxOf, geometryOf } from "./geometry.ts";
import { fontOf } from "./text-measure.ts";
import { commitDraft } from "./typing.ts";
import { type Extent, type Viewport, windowPixel } from "./viewport.ts";

/**
 * Applied after duplicates are dropped: a list of 700 entries with 300 different ones is offered
 * whole.
 */
const MOST_CHOICES = 500;
/** With less room beside its cell, what is told about it stands below. */
const HELP_WIDTH = 200;

interface EditorProps {
  session: Session;
  viewport: Viewport;
  /**
   * Handed in by the caller; the draft hook, the caret effect and the help's menu all reach the
   * textarea through it.
   */
  field: RefObject<HTMLTextAreaElement | null>;
}

/**
 * The field over the active cell. It has the keyboard all the time and only shows once something is typed, so that
 * an input method begins its first word in it, at the right place.
 */
export function CellEditor({ session, viewport: { rows, columns }, field }: EditorProps) {
  const { book, sheet, draft, selection } = session;
  const { active } = selection;
  // A merged area counts as one box, so the field covers all of it; an unmerged cell becomes a
  // range of one.
  const { width, height } = boxOf(
    geometryOf(book, sheet),
    mergeAt(sheet, active) ?? rangeBetween(active),
  );
  const box = {
    left: windowPixel(columns, active.column),
    top: windowPixel(rows, active.row),
    width,
    height,
  };
  // Keeps the field clear of the headings and at least 24 pixels before the far edge. With a
  // heading of 40 and a length of 800, pixel 10 becomes 40 and pixel 1000 becomes 776.
  const inWindow = (extent: Extent, pixel: number) =>
    Math.max(extent.heading, Math.min(pixel, extent.length - 24));
  const [left, top] = [inWindow(columns, box.left), inWindow(rows, box.top)];
  // The draft object counts, not its text: a draft emptied by deleting is still typing.
  const isTyping = !!draft;
  // In another sheet than its own, a formula shows in the formula bar alone.
  const isShown = isTyping && (draft.homeId ?? sheet.id) === sheet.id;
  useLayoutEffect(() => {
    const { length } = field.current?.value ?? "";
    const { isFresh, isRefused } = session.draft ?? {};
    // A draft that opens with existing text gets the caret at its end, and a refused one is
    // selected whole, ready to be typed over. A fresh draft is left alone, since its caret already
    // stands where typing put it.
    if (isTyping && !isFresh) field.current?.setSelectionRange(isRefused ? 0 : length, length);
  }, [isTyping, field, session]);

  const clipboard = (use: (data: DataTransfer) => unknown) => (event: ClipboardEvent) => {
    // During typing the browser's own clipboard handling must work on the text, so this returns
    // before the default is prevented.
    if (draft) return;
    event.preventDefault();
    // The async wrapper turns a synchronous throw into a rejection that `tellFailure` receives. It
    // still calls `use` within the event, which matters because clipboard data cannot be read
    // later.
    tellFailure((async () => use(event.clipboardData))().then(announceChange));
  };
  return (
    <>
      <textarea
        {...useDraftField(session, field)}
        // biome-ignore lint/a11y/noAutofocus: the grid is what the page is for
        autoFocus
        className={classNames("cell-editor", isShown && "is-typing")}
        aria-label={texts.cellContent}
        aria-describedby="active-cell"
        data-commands={draft ? undefined : ""}
        value={draft?.text ?? ""}
        style={{
          left,
          top,
          minWidth: Math.min(width, columns.length - left),
          minHeight: height,
          maxWidth: columns.length - left,
          font: fontOf(styleAt(book, sheet, active)),
        }}
        onCopy={clipboard(data => copyTo(data, session, false))}
        onCut={clipboard(data => copyTo(data, session, true))}
        onPaste={clipboard(data => pasteFrom(data, session))}
      />
      <span id="active-cell" className="spoken" aria-live="polite">
        {`${cellRef(active.row, active.column)} ${textAt(book, sheet, active)}`}
      </span>
      {left === box.left && top === box.top && !session.visualId && (
        <CellHelp {...{ session, box, field }} room={columns.length - left - width} />
      )}
    </>
  );
}

/** Beside the active cell: the list that it offers, its note, its link, and what its validation has to say. */
function CellHelp({
  session,
  box,
  field,
  room,
}: {
  session: Session;
  box: Box;
  field: EditorProps["field"];
  /** Between the cell and the window's right edge. */
  room: number;
}) {
  const { book, sheet, selection } = session;
  const rule = validationAt(sheet, selection.active);
  const choices = rule && !rule.suppressDropdown ? choicesOf(book, sheet, rule) : undefined;
  const note = layoutOf(sheet).notes.find(one => samePlace(one, selection.active));
  // A missing title or prompt leaves no blank line; with both missing the result is empty and does
  // not open the help.
  const prompt =
    rule?.showInputMessage && [rule.promptTitle, rule.prompt].filter(Boolean).join("\n");
  const link = linkAt(session);
  // The draft has to be set first, because `commitDraft` is handed the session and not the text.
  const choose = (text: string) => {
    session.setDraft({ text, isFresh: true });
    commitDraft(session);
  };
  // Choices serve as React keys, so duplicates must go. Focus returns to the field in a timeout,
  // after the closing menu has finished with it. With 150 pixels of room the help stands below the
  // cell; with 300 it stands beside it, 8 pixels away, or 24 to clear the list button.
  return (
    <>
      {choices && (
        <MenuButton
          label={texts.choose}
          className="cell-button"
          style={{ left: box.left + box.width + 3, top: box.top + box.height - 18 }}
          face={<Icon name="chevronDown" size={12} />}
          onOpenChange={open => open || setTimeout(() => field.current?.focus())}
        >
          {[...new Set(choices)].slice(0, MOST_CHOICES).map(choice => (
            <MenuItem key={choice} onClick={() => choose(choice)}>
              {choice}
            </MenuItem>
          ))}
        </MenuButton>
      )}
      {(note || prompt || link) && (
        <aside
          className="cell-help"
          style={
            room < HELP_WIDTH
              ? { right: 24, top: box.top + box.height + 6 }
              : { left: box.left + box.width + (choices ? 24 : 8), top: box.top }
          }
        >
          {note && <p>{note.text}</p>}
          {prompt && <p>{prompt}</p>}
          {link && (
            <button
              type="button"
              className="cell-link"
              onClick={() => tellFailure(followLink(session, link))}
            >
              <Icon name="link" size={14} />
              {link.replace(/^#/, "")}
            </button>
          )}
        </aside>
      )}
    </>
  );
}
