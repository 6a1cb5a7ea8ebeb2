/** A page that hangs: what is recorded of it, and what its user is asked. */
import { execFile } from "node:child_process";
import { join } from "node:path";
import { platform } from "../../platform/current.ts";
import type { MessageBox, Page } from "../../platform/index.ts";
import { dialogParent } from "../common/documents/index.ts";
import { writeJsonAtomic } from "../common/json-file.ts";
import { slidesMessage } from "./messages/index.ts";
import { isSessionDirty } from "./session/session.ts";
import { views } from "./views.ts";

/**
 * Each unresponsive event makes its own abort controller and its own record. The handlers of one
 * page share isAsking, so their questions never overlap.
 */
export function watchForFreezes(page: Page): void {
  let isAsking = false;
  page.unresponsive.on(async () => {
    const offer = new AbortController();
    // One that answers again needs no reload, and one that is gone gets none.
    for (const end of [page.responsive, page.gone, page.destroyed]) end.once(() => offer.abort());
    await writeFreezeDiagnostics(page).catch(() => {});
    // Checked after the record is written, so a second hang while the box is open is still
    // recorded but not asked about.
    if (isAsking) return;
    isAsking = true;
    // A failed reload is caught here. Otherwise isAsking would stay true and later hangs would
    // bring no question.
    await offerReload(page, offer.signal).catch(error =>
      console.error("[slides] reload failed:", error),
    );
    isAsking = false;
  });
}

/** The session outlives the page's process: the page gets its deck back. */
async function offerReload(page: Page, signal: AbortSignal): Promise<void> {
  const box: MessageBox = {
    kind: "warning",
    message: slidesMessage("freezeTitle"),
    detail: slidesMessage("freezeBody"),
    buttons: [slidesMessage("freezeWait"), slidesMessage("freezeReload")],
    defaultIndex: 0,
    cancelIndex: 0,
    unasked: true,
  };
  const pressed = await platform.dialogs.message(dialogParent(page), box, signal);
  // Button 1 is the reload. Waiting is button 0, which is both default and cancel. The page may
  // have gone while the box was open, hence the second check.
  if (pressed === 1 && !page.isDestroyed()) await page.restart();
}

async function writeFreezeDiagnostics(page: Page): Promise<void> {
  const now = Date.now();
  const folder = platform.app.folder("userData");
  const session = views.find(page)?.session;
  const { processes, gpuFeatures } = await platform.app.metrics();
  await writeJsonAtomic(join(folder, `freeze-diagnostics-${now}.json`), {
    at: new Date(now).toISOString(),
    viewId: page.id,
    sessionPath: session?.path ?? null,
    dirty: session ? isSessionDirty(session) : false,
    appMetrics: processes,
    gpuFeatureStatus: gpuFeatures,
  });
  if (process.platform !== "darwin") return;
  const gpu = processes.find(({ type }) => type === "GPU")?.pid;
  // The stack files carry the same moment in their names as the JSON file, which ties them
  // together.
  for (const [kind, pid] of Object.entries({ renderer: await page.processId(), gpu })) {
    const file = join(folder, `freeze-stacks-${now}-${kind}-${pid}.txt`);
    // Without a GPU process its pid is undefined and is passed over. The sampling is not awaited,
    // so its three seconds don't hold up the question.
    if (pid) execFile("/usr/bin/sample", [String(pid), "3", "-file", file], () => {});
  }
}
