import { setTimeout as wait } from "node:timers/promises";
import { platform } from "../../../platform/current.ts";
import { copiesSettled, isCopyBusy } from "./versions.ts";

/** How long closing a tab and quitting wait for a version that is on its way. */
const sendLimitMs = 8000;

export async function withinLimit(work: Promise<void>): Promise<void> {
  await Promise.race([work, wait(sendLimitMs, undefined, { ref: false })]);
}

/** Lets a version that is on its way reach Drive before the application ends. */
export function sendBeforeQuit(): void {
  let hasWaited = false;
  platform.app.beforeQuit.on(async quit => {
    if (hasWaited || !isCopyBusy()) return;
    quit.refuse();
    await withinLimit(copiesSettled());
    hasWaited = true;
    platform.app.quit();
    // Somebody else may have kept the application open.
    hasWaited = false;
  });
}
