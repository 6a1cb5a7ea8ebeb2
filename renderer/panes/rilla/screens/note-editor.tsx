/*
 * Edits a copy of one note and saves it when the panel is closed. The whole editor turns on
 * comparing objects by identity: `settled` is the version that needs no more saving, `latest` is
 * the one on screen, and as long as they are the same object there is nothing to keep. Closing
 * saves and then leaves, unless more was typed meanwhile. If the editor goes away in another
 * manner, its cleanup hands over what is not yet settled, and a short timer does so too while the
 * user types.
 */
import { useEffect, useEffectEvent, useMemo, useRef, useState } from "react";
import { Button, Checkbox, Dialog, IconButton, Labelled, Select } from "../../../../ui/index.ts";
import {
  ConfirmDialog,
  DateField,
  datesAreWhole,
  Form,
  Problem,
  useBusy,
  useText,
} from "../../common/index.ts";
import { newNoteTitle, type RillaNote } from "../records.ts";
import { useRilla } from "../state.tsx";
import { reminderFromInput, reminderInputValue } from "../times.ts";

/** So much typing may be lost when the window closes. */
const KEEP_AFTER_MS = 300;

/**
 * Each value is also the end of a text key, as in rillaColorRed, so a new colour needs its text as
 * well. "Default" is what noteFromServer gives a note without one.
 */
const colours = [
  "Default",
  "Red",
  "Orange",
  "Yellow",
  "Green",
  "Teal",
  "Blue",
  "Purple",
  "Gray",
] as const;

