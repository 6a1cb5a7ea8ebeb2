/*
 * Shows a search field, a button for a new note and a card for each note that matches, with the
 * editor below while a note is open. The notes come from `useRilla`; the search text and the
 * opened note live here. Clicking a card or adding a note sets `open`, and closing the editor
 * clears it.
 */
import { useState } from "react";
import { Badge, Button, Empty, SearchField } from "../../../../ui/index.ts";
import { useBusy, useText } from "../../common/index.ts";
import { NoteMarks } from "../pieces.tsx";
import type { RillaNote } from "../records.ts";
import { useRilla } from "../state.tsx";
import { checklistText } from "../tasks.ts";
import { NoteEditor } from "./note-editor.tsx";

/**
 * The cut is for display only: the search reads the whole content, so a match may lie beyond what
 * the card shows.
 */
const shownCharacters = 160;

/** The user's notes as cards, pinned ones first. */
export function NotesScreen() {
  const t = useText();
  const { notes, addNote } = useRilla();
  const [search, setSearch] = useState("");
  const [open, setOpen] = useState<RillaNote>();
  const [busy, run] = useBusy();
  // An empty search becomes "", which every text includes, so all notes stay.
  const wanted = search.trim().toLowerCase();
  // `filter` gives a new array, so the sort leaves the shared `notes` in their order. Notes
  // equally pinned keep their relative order.
  const shown = notes
    .filter(({ title, content }) =>
      [title, content].some(text => text.toLowerCase().includes(wanted)),
    )
    .sort((a, b) => Number(b.pinned) - Number(a.pinned));

  // The search is cleared first, or the new note could be filtered out of the cards.
  async function add() {
    setSearch("");
    setOpen(await addNote(""));
  }

  return (
    <>
      <div className="pane-row">
        <SearchField
          className="pane-grow"
          label={t("rillaSearchNotes")}
          value={search}
          onChange={event => setSearch(event.target.value)}
        />
        <Button look="primary" icon="plus" aria-disabled={busy} onClick={() => run(add)}>
          {t("rillaNewNote")}
        </Button>
      </div>
      {shown.length === 0 && (
        <Empty icon={notes.length ? "search" : "pencil"}>
          {t(notes.length ? "rillaNoSearchResults" : "rillaNoData")}
        </Empty>
      )}
      <div className="rilla-notes">
        {shown.map(note => (
          <button
            key={note.name}
            type="button"
            className="rilla-note"
            data-colour={note.color}
            onClick={() => setOpen(note)}
          >
            <strong>{note.title}</strong>
            <span>{note.content.slice(0, shownCharacters)}</span>
            <span className="pane-row">
              <NoteMarks note={note} />
              {note.tags.map(tag => (
                <Badge key={tag}>{tag}</Badge>
              ))}
              {checklistText(note.checklist)}
            </span>
          </button>
        ))}
      </div>
      {open && <NoteEditor key={open.name} note={open} onClose={() => setOpen(undefined)} />}
    </>
  );
}
