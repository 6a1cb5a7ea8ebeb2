import type { FailedReply } from "../../main/common/failures.ts";
import type { RoomHistory } from "./cowork-room.ts";

/** What a page needs to join a room: at `url` when there is one, else on 127.0.0.1 at `port`. */
export interface RoomTicket {
  port: number;
  phong: string;
  token: string;
  url?: string;
}

/** What a file has held before. `hash`: SHA-256. */
export interface EarlierFile {
  hash: string;
  data: Uint8Array;
}

export type CoworkResult = { ok: true } | FailedReply;
type HistoryResult = { ok: true; version: number } | { ok: false };

declare module "../define.ts" {
  interface Requests {
    /** Invites somebody, by address or user name, to a file that is open from Drive. */
    "cowork:moi": (invitation: { duongDan: string; email: string }) => CoworkResult;
    /**
     * Whether the others meet the user in the room of the file at this path: it was used before, or she was invited. Null
     * while nobody can tell.
     */
    "cowork:co-moi": (path: string) => { vao: boolean | null };
    "cowork:vao-phong": (path: string) => RoomTicket;
    /** SHA-256 of the file in the asking page's tab; null when it has none. */
    "cowork:ban-luu": () => string | null;
    /** Whether that file is the newest version on Drive, and took the place of one of these, named likewise. */
    "cowork:thay-ban-luu": (files: string[]) => boolean;
    /** Whether nobody has put another version of the page's file on Drive. False when that cannot be told. */
    "cowork:ban-moi-nhat": () => boolean;
    /** Whether the newest version of the page's file on Drive is one of these. False when that cannot be told soon. */
    "cowork:co-tren-drive": (files: string[]) => boolean;
    /**
     * What the page's file held when it was last in step with Drive, and what it holds now; without the one that the page
     * knows by its SHA-256.
     */
    "cowork:ban-truoc": (known: string) => EarlierFile[];
    "cowork:lich-su": (room: string) => RoomHistory | null;
    "cowork:fork-nhanh": (
      room: string,
      branch: string,
      version: number,
      document: unknown,
    ) => CoworkResult;
    "lich-su-tep:mo": (path: string, document?: unknown) => HistoryResult;
    "lich-su-tep:ghi": (path: string, steps: unknown[], restoredFrom?: number) => HistoryResult;
    "lich-su-tep:doc": (path: string) => RoomHistory | null;
  }
  interface Sends {
    /** All that the page's file holds now is known to those in its room. */
    "cowork:ban-chung": () => void;
  }
}
