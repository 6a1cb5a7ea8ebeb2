import { setTimeout as wait } from "node:timers/promises";
import { platform } from "../../../platform/current.ts";
import { copiesSettled, isCopyBusy } from "./versions.ts";

/** How long closing the application waits for versions that are on their way. */
const sendLimitMs = 8000;
let gaveUpAt = -sendLimitMs;

/** Closing the windows and quitting follow each other: what was too slow for one is not waited for by the next. */
function hasGivenUp(): boolean {
  return performance.now() - gaveUpAt < sendLimitMs;
}

export async function withinLimit(work: Promise<unknown>): Promise<void> {
  if (hasGivenUp()) return;
  const limit = wait(sendLimitMs, "too slow", { ref: false });
  if ((await Promise.race([work, limit])) === "too slow") gaveUpAt = performance.now();
}

/** Lets a version that is on its way reach Drive before the application ends. */
export function sendBeforeQuit(): void {
  platform.app.beforeQuit.on(async quit => {
    if (!isCopyBusy() || hasGivenUp()) return;
    quit.refuse();
    await withinLimit(copiesSettled());
    platform.app.quit();
  });
}
