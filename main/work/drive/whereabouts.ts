import type { Whereabouts } from "../../../bridge/records/index.ts";
import { answer } from "../../common/channels.ts";
import { shell } from "../../common/shell/state.ts";
import { parseServerTime } from "./browse.ts";
import { copiesChanged, copyAt, hasUnsentChanges, toldOf } from "./cached-copies.ts";
import { isForReading, isReplaced } from "./open-files.ts";
import { isWaiting } from "./unsent.ts";

/** Lets each document page show whether what it has saved is on Drive. */
export function registerWhereabouts(): void {
  shell.isForReading = isForReading;
  const tabs = () =>
    (shell.tabs?.list() ?? []).map(tab => ({ ...tab, page: shell.tabs?.pageOf(tab.id) }));
  answer("document:whereabouts", sender =>
    whereaboutsOf(tabs().find(({ page }) => page === sender)?.filePath),
  );
  copiesChanged.on(() => {
    for (const { page } of tabs()) page?.send("document:whereabouts-changed");
  });
}

async function whereaboutsOf(path: string | undefined): Promise<Whereabouts> {
  const copy = path && (await copyAt(path));
  if (!copy) return "computer";
  // What was given up or kept elsewhere no longer waits, though a try to send it once failed.
  if (await hasUnsentChanges(copy)) return isWaiting(copy.entity) ? "unsent" : "sending";
  if (await isForReading(path)) return "reading";
  if (isReplaced(copy)) return "replaced";
  if (toldOf.has(copy.entity)) return "drive";
  return { from: parseServerTime(copy.fileModified) || copy.mtimeMs };
}
