import type { Whereabouts } from "../../../bridge/records/index.ts";
import { answer } from "../../common/channels.ts";
import { shell } from "../../common/shell/state.ts";
import { copyAt, hasUnsentChanges } from "./cached-copies.ts";
import { isReplaced } from "./open-files.ts";
import { deliveryTried, isWaiting } from "./unsent.ts";

/** Lets each document page show whether what it has saved is on Drive. */
export function registerWhereabouts(): void {
  const tabs = () =>
    (shell.tabs?.list() ?? []).map(tab => ({ ...tab, page: shell.tabs?.pageOf(tab.id) }));
  answer("document:whereabouts", sender =>
    whereaboutsOf(tabs().find(({ page }) => page === sender)?.filePath),
  );
  deliveryTried.on(() => {
    for (const { page } of tabs()) page?.send("document:whereabouts-changed");
  });
}

async function whereaboutsOf(path: string | undefined): Promise<Whereabouts> {
  const copy = path && (await copyAt(path));
  if (!copy) return "computer";
  // What was given up or kept elsewhere no longer waits, though a try to send it once failed.
  if (await hasUnsentChanges(copy)) return isWaiting(copy.entity) ? "unsent" : "sending";
  return isReplaced(copy) ? "replaced" : "drive";
}
