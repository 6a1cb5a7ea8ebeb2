import { createContext, type ReactNode, useContext, useRef, useState } from "react";
import { recordOf, stringOf } from "../../../main/common/loose-values.ts";
import { type RillaTab, useAppStore, useAppValue } from "../../store/index.ts";
import { KeptMap, keptFor, sameUser, sendOnce, useKept, useText } from "../common/index.ts";
import { joinedNote } from "./note-versions.ts";
import { readPosition } from "./position.ts";
import {
  type ForumTopic,
  type LeaveApplication,
  newNoteTitle,
  noteFromServer,
  noteToServer,
  type RillaNote,
  type RillaSettings,
  settingsToServer,
} from "./records.ts";
import { callRilla, loadLeave, loadNote, noData } from "./site.ts";
import { useConnection } from "./use-connection.ts";

const doctype = "Rilla Note";

type LeaveRequest = Pick<LeaveApplication, "leave_type" | "from_date" | "to_date"> & {
  readonly reason: string;
};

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

const docOf = ({ title, content, color, pinned, archived }: Omit<RillaNote, "name">) => ({
  doctype,
  title,
  content,
  color,
  pinned: Number(pinned),
  archived: Number(archived),
});

/** Makes a note, and gives the name by which the site knows it. */
async function insertNote(note: RillaNote): Promise<string> {
  return stringOf(recordOf(await callRilla("frappe.client.insert", { doc: docOf(note) })).name);
}

/** A new note takes no list: its lines stand in the text. */
function withLines({ checklist, ...note }: RillaNote): RillaNote {
  const lines = checklist.map(({ text, done }) => `${done ? "☑" : "☐"} ${text}`);
  return { ...note, checklist: [], content: [note.content, ...lines].join("\n") };
}

