import { platform } from "../../../platform/current.ts";
import type { MenuItem, Page } from "../../../platform/index.ts";
import type { MenuLabels } from "./labels.ts";

/** The Window menu: the system's own on macOS ("darwin"), else one that minimises and closes. */
export function windowMenuItem(system: string, labels: MenuLabels): MenuItem {
  if (system === "darwin") return { type: "submenu", role: "window", label: labels.window };
  return {
    type: "submenu",
    label: labels.window,
    items: [
      { label: labels.minimize, click: window => window?.minimize() },
      { type: "separator" },
      { label: labels.closeWindow, click: window => window?.close() },
    ],
  };
}

/** Opens and closes the developer tools of the page with the focus. */
export function devToolsMenuItem(labels: MenuLabels, system: string = process.platform): MenuItem {
  // With the focus in the tools themselves no page of ours has it: they close for the page they belong to.
  let inspected: Page | undefined;
  return {
    label: labels.toggleDevTools,
    accelerator: system === "darwin" ? "Alt+Command+I" : "Ctrl+Shift+I",
    click: () => {
      if (inspected?.isDestroyed()) inspected = undefined;
      const page = platform.pages.focused() ?? inspected;
      if (!page) return;
      if (page.devTools.isOpen()) {
        page.devTools.close();
        if (page === inspected) inspected = undefined;
      } else {
        page.devTools.open();
        inspected = page;
      }
    },
  };
}
