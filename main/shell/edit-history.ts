import { join } from "node:path";
import { platform } from "../../platform/current.ts";
import { answer } from "../common/channels.ts";
import { roomIdForPath } from "../common/cowork-log.ts";
import { readSession } from "../common/session.ts";
import { RoomLog } from "../work/cowork/room-log.ts";

/** Each file's history is opened once in a run. */
const opened = new Map<string, Promise<RoomLog>>();

/** The edit history of the file at a path. */
function openEditHistory(path: string): Promise<RoomLog> {
  const room = roomIdForPath(path);
  const known = opened.get(room);
  if (known) return known;
  const opening = RoomLog.mo(join(platform.app.folder("userData"), "edit-log"), room);
  opened.set(room, opening);
  opening.catch(() => opened.delete(room));
  return opening;
}

/** Answers the channels by which document pages open, write and read the history of their file. */
export function registerEditHistoryChannels(): void {
  answer("lich-su-tep:mo", async (_, path, document) => {
    try {
      const history = await openEditHistory(checked(path));
      if (history.version === 0 && document && typeof document === "object") {
        await history.snapshot(document, 0);
      }
      return { ok: true, version: history.version } as const;
    } catch {
      return { ok: false } as const;
    }
  });
  answer("lich-su-tep:ghi", async (_, path, steps, restoredFrom) => {
    if (!Array.isArray(steps) || !steps.length) return { ok: false } as const;
    try {
      const history = await openEditHistory(checked(path));
      const v = history.version + steps.length;
      const note = typeof restoredFrom === "number" && { ghiChu: `Khôi phục về v${restoredFrom}` };
      await history.append({ v, cid: "ban-than", steps, nguoi: editHistoryAuthor(), ...note });
      return { ok: true, version: v } as const;
    } catch {
      return { ok: false } as const;
    }
  });
  answer("lich-su-tep:doc", async (_, path) => {
    try {
      return (await openEditHistory(checked(path))).layNguon();
    } catch {
      return null;
    }
  });
}

function editHistoryAuthor(): string {
  const session = readSession();
  return session?.fullName || session?.user || "bạn";
}

function checked(path: unknown): string {
  if (typeof path === "string" && path) return path;
  throw new Error("A document that was never saved has no history.");
}