function useRillaState() {
  const t = useText();
  const store = useAppStore();
  const { dispatch } = store;
  const requireUser = sameUser(store);
  const unsaved = unsavedNotesOf(store);
  const sentNotes = sentNotesOf(store);
  const unsavedNotes = new Map([...useKept(unsaved)].filter(([, { isOpen }]) => !isOpen));
  const {
    status,
    data: loaded,
    setData,
    error,
    setError,
    isBehind,
    dismiss,
    attempt,
    load,
    reload,
    disconnect,
  } = useConnection();
  const [forumDeDangMo, openForumTopic] = useState<ForumTopic>();
  const data = loaded ?? noData;

  const send = (method: string, args: Record<string, unknown>) =>
    attempt(() => callRilla(method, args).then(() => true));

  /** Tells whether the site took the change. The screens then show what the site holds, never a guess. */
  async function runWrite(method: string, args: Record<string, unknown>): Promise<boolean> {
    const isSent = await send(method, args);
    if (isSent) await attempt(load);
    // What was refused may be done: only the answer was lost, or another computer was first.
    else await load().catch(() => {});
    return isSent === true;
  }

  async function insertOwn(note: RillaNote): Promise<string> {
    requireUser();
    return insertNote(note);
  }

  /** Notes that were put aside, as they were then. */
  const aside = useRef(new Set<string>());

  /** The notes in which those go on that were deleted elsewhere, as the site has them, by the names of the old ones. */
  const successors = useRef(new Map<string, RillaNote>());

  /** Saves what was changed since `before`. Words that were written elsewhere meanwhile stay, in a note of their own. */
  async function sendNote(own: RillaNote, before: RillaNote) {
    const successor = successors.current.get(own.name);
    let base = successor ?? before;
    let theirs = await loadNote((successor ?? own).name);
    if (!theirs) {
      const { title, content, color, pinned, archived } = own;
      const texts = { title, content, color, pinned, archived };
      // A new note takes no reminder, tags or list: they are changes to it.
      base = { ...noteFromServer({}), ...texts, name: await insertOwn(own) };
      theirs = base;
      successors.current.set(own.name, base);
    }
    const { note, isWhole } = joinedNote(
      base,
      { ...own, name: theirs.name },
      theirs,
      sentNotes.all().get(theirs.name),
    );
    const copy = !isWhole && JSON.stringify(theirs);
    if (copy && !aside.current.has(copy)) {
      await insertOwn(withLines(theirs));
      aside.current.add(copy);
    }
    sentNotes.set(note.name, note);
    await callRilla("rilla.api.notes.save", noteToServer(note));
    sentNotes.keepOnly((_, name) => name !== note.name);
    if (note.name !== own.name) successors.current.set(own.name, note);
    return { note, isWhole };
  }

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

  /** Gives the new note, once it is listed. */
  async function addNote(title: string): Promise<RillaNote | undefined> {
    const note = { ...noteFromServer({}), title: title.trim() || newNoteTitle };
    const name = await attempt(() => insertNote(note));
    if (name === undefined) return undefined;
    return (await attempt(load))?.notes.find(note => note.name === name);
  }

  const keepUnsaved = (note: RillaNote, given: RillaNote, more: Pick<UnsavedNote, "isOpen">) => {
    const { before } = unsaved.all().get(note.name) ?? { before: given };
    unsaved.set(note.name, { note, before, ...more });
  };

  const hasAccount = useAppValue(({ auth }) => auth?.loggedIn === true && auth.kind !== "demo");
  const needsPhoto = data.settings.checkin_mode === "GPS + Selfie";
  async function punch(log_type: "IN" | "OUT", selfie?: string): Promise<void> {
    const position = await attempt(async () => {
      if (needsPhoto && !selfie) throw new Error("Chế độ GPS + Selfie đòi ảnh khi chấm công");
      return readPosition();
    });
    if (!position) return;
    await runWrite("rilla.api.checkin.log", {
      log_type,
      ...position,
      device_id: "tavri-desktop",
      ...(selfie && { selfie }),
    });
  }

  return {
    ...data,
    notes: data.notes.map(note => unsavedNotes.get(note.name)?.note ?? note),
    status,
    /** The first attempt to connect is still running. */
    choPhien: status === undefined,
    connected: !!status?.connected,
    /** Whoever has an account need not be told to sign in: it is the site that does not answer. */
    isAway: !status?.connected && error !== undefined && hasAccount,
    isLoaded: loaded !== undefined,
    /** The last failure of a load or a write. */
    error,
    /** The last load failed: the screens may show less than the site holds. */
    isBehind,
    reload,
    disconnect,
    needsPhoto,
    forumDeDangMo,
    openForumTopic,
    showTab(tab: RillaTab) {
      dismiss();
      dispatch({ type: "route", route: { name: "rilla", tab } });
    },
    userName: (id: string) => data.userNames.get(id) || id,
    addNote,
    punch,
    saveNote,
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
    unsavedNotes,
    deleteNote: (name: string) => runWrite("frappe.client.delete", { doctype, name }),
    moveTask: (name: string, status: string) =>
      runWrite("rilla.api.tasks.move", { name, status, sort_order: 0 }),
    async applyLeave(request: LeaveRequest): Promise<boolean> {
      const { reason, ...asked } = request;
      const failure = await sendOnce(store, "leave", {
        thing: JSON.stringify(request),
        // The list on screen may be empty for want of an answer.
        known: undefined,
        load: loadLeave,
        isIt: ({ leave_type, from_date, to_date, description }) =>
          leave_type === asked.leave_type &&
          from_date === asked.from_date &&
          to_date === asked.to_date &&
          description === reason.trim(),
        send: () => callRilla("rilla.api.leave.apply", { ...request, half_day: 0 }),
        onFailure: setError,
      });
      await attempt(load);
      if (failure !== undefined) setError(failure);
      return failure === undefined;
    },
    createGroup: (name: string) => runWrite("rilla.api.groups.create", { name, members: [] }),
    updateGroupMembers: (group: string, add: string[], remove: string[]) =>
      runWrite("rilla.api.groups.update_members", { group, add, remove }),
    setGroupLeader: (group: string, user: string) =>
      runWrite("rilla.api.groups.set_leader", { group, user }),
    saveSettings: (settings: RillaSettings) =>
      runWrite("rilla.api.me.save_settings", settingsToServer(settings)),
  };
}

const RillaContext = createContext<ReturnType<typeof useRillaState> | null>(null);

/** Holds all that the pane knows, for as long as it is shown. */
export function RillaProvider({ children }: { children: ReactNode }) {
  return <RillaContext value={useRillaState()}>{children}</RillaContext>;
}

export function useRilla() {
  const state = useContext(RillaContext);
  if (!state) throw new Error("useRilla() phải gọi trong <RillaProvider> (bọc ở RillaPane)");
  return state;
}
