import { useState } from "react";
import { useAppStore } from "../../store/index.ts";
import { KeptMap, keptFor, useKept, useText } from "../common/index.ts";
import { insertNote, noteSending } from "./note-sending.ts";
import { newNoteTitle, noteFromServer, type RillaNote } from "./records.ts";
import type { RillaSite } from "./site.ts";
import type { Connection } from "./use-connection.ts";

/** `before`: what the site held when the user began to change it. */
interface UnsavedNote {
  readonly note: RillaNote;
  readonly before: RillaNote;
  /** The user is still writing. */
  readonly isOpen?: true;
}

/** Notes that were left while their save failed or the window closed, by their names. */
const unsavedNotesOf = keptFor(
  "notes",
  () => new KeptMap<string, UnsavedNote>(),
  ({ note, before }) => ({ note, before }),
);

/** Notes as they were sent, until the site has answered. */
const sentNotesOf = keptFor("sent notes", () => new KeptMap<string, RillaNote>());

/** The notes as the user knows them, with all that she has typed and the site has not taken yet. */
export function useNotes(site: RillaSite, { data, setData, setError, attempt, load }: Connection) {
  const t = useText();
  const store = useAppStore();
  const unsaved = unsavedNotesOf(store);
  const unsavedNotes = new Map([...useKept(unsaved)].filter(([, { isOpen }]) => !isOpen));
  const [sendNote] = useState(() => noteSending(site, sentNotesOf(store)));

  /** What the site took shows at once: the next load may fail, and an old text would be saved over the new one. */
  async function saveNote(own: RillaNote, given: RillaNote): Promise<boolean> {
    const kept = unsaved.all().get(own.name);
    const sent = await attempt(() => sendNote(own, kept?.before ?? given));
    if (!sent) return false;
    const { note, isWhole } = sent;
    const later = unsaved.all().get(own.name);
    // What was kept before the save is older than what the site has now.
    const isNewer = later && later !== kept && later.note !== own;
    if (isNewer) unsaved.set(own.name, { ...later, before: own });
    else unsaved.keepOnly((_, name) => name !== own.name);
    setData(
      known =>
        known && {
          ...known,
          notes: known.notes.map(old => (old.name === note.name ? note : old)),
        },
    );
    await attempt(load);
    if (!isWhole) setError(t("rillaNoteElsewhere", { ten: note.title }));
    return true;
  }

  const keepUnsaved = (note: RillaNote, given: RillaNote, more: Pick<UnsavedNote, "isOpen">) => {
    const { before } = unsaved.all().get(note.name) ?? { before: given };
    unsaved.set(note.name, { note, before, ...more });
  };

  return {
    notes: (data?.notes ?? []).map(note => unsavedNotes.get(note.name)?.note ?? note),
    unsavedNotes,
    saveNote,
    /** Gives the new note, once it is listed. */
    async addNote(title: string): Promise<RillaNote | undefined> {
      const note = { ...noteFromServer({}), title: title.trim() || newNoteTitle };
      const name = await attempt(() => insertNote(site, note));
      if (name === undefined) return undefined;
      return (await attempt(load))?.notes.find(note => note.name === name);
    },
    /** For a note whose editor is gone: when the save fails, the note is kept, and shows until it is saved. */
    async saveLeftNote(note: RillaNote, given: RillaNote) {
      if (!(await saveNote(note, given))) keepUnsaved(note, given, {});
    },
    /** For a note in its editor: the window may close. */
    keepOpenNote: (note: RillaNote, given: RillaNote) => keepUnsaved(note, given, { isOpen: true }),
    /** For a note in its editor that goes back to what it was. */
    giveUpNote(note: RillaNote, given: RillaNote, wasUnsaved: boolean) {
      if (wasUnsaved) keepUnsaved(note, given, {});
      else unsaved.keepOnly((_, name) => name !== note.name);
    },
  };
}
