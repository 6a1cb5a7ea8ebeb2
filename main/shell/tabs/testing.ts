/** A main window with document modules whose pages are in memory, for tests of what stands on the tabs. */
import type { PageBridge } from "../../../bridge/define.ts";
import { mainBridge } from "../../../bridge/main.ts";
import type { DocumentKind } from "../../../bridge/records/documents.ts";
import { usePlatform } from "../../../platform/current.ts";
import { memoryPlatform } from "../../../platform/memory/index.ts";
import type { MemoryView } from "../../../platform/memory/pages.ts";
import type { DocumentModule } from "../../common/document-module.ts";
import { shell } from "../../common/shell/state.ts";
import { documentModules } from "../../modules.ts";
import { DocTabManager, type TabHooks } from "./doc-tab-manager.ts";

/**
 * Sets up a new memory platform first, because the window and the views come from it. The shared
 * module list and the shell's window and tabs are then overwritten and not put back, so the next
 * call takes over from this one.
 */
export function memoryWindow(
  kinds: readonly DocumentKind[] = ["docs", "sheets", "slides", "pdf", "markdown", "threed"],
  hooks: Partial<TabHooks> = {},
  bridge?: PageBridge,
) {
  const platform = memoryPlatform();
  usePlatform(platform);
  const window = platform.windows.create({
    title: "Tavri",
    width: 1000,
    height: 600,
    bridge: mainBridge,
  });
  /** What the modules were told, and what they answer when they are asked to close. */
  const told: string[] = [];
  const answers = new Map<string, () => Promise<boolean>>();
  const views: MemoryView[] = [];
  const ids = new Map<number, string>();

  const module = (kind: DocumentKind): DocumentModule => {
    const nameOf = (page: { id: number }) => ids.get(page.id);
    return {
      kind,
      hasAgent: kind !== "threed",
      configure: () => {},
      register: () => {},
      setDriveBridge: () => {},
      createView: path => {
        const view = platform.pages.createView(bridge ? { bridge } : {});
        views.push(view);
        // A page goes by the path it was made for, or by its kind: a blank text document is logged
        // as "closed blank docs".
        ids.set(view.page.id, path ?? `blank ${kind}`);
        return view;
      },
      confirmClose: async page => {
        told.push(`close ${nameOf(page)}?`);
        // A page without an entry in `answers` agrees to close. An entry is a function, so a test
        // can refuse with false or hold its promise open while the close waits.
        return answers.get(nameOf(page) ?? "")?.() ?? true;
      },
      save: page => void told.push(`save ${nameOf(page)}`),
      onBlankTab: page => void told.push(`new ${nameOf(page)}`),
      onUntitledFile: path => void told.push(`untitled ${path}`),
      onActivated: page => void (page && told.push(`active ${nameOf(page)}`)),
      onClosed: page => void told.push(`closed ${nameOf(page)}`),
    };
  };
  // The array is refilled in place, since importers hold this same array and would not see a
  // replacement.
  documentModules.splice(0, documentModules.length, ...kinds.map(module));
  // Hooks from the caller come last and so win over the empty `onChanged`.
  const tabs = new DocTabManager(window, { onChanged: () => {}, ...hooks });
  Object.assign(shell, { mainWindow: window, tabs });
  return { platform, window, tabs, views, told, answers };
}
