import { useEffect, useReducer, useRef, useState } from "react";
import type { coworkMembers } from "../../../../bridge/cowork.ts";
import type { BridgeObject } from "../../../../bridge/define.ts";
import type { RoomTicket } from "../../../../bridge/records/cowork.ts";
import { errorOf, worded } from "../../../../main/common/failures.ts";
import type { SavedDocument } from "../frame/saving.ts";
import { failed, notices } from "../notices.ts";
import type { Person } from "./presence.ts";
import { RoomClient, RoomFailure, type RoomState, retryAfter } from "./room-client.ts";
import type { SharedWork } from "./shared-work.ts";
import { texts } from "./texts.ts";

const { tavri: host } = globalThis as unknown as {
  tavri: { cowork: BridgeObject<typeof coworkMembers> };
};

export interface CoworkOptions {
  /** Null while the document is loading or has no file. Another path ends the visit. */
  readonly path: string | null;
  /** The document for one visit. */
  work(): SharedWork;
  /** Saves the document without a word. */
  save(): void;
  /** For a page whose host gives tickets of its own. */
  ticket?(): Promise<RoomTicket>;
}

export interface Cowork {
  readonly state: RoomState;
  readonly people: readonly Person[];
  /** For `flush` and `select`; absent outside a room. */
  readonly room: RoomClient | undefined;
  readonly hasFile: boolean;
  join(): void;
  /** To be called after a save: whoever has stepped out of the room goes in again with her file. */
  comeBack(): Promise<void>;
  /** Joins too. Fails with what the user should read. */
  invite(guest: string): Promise<void>;
}

/** Whether the others meet the user in the room of the file at this path; asked again until somebody knows. */
async function isAwaited(path: string, signal: AbortSignal): Promise<boolean> {
  for (let failures = 0; !signal.aborted; failures++) {
    const { vao } = await host.cowork.isAwaited(path);
    if (vao !== null) return vao;
    await new Promise(resolve => setTimeout(resolve, retryAfter(failures)));
  }
  return false;
}

/** A document's way into its room. Whoever the others meet there goes in as soon as the file is open, or the line is back. */
export function useCowork(options: CoworkOptions): Cowork {
  const { path } = options;
  const latest = useRef(options);
  latest.current = options;
  const room = useRef<RoomClient>(undefined);
  const left = useRef<RoomClient>(undefined);
  const [seen, setSeen] = useState<Pick<Cowork, "state" | "people" | "room">>({
    state: "outside",
    people: [],
    room: undefined,
  });

  const [enter] = useState(() => (isAwaited: boolean) => {
    const { path, work, ticket } = latest.current;
    // Whoever went in while the gateway was away is alone there.
    if (isAwaited && room.current?.isOnThisComputer) room.current.leave();
    if (!path || room.current) return undefined;
    const entered = new RoomClient({
      isAwaited,
      work: work(),
      ticket: ticket ?? (() => host.cowork.ticket(path)),
      hasReplaced: files => host.cowork.hasReplaced(files),
      isNewest: () => host.cowork.isNewest(),
      joined: () => latest.current.save(),
      changed(state, people) {
        room.current = state === "outside" ? undefined : entered;
        if (entered.hasSteppedOut) left.current = entered;
        setSeen({ state, people, room: room.current });
      },
      failed(error) {
        const reason = error instanceof RoomFailure ? worded(texts[error.message]) : error;
        notices.problem(failed(texts.ended, reason));
      },
    });
    room.current = entered;
    setSeen({ state: "joining", people: [], room: entered });
    return entered;
  });

  useEffect(() => {
    if (!path) return;
    const visit = new AbortController();
    const { signal } = visit;
    const leave = () => room.current?.leave();
    void isAwaited(path, signal).then(isIt => isIt && !signal.aborted && enter(true));
    window.addEventListener("pagehide", leave, { signal });
    return () => {
      visit.abort();
      leave();
      left.current = undefined;
    };
  }, [path, enter]);
  const join = () => void enter(false);
  async function comeBack(): Promise<void> {
    const before = left.current;
    left.current = undefined;
    const saved = before && (await host.cowork.savedFile());
    if (saved) void enter(true)?.noteSave(saved, before.version);
  }

  async function invite(guest: string): Promise<void> {
    const answer = await host.cowork.invite(path ?? "", guest);
    if (!answer.ok) throw errorOf(answer);
    join();
  }
  return { ...seen, hasFile: path !== null, join, comeBack, invite };
}

interface SharedFile extends SavedDocument {
  /** All of it is in the file on Drive, where somebody else has saved it. */
  takeAsSaved(): void | Promise<void>;
}

/** Whether somebody else has saved all that the page shows. Then that counts as saved. */
async function takeOthersSave(document: SharedFile, room: RoomClient | undefined) {
  const files = room?.filesWithAll ?? [];
  if (!files.length || !document.isDirty()) return false;
  if (!(await host.cowork.isOnDrive(files))) return false;
  // Whoever has typed meanwhile has more than that.
  if (!files.some(file => room?.filesWithAll.includes(file))) return false;
  await document.takeAsSaved();
  return true;
}

/**
 * A document for `useSaving` whose room hears which file holds what everybody sees. It is saved as soon as anybody there
 * has saved all of it.
 */
export function useSavedInRoom(document: SharedFile, { room, comeBack }: Cowork): SavedDocument {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  // The room's calls draw the page again, also while nobody types.
  useEffect(() => void takeOthersSave(document, room).then(isTaken => isTaken && redraw()));
  return {
    isDirty: () => document.isDirty(),
    async settle() {
      await document.settle?.();
      await takeOthersSave(document, room);
    },
    async write(way) {
      const upTo = room?.version ?? 0;
      const isWritten = await document.write(way);
      if (isWritten && room?.hasAll) host.cowork.noteCommon();
      if (isWritten) await comeBack();
      const file = isWritten && room && (await host.cowork.savedFile());
      if (file) await room.noteSave(file, upTo);
      return isWritten;
    },
  };
}
