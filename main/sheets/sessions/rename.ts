/** An untitled workbook takes, once, a name that its page proposes. */
import { rename } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { statusOf } from "../../common/file-status.ts";
import { filledTextUpTo, uuid } from "../../workbook/records/fields.ts";
import { type SheetsChannels, views } from "../views.ts";
import { inTurnOf } from "./session.ts";

export const renameChannels = {
  "workbook:auto-rename"(view, sessionId, proposed) {
    const stem = sanitizeWorkbookName(filledTextUpTo(100).parse(proposed));
    return inTurnOf(uuid.parse(sessionId), async () => {
      const session = view.sessions.get(sessionId);
      const path =
        stem && session && views.untitled.has(session.path) && (await renameTo(session.path, stem));
      if (!path) return { renamed: false };
      views.untitled.delete(session.path);
      session.path = path;
      await session.work.renamed(path);
      await view.guard.recordContent(path);
      const name = basename(path);
      view.page.send("workbook:renamed", name);
      views.hooks?.fileChanged(view.page, path);
      return { renamed: true, name };
    });
  },
} satisfies SheetsChannels;

function sanitizeWorkbookName(name: string): string {
  const words = name.replace(/[\\/:*?<>|"\p{Cc}\s]+/gu, " ").trim();
  const bare = words.replace(/^\.+|\.+$/g, "").trim();
  return [...bare].slice(0, 40).join("").trim();
}

/** The file's new path; nothing when it stays. */
async function renameTo(path: string, stem: string): Promise<string | undefined> {
  try {
    const free = await freePath(dirname(path), stem);
    if (free) await rename(path, free);
    return free;
  } catch (error) {
    console.warn("[sheets] auto-rename failed:", error);
    return undefined;
  }
}

async function freePath(folder: string, stem: string): Promise<string | undefined> {
  for (let n = 1; n <= 99; n++) {
    const path = join(folder, n === 1 ? `${stem}.xlsx` : `${stem}-${n}.xlsx`);
    if (!(await statusOf(path))) return path;
  }
  return undefined;
}
