import { createContext, type ReactNode, useContext, useState } from "react";
import { type RillaTab, useAppStore, useAppValue } from "../../store/index.ts";
import { sendOnce } from "../common/index.ts";
import { readPosition } from "./position.ts";
import {
  type ForumTopic,
  type LeaveApplication,
  type RillaSettings,
  settingsToServer,
} from "./records.ts";
import { noData, noteDoctype, rillaSiteOf } from "./site.ts";
import { useConnection } from "./use-connection.ts";
import { useNotes } from "./use-notes.ts";

type LeaveRequest = Pick<LeaveApplication, "leave_type" | "from_date" | "to_date"> & {
  readonly reason: string;
};

function useRillaState() {
  const store = useAppStore();
  const { dispatch } = store;
  // Whoever signs in next gets a pane of their own.
  const [site] = useState(() => rillaSiteOf(store));
  const connection = useConnection(site);
  const { status, data: loaded, error, setError, isBehind, dismiss, attempt, load } = connection;
  const notes = useNotes(site, connection);
  const [forumDeDangMo, openForumTopic] = useState<ForumTopic>();
  const hasAccount = useAppValue(({ auth }) => auth?.loggedIn === true && auth.kind !== "demo");
  const data = loaded ?? noData;

  /** Tells whether the site took the change. The screens then show what the site holds, never a guess. */
  async function runWrite(method: string, args: Record<string, unknown>): Promise<boolean> {
    const isSent = await attempt(() => site.call(method, args).then(() => true));
    if (isSent) await attempt(load);
    // What was refused may be done: only the answer was lost, or another computer was first.
    else await load().catch(() => {});
    return isSent === true;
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

  async function applyLeave(request: LeaveRequest): Promise<boolean> {
    const { reason, ...asked } = request;
    const failure = await sendOnce(store, "leave", {
      thing: JSON.stringify(request),
      // The list on screen may be empty for want of an answer.
      known: undefined,
      load: site.loadLeave,
      isIt: ({ leave_type, from_date, to_date, description }) =>
        leave_type === asked.leave_type &&
        from_date === asked.from_date &&
        to_date === asked.to_date &&
        description === reason.trim(),
      send: () => site.call("rilla.api.leave.apply", { ...request, half_day: 0 }),
      onFailure: setError,
    });
    await attempt(load);
    if (failure !== undefined) setError(failure);
    return failure === undefined;
  }

  return {
    ...data,
    ...notes,
    site,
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
    reload: connection.reload,
    disconnect: connection.disconnect,
    needsPhoto,
    forumDeDangMo,
    openForumTopic,
    showTab(tab: RillaTab) {
      dismiss();
      dispatch({ type: "route", route: { name: "rilla", tab } });
    },
    userName: (id: string) => data.userNames.get(id) || id,
    punch,
    applyLeave,
    deleteNote: (name: string) => runWrite("frappe.client.delete", { doctype: noteDoctype, name }),
    moveTask: (name: string, status: string) =>
      runWrite("rilla.api.tasks.move", { name, status, sort_order: 0 }),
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
