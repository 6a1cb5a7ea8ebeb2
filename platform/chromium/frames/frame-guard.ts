import { withPress } from "../../../ui/early-keys.ts";
import type { Session } from "../browser/devtools.ts";
import { type FrameReport, guardFrame, refuseWindows } from "./frame-guard-script.ts";
import { keepToOwnFields } from "./own-fields-script.ts";

/** The context in which the guard runs. A page's scripts see nothing of it. */
const world = "tavri";

/** The key combinations that belong to the menu in a kind of page, as `combination` writes them. */
type MenuKeys = (kind: string | undefined) => readonly string[];

/**
 * Stands between every frame and the browser around it: the browser's own keys, menus, links and drops would
 * reload or replace the window, and what was typed would be lost.
 */
export class FrameGuards {
  #keysIn: MenuKeys = () => [];
  #frames = new Map<Session, { readonly kind?: string; keysScript?: Promise<object> }>();

  /** A page without a bridge, and the window's own frame, have no kind. */
  add(session: Session, hear: (report: FrameReport) => void, kind?: string): void {
    this.#frames.set(session, { kind });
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
    session.tell("Page.addScriptToEvaluateOnNewDocument", {
      source: `(${refuseWindows})(); (${keepToOwnFields})(${withPress});`,
    });
    this.#tellKeys(session);
  }

  useKeys(keysIn: MenuKeys): void {
    this.#keysIn = keysIn;
    for (const session of this.#frames.keys()) this.#tellKeys(session);
  }

  #tellKeys(session: Session): void {
    const frame = this.#frames.get(session);
    if (!frame) return;
    const { kind, keysScript: last } = frame;
    const keys = JSON.stringify(this.#keysIn(kind));
    frame.keysScript = session
      .send("Page.addScriptToEvaluateOnNewDocument", {
        source: `globalThis.menuKeys = new Set(${keys});`,
        worldName: world,
        runImmediately: true,
      })
      .catch(() => ({}));
    void last?.then(script => session.tell("Page.removeScriptToEvaluateOnNewDocument", script));
  }
}
