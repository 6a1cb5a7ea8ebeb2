import { createContext, type ReactNode, useContext, useState } from "react";
import { type RillaTab, useAppStore } from "../../store/index.ts";
import { KeptMap, keptFor, useKept } from "../common/index.ts";
import { readPosition } from "./position.ts";
import {
  type ForumTopic,
  type LeaveApplication,
  newNoteTitle,
  noteToServer,
  type RillaNote,
  type RillaSettings,
  settingsToServer,
} from "./records.ts";
import { callRilla, noData } from "./site.ts";
import { useConnection } from "./use-connection.ts";

const doctype = "Rilla Note";

/** Notes that were left while their save failed, by their names. */
const unsavedNotesOf = keptFor(() => new KeptMap<string, RillaNote>());

function useRillaState() {
  const store = useAppStore();
  const { dispatch } = store;
  const unsaved = unsavedNotesOf(store);
  const unsavedNotes = useKept(unsaved);
  const {
    status,
    data: loaded,
    setData,
    error,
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
    if (!(await send(method, args))) return false;
    await attempt(load);
    return true;
  }

  /** What the site took shows at once: the next load may fail, and an old text would be saved over the new one. */
  async function saveNote(note: RillaNote): Promise<boolean> {
    if (!(await send("rilla.api.notes.save", noteToServer(note)))) return false;
    unsaved.keepOnly((_, name) => name !== note.name);
    setData(
      known =>
        known && {
          ...known,
          notes: known.notes.map(old => (old.name === note.name ? note : old)),
        },
    );
    await attempt(load);
    return true;
  }

  /** Gives the new note, once it is listed. */
  async function addNote(title: string): Promise<RillaNote | undefined> {
    const doc = {
      doctype,
      title: title.trim() || newNoteTitle,
      content: "",
      color: "Default",
      pinned: 0,
      archived: 0,
    };
    if (!(await send("frappe.client.insert", { doc }))) return undefined;
    const before = new Set(data.notes.map(({ name }) => name));
    return (await attempt(load))?.notes.find(({ name }) => !before.has(name));
  }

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
    notes: data.notes.map(note => unsavedNotes.get(note.name) ?? note),
    status,
    /** The first attempt to connect is still running. */
    choPhien: status === undefined,
    connected: !!status?.connected,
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
    async saveLeftNote(note: RillaNote) {
      if (!(await saveNote(note))) unsaved.set(note.name, note);
    },
    unsavedNotes,
    deleteNote: (name: string) => runWrite("frappe.client.delete", { doctype, name }),
    moveTask: (name: string, status: string) =>
      runWrite("rilla.api.tasks.move", { name, status, sort_order: 0 }),
    applyLeave: (
      form: Pick<LeaveApplication, "leave_type" | "from_date" | "to_date"> & { reason: string },
    ) => runWrite("rilla.api.leave.apply", { ...form, half_day: 0 }),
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