/** One note in a panel at the side. Leaving it saves; it stays open, with all that was typed, when that fails. */
export function NoteEditor({ note, onClose }: { note: RillaNote; onClose: () => void }) {
  const t = useText();
  const rilla = useRilla();
  const { error, saveNote, saveLeftNote, deleteNote } = rilla;
  // Read once, on opening; later changes to unsavedNotes do not alter it. giveUp needs to know how
  // things stood at the start.
  const [wasUnsaved] = useState(rilla.unsavedNotes.has(note.name));
  const [copy, setCopy] = useState(note);
  const [line, setLine] = useState("");
  const [isAsking, setAsking] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  const [busy, run] = useBusy();
  const change = (part: Partial<RillaNote>) => setCopy({ ...copy, ...part });
  // A checklist line that was typed but not yet added counts as part of the note, so closing does
  // not lose it. With a blank line this is `copy` itself, which keeps an untouched note identical
  // to `note`. The memo matters too: a new object on each render would make leave think that
  // something had changed.
  const withLine = useMemo(() => {
    const text = line.trim();
    return text ? { ...copy, checklist: [...copy.checklist, { text, done: false }] } : copy;
  }, [copy, line]);

  const options = useRef<HTMLDivElement>(null);
  /** What the site holds, or the user has given up. */
  const settled = useRef(note);
  // Set on each render, so code that waited for a save sees what is on screen now and not what was
  // there when it began.
  const latest = useRef(note);
  latest.current = withLine;
  // Closes only if nothing was typed in the meantime. When A is saved while the user goes on to B,
  // A becomes settled and the panel stays open with B still to be saved.
  const leave = (written: RillaNote) => {
    settled.current = written;
    if (latest.current === written) onClose();
  };

  // A date that is only half filled in stops the save and with it the closing, since this is also
  // the dialog's way out.
  const save = () =>
    datesAreWhole(options.current) &&
    run(async () => {
      // An untouched note is still the same object and closes without a call to the site. Typing
      // something and taking it back makes a new object, and so is saved.
      if (withLine === note || (await saveNote(withLine, settled.current))) leave(withLine);
      else setFailed(true);
    });
  const giveUp = () => {
    // The last argument is true only if the note was unsaved on opening and no save has succeeded
    // since, because a save would have moved `settled` away from `note`.
    rilla.giveUpNote(note, note, wasUnsaved && settled.current === note);
    leave(latest.current);
  };
  const remove = () =>
    run(async () => {
      // Leaving comes only after the site has deleted the note. It marks the text on screen as
      // settled, so the cleanup does not save a note that is gone.
      if (!(await deleteNote(note.name))) return setFailed(true);
      rilla.giveUpNote(note, note, false);
      leave(latest.current);
    });

  // A key can lead to another part of the window in the middle of a word.
  const keep = useEffectEvent(() => {
    // Nothing can wait for the result, as the editor is already going away.
    if (latest.current !== settled.current) void saveLeftNote(latest.current, settled.current);
  });
  // With no dependencies the cleanup runs when the editor is removed and not at each change. The
  // effect event lets it still reach the current functions.
  useEffect(() => () => keep(), []);
  const keepOpen = useEffectEvent(() => {
    if (latest.current !== settled.current) rilla.keepOpenNote(latest.current, settled.current);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: with each change
  useEffect(() => {
    // Each change starts the wait anew: keys at 0, 100 and 200 ms lead to one call, at 500 ms.
    const timer = setTimeout(keepOpen, KEEP_AFTER_MS);
    return () => clearTimeout(timer);
  }, [withLine]);

  // withLine already holds the trimmed line. Both states must be set together, for if the line
  // stayed in its field it would be counted a second time.
  function addLine() {
    setCopy(withLine);
    setLine("");
  }

  // Since closing means saving, a note that cannot be saved would hold the user here; the button
  // to give up appears once a save or a deletion has failed.
  const actions = (
    <>
      <Button look="danger" className="rilla-apart" onClick={() => setAsking(true)}>
        {t("rillaDelete")}
      </Button>
      {hasFailed && <Button onClick={giveUp}>{t("drCancel")}</Button>}
      <Button look="primary" aria-disabled={busy} onClick={save}>
        {t("rillaSave")}
      </Button>
    </>
  );
  return (
    <>
      <Dialog
        className="rilla-editor"
        title={t("rillaTabNotes")}
        busy={busy}
        onClose={save}
        actions={actions}
      >
        {hasFailed && <Problem text={error} />}
        <input
          data-autofocus
          className="input"
          aria-label={t("rillaNoteTitlePlaceholder")}
          placeholder={t("rillaNoteTitlePlaceholder")}
          value={copy.title}
          // The first key replaces the title that a new note was given.
          onFocus={event => copy.title === newNoteTitle && event.target.select()}
          onChange={event => change({ title: event.target.value })}
        />
        <textarea
          className="input"
          rows={6}
          aria-label={t("rillaNoteContentPlaceholder")}
          placeholder={t("rillaNoteContentPlaceholder")}
          value={copy.content}
          onChange={event => change({ content: event.target.value })}
        />
        <div className="rilla-note-options" ref={options}>
          <Labelled label={t("rillaColor")}>
            <Select
              label={t("rillaColor")}
              value={copy.color}
              options={colours.map(value => ({ value, label: t(`rillaColor${value}`) }))}
              onChange={color => change({ color })}
            />
          </Labelled>
          <DateField
            withTime
            label={t("rillaReminder")}
            value={reminderInputValue(copy.reminder_at)}
            onChange={value => change({ reminder_at: reminderFromInput(value) })}
          />
        </div>
        <Checkbox
          checked={copy.pinned}
          onChange={event => change({ pinned: event.target.checked })}
        >
          {t("rillaPin")}
        </Checkbox>
        <Checklist lines={copy.checklist} onChange={checklist => change({ checklist })} />
        <Form className="pane-row" onSend={addLine}>
          <input
            className="input pane-grow"
            aria-label={t("rillaChecklistAdd")}
            placeholder={t("rillaChecklistAdd")}
            value={line}
            onChange={event => setLine(event.target.value)}
          />
          <Button type="submit" disabled={!line.trim()}>
            {t("rillaChecklistAddBtn")}
          </Button>
        </Form>
      </Dialog>
      {isAsking && (
        <ConfirmDialog
          title={copy.title || t("rillaDelete")}
          text={t("rillaDeleteNoteConfirm")}
          action={t("rillaDelete")}
          onConfirm={remove}
          onClose={() => setAsking(false)}
        />
      )}
    </>
  );
}

/**
 * Keeps no state of its own. Each change passes a new array up, made by `with` or toSpliced, so
 * the note that was opened is not altered and the comparisons by identity hold.
 */
function Checklist({
  lines,
  onChange,
}: {
  lines: RillaNote["checklist"];
  onChange: (lines: RillaNote["checklist"]) => void;
}) {
  const t = useText();
  return (
    <ul className="pane-list rilla-checklist">
      {lines.map(({ text, done }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a line has only its place, and no state of its own
        <li key={index} className="pane-row">
          <Checkbox
            className="pane-grow"
            checked={done}
            onChange={() => onChange(lines.with(index, { text, done: !done }))}
          >
            {text}
          </Checkbox>
          <IconButton
            small
            icon="close"
            label={t("rillaChecklistRemove")}
            onClick={() => onChange(lines.toSpliced(index, 1))}
          />
        </li>
      ))}
    </ul>
  );
}
