import "./shell.css";
import type { Shell } from "./contract.ts";
import { chooseFiles } from "./file-dialog.ts";
import { frames } from "./frames.ts";
import { chooseFromMenu } from "./menu.ts";
import { askUser } from "./message-box.ts";
import { answer, report } from "./questions.ts";

declare global {
  interface Window {
    shell: Shell;
  }
}

const systemDark = matchMedia("(prefers-color-scheme: dark)");

window.shell = {
  ...frames,
  begin({ title, theme, icon }) {
    const dark = systemDark.matches;
    const picture = document.querySelector<HTMLLinkElement>("link[rel=icon]");
    if (picture && icon) picture.href = `data:image/x-icon;base64,${icon}`;
    window.shell.setTitle(title);
    window.shell.setTheme(theme);
    const { availWidth: width, availHeight: height } = window.screen;
    return { width: frames.width(), dark, screen: { width, height } };
  },
  setTitle(title) {
    document.title = title;
  },
  setTheme(theme) {
    document.documentElement.dataset.theme = theme;
  },
  notify(title, body) {
    new Notification(title, { body });
  },
  askUser,
  chooseFiles,
  chooseFromMenu,
  answer,
};

// The close button asks the main process, which answers the browser's question.
addEventListener("beforeunload", event => event.preventDefault());
addEventListener("resize", () => report({ is: "resized", width: frames.width() }));
systemDark.addEventListener("change", () =>
  report({ is: "system-theme", dark: systemDark.matches }),
);
