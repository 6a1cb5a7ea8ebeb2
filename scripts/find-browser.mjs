// Finds the browser that draws the windows. Plain JavaScript, because the set-up runs it before any package
// is there.
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

const names = [
  "chromium",
  "chromium-browser",
  "google-chrome-stable",
  "google-chrome",
  "microsoft-edge-stable",
  "microsoft-edge",
];

/** The path of Chrome, Edge or Chromium: the setting TAVRI_BROWSER, the path, then the usual places. */
export function findBrowser(environment = process.env, platform = process.platform) {
  const set = environment.TAVRI_BROWSER?.trim();
  if (set) return existsSync(set) ? set : undefined;
  return candidates(environment, platform).find(path => existsSync(path));
}

function candidates(environment, platform) {
  if (platform === "win32") {
    const roots = ["PROGRAMFILES", "PROGRAMFILES(X86)", "LOCALAPPDATA"].map(
      key => environment[key],
    );
    return roots
      .filter(Boolean)
      .flatMap(root => [
        join(root, "Google/Chrome/Application/chrome.exe"),
        join(root, "Microsoft/Edge/Application/msedge.exe"),
        join(root, "Chromium/Application/chrome.exe"),
      ]);
  }
  if (platform === "darwin") {
    return ["", environment.HOME ?? ""].flatMap(root =>
      ["Google Chrome", "Microsoft Edge", "Chromium"].map(
        name => `${root}/Applications/${name}.app/Contents/MacOS/${name}`,
      ),
    );
  }
  const folders = (environment.PATH ?? "").split(delimiter).filter(Boolean);
  return names.flatMap(name => folders.map(folder => join(folder, name)));
}
