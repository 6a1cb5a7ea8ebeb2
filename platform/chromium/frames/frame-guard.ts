import type { Session } from "../browser/devtools.ts";
import { type FrameReport, guardFrame, refuseWindows } from "./frame-guard-script.ts";

/** The context in which the guard runs. A page's scripts see nothing of it. */
const world = "tavri";

/**
 * Stands between every frame and the browser around it: the browser's own keys, menus, links and drops would
 * reload or replace the window, and what was typed would be lost.
 */
export class FrameGuards {
  /** Key combinations that belong to the menu, as `combination` writes them. */
  #keys: readonly string[] = [];
  #frames = new Map<Session, string | undefined>();

  add(session: Session, hear: (report: FrameReport) => void): void {
    this.#frames.set(session, undefined);
    session.detached.once(() => void this.#frames.delete(session));
    session.events.on(({ method, params }) => {
      if (method === "Runtime.bindingCalled" && params.name === "tavriGuard") {
        hear(JSON.parse(params.payload));
      }
    });
    // Without it, functions that are added vanish with the first document.
    session.tell("Runtime.enable");
    session.tell("Runtime.addBinding", { name: "tavriGuard", executionContextName: world });
    session.tell("Page.addScriptToEvaluateOnNewDocument", {
      source: `(${guardFrame})();`,
      worldName: world,
      runImmediately: true,
    });
    session.tell("Page.addScriptToEvaluateOnNewDocument", { source: `(${refuseWindows})();` });
    this.#tellKeys(session);
  }

  useKeys(keys: readonly string[]): void {
    this.#keys = keys;
    for (const session of this.#frames.keys()) this.#tellKeys(session);
  }

  async #tellKeys(session: Session): Promise<void> {
    const last = this.#frames.get(session);
    if (last) session.tell("Page.removeScriptToEvaluateOnNewDocument", { identifier: last });
    const { identifier } = await session
      .send("Page.addScriptToEvaluateOnNewDocument", {
        source: `globalThis.menuKeys = new Set(${JSON.stringify(this.#keys)});`,
        worldName: world,
        runImmediately: true,
      })
      .catch(() => ({ identifier: undefined }));
    if (this.#frames.has(session)) this.#frames.set(session, identifier);
  }
}
