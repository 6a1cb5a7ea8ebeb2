import "./shell.css";
import type { Shell, ShellReport } from "./contract.ts";
import { frames } from "./frames.ts";

declare global {
  interface Window {
    shell: Shell;
    /** Given by the main process before this script runs. */
    tavriReport(report: string): void;
  }
}

const systemDark = matchMedia("(prefers-color-scheme: dark)");
const report = (what: ShellReport) => window.tavriReport(JSON.stringify(what));

window.shell = {
  ...frames,
  setTitle(title) {
    document.title = title;
  },
  notify(title, body) {
    new Notification(title, { body });
  },
  setTheme(theme) {
    document.documentElement.dataset.theme = theme;
  },
};

// The close button asks the main process, which answers the browser's question.
addEventListener("beforeunload", event => event.preventDefault());
addEventListener("resize", () => report({ is: "resized", width: frames.width() }));
systemDark.addEventListener("change", () =>
  report({ is: "system-theme", dark: systemDark.matches }),
);
