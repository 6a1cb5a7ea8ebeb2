import { recordOf, stringOf } from "../../../main/common/loose-values.ts";
import type { KeptMap } from "../common/index.ts";
import { joinedNote } from "./note-versions.ts";
import { noteFromServer, noteToServer, type RillaNote } from "./records.ts";
import { noteDoctype, type RillaSite } from "./site.ts";

/** Makes a note, and gives the name by which the site knows it. It takes no reminder, tags or list: they are changes to it. */
export async function insertNote(site: RillaSite, note: RillaNote): Promise<string> {
  const { title, content, color, pinned, archived } = note;
  const texts = { title, content, color, pinned: Number(pinned), archived: Number(archived) };
  const doc = { doctype: noteDoctype, ...texts };
  return stringOf(recordOf(await site.call("frappe.client.insert", { doc })).name);
}

/** The note with its list as lines of its text. */
function withLines({ checklist, ...note }: RillaNote): RillaNote {
  const lines = checklist.map(({ text, done }) => `${done ? "☑" : "☐"} ${text}`);
  return { ...note, checklist: [], content: [note.content, ...lines].join("\n") };
}

/**
 * Gives the function that saves what was changed in a note since `before`. Words that were written elsewhere meanwhile
 * stay, in a note of their own: then `isWhole` is false. `sent` keeps notes as they went out, until the site has answered.
 */
export function noteSending(site: RillaSite, sent: KeptMap<string, RillaNote>) {
  /** Notes that were put aside, as they were then. */
  const aside = new Set<string>();
  /** The notes in which those go on that were deleted elsewhere, as the site has them, by the names of the old ones. */
  const successors = new Map<string, RillaNote>();

  /** In the place of one that was deleted elsewhere. */
  async function insertAgain(own: RillaNote): Promise<RillaNote> {
    const name = await insertNote(site, own);
    const { title, content, color, pinned, archived } = own;
    const made = { ...noteFromServer({}), name, title, content, color, pinned, archived };
    successors.set(own.name, made);
    return made;
  }

  async function keepTheirs(theirs: RillaNote): Promise<void> {
    const copy = JSON.stringify(theirs);
    if (aside.has(copy)) return;
    await insertNote(site, withLines(theirs));
    aside.add(copy);
  }

  return async (own: RillaNote, before: RillaNote) => {
    const successor = successors.get(own.name);
    const known = await site.loadNote(successor ?? own);
    const theirs = known ?? (await insertAgain(own));
    const base = known ? (successor ?? before) : theirs;
    const { note, isWhole } = joinedNote(
      base,
      { ...own, name: theirs.name },
      theirs,
      sent.all().get(theirs.name),
    );
    if (!isWhole) await keepTheirs(theirs);
    sent.set(note.name, note);
    await site.call("rilla.api.notes.save", noteToServer(note));
    sent.keepOnly((_, name) => name !== note.name);
    if (note.name !== own.name) successors.set(own.name, note);
    return { note, isWhole };
  };
}
