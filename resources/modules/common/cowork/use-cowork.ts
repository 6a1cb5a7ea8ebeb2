import { useEffect, useRef, useState } from "react";
import type { coworkMembers } from "../../../../bridge/cowork.ts";
import type { BridgeObject } from "../../../../bridge/define.ts";
import type { RoomTicket } from "../../../../bridge/records/cowork.ts";
import { errorOf, worded } from "../../../../main/common/failures.ts";
import type { SavedDocument } from "../frame/saving.ts";
import { failed, notices } from "../notices.ts";
import type { Person } from "./presence.ts";
import { RoomClient, RoomFailure, type RoomState } from "./room-client.ts";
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
  /** Joins too. Fails with what the user should read. */
  invite(guest: string): Promise<void>;
}

/** A document's way into its room. Whoever was invited to the file goes in as soon as it is open. */
export function useCowork(options: CoworkOptions): Cowork {
  const { path } = options;
  const latest = useRef(options);
  latest.current = options;
  const room = useRef<RoomClient>(undefined);
  const [seen, setSeen] = useState<Pick<Cowork, "state" | "people">>({
    state: "outside",
    people: [],
  });

  const [join] = useState(() => () => {
    const { path, work, ticket } = latest.current;
    if (!path || room.current) return;
    setSeen({ state: "joining", people: [] });
    room.current = new RoomClient({
      work: work(),
      ticket: ticket ?? (() => host.cowork.ticket(path)),
      hasReplaced: files => host.cowork.hasReplaced(files),
      changed(state, people) {
        if (state === "outside") room.current = undefined;
        setSeen({ state, people });
      },
      failed(error) {
        const reason = error instanceof RoomFailure ? worded(texts[error.message]) : error;
        notices.problem(failed(texts.ended, reason));
      },
    });
  });

  useEffect(() => {
    if (!path) return;
    const leave = () => room.current?.leave();
    void host.cowork.isInvited(path).then(({ vao }) => {
      if (vao && latest.current.path === path) join();
    });
    window.addEventListener("pagehide", leave);
    return () => {
      window.removeEventListener("pagehide", leave);
      leave();
    };
  }, [path, join]);

  async function invite(guest: string): Promise<void> {
    const answer = await host.cowork.invite(path ?? "", guest);
    if (!answer.ok) throw errorOf(answer);
    join();
  }
  return { ...seen, room: room.current, hasFile: path !== null, join, invite };
}

/** A document for `useSaving` whose room hears which file holds what everybody sees. */
export function savedInRoom(document: SavedDocument, { room }: Cowork): SavedDocument {
  return {
    isDirty: () => document.isDirty(),
    settle: async () => document.settle?.(),
    async write(way) {
      const upTo = room?.version ?? 0;
      const isWritten = await document.write(way);
      const file = isWritten && room && (await host.cowork.savedFile());
      if (file) await room.noteSave(file, upTo);
      return isWritten;
    },
  };
}
