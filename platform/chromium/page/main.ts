/*
 * Gathers the functions of the other modules and a few of its own in `window.shell`, and sends
 * news the other way through `report`. `begin` comes first: it sets icon, title and theme, starts
 * watching size and place, and returns the first measurements. Call it once, since each call adds
 * another observer and timer that run as long as the page.
 */
import "./shell.css";
import { clipboard } from "./clipboard.ts";
import type { Shell } from "./contract.ts";
import { chooseFiles } from "./file-dialog.ts";
import { frames } from "./frames.ts";
import { chooseFromMenu } from "./menu.ts";
import { askUser, leaveMessage } from "./message-box.ts";
import { answer, report } from "./questions.ts";
import { screens } from "./screens.ts";

declare global {
  interface Window {
    shell: Shell;
  }
}

const systemDark = matchMedia("(prefers-color-scheme: dark)");

window.shell = {
  ...frames,
  ...clipboard,
  ...screens,
  begin({ title, theme, icon }) {
    const dark = systemDark.matches;
    const picture = document.querySelector<HTMLLinkElement>("link[rel=icon]");
    if (picture && icon) picture.href = `data:image/x-icon;base64,${icon}`;
    window.shell.setTitle(title);
    window.shell.setTheme(theme);
    reportChanges();
    const { availWidth: width, availHeight: height } = window.screen;
    return { width: frames.width(), dark, screen: { width, height } };
  },
  setTitle(title) {
    document.title = title;
  },
  setTheme(theme) {
    document.documentElement.dataset.theme = theme;
    frames.drawHidden();
  },
  notify(title, body) {
    new Notification(title, { body });
  },
  askUser,
  leaveMessage,
  chooseFiles,
  chooseFromMenu,
  answer,
};

/** Scroll bars that come and go change the width without a "resize", and nothing at all tells of a move. */
function reportChanges(): void {
  // An observer also calls back once when it starts, so a first "resized" may come without a
  // change.
  new ResizeObserver(() => report({ is: "resized", width: frames.width() })).observe(document.body);
  let place = `${screenX} ${screenY}`;
  setInterval(() => {
    // Looked at twice a second: a window that goes from "10 40" to "200 40" and back between two
    // looks is not reported.
    if (place !== `${screenX} ${screenY}`) report({ is: "moved" });
    place = `${screenX} ${screenY}`;
  }, 500);
}

// The close button asks the main process, which answers the browser's question.
addEventListener("beforeunload", event => event.preventDefault());
systemDark.addEventListener("change", () => {
  frames.drawHidden();
  report({ is: "system-theme", dark: systemDark.matches });
});
