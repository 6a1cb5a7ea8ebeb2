import { basename } from "node:path";
import type { TimelineEntry } from "../../../bridge/records/projects.ts";
import type { ChatLogs } from "./chats.ts";

const PREVIEW_CHARS = 120;
/** Some file systems keep times this roughly. */
const FILE_TIME_STEP_MS = 2000;

/** The newest messages of a project's chats, newest first. `files` gives the path of a chat's file by its id. */
export function timelineOf(
  chats: ChatLogs,
  projectId: string,
  files: ReadonlyMap<string, string>,
  limit: number,
): TimelineEntry[] {
  let newest: TimelineEntry[] = [];
  const latestFirst = chats.listChats(projectId).sort((a, b) => compare(b.updatedAt, a.updatedAt));
  for (const { chatId, updatedAt } of latestFirst) {
    // No message is younger than its file, so the remaining chats need not be read.
    const last = newest[limit - 1];
    if (last && Date.parse(last.ts) > Date.parse(updatedAt) + FILE_TIME_STEP_MS) break;
    const filePath = files.get(chatId) ?? "";
    const fileName = filePath ? basename(filePath) : chatId;
    const entries = chats.loadChat({ projectId, chatId }).map(({ ts, role, text, seq }) => {
      return { filePath, fileName, chatId, ts, role, preview: text.slice(0, PREVIEW_CHARS), seq };
    });
    newest = [...newest, ...entries]
      .sort((a, b) => compare(b.ts, a.ts) || b.seq - a.seq)
      .slice(0, limit);
  }
  return newest;
}

function compare(a: string, b: string): number {
  return Number(a > b) - Number(a < b);
}
