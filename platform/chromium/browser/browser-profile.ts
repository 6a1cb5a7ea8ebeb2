import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const commonFlags = [
  "--no-first-run",
  "--no-default-browser-check",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-sync",
  "--disable-quic",
  "--disable-background-timer-throttling",
  "--disable-renderer-backgrounding",
  "--disable-backgrounding-occluded-windows",
  "--hide-crash-restore-bubble",
  // The name under which desktops group its windows.
  "--class=Tavri",
  "--password-store=basic",
  "--use-mock-keychain",
  "--autoplay-policy=no-user-gesture-required",
];

/** What a new profile starts with: the browser itself must not speak up over the pages. */
const preferences = {
  autofill: { profile_enabled: false, credit_card_enabled: false },
  credentials_enable_service: false,
  // Its list of downloads opens where a toolbar would be: over the page, and half outside the window.
  download_bubble: { partial_view_enabled: false },
  profile: { password_manager_enabled: false },
  translate: { enabled: false },
  // Its dictionaries know no Vietnamese: every word would be marked.
  browser: { enable_spellchecking: false },
  spellcheck: { dictionaries: [] },
};

/** The browser refuses its own sandbox to root. */
export function flags(): string[] {
  return [...commonFlags, ...(process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : [])];
}

/** Writes the preferences of a new profile. */
export function prepareProfile(profile: string): void {
  const file = join(profile, "Default", "Preferences");
  if (existsSync(file)) return;
  mkdirSync(join(profile, "Default"), { recursive: true, mode: 0o700 });
  writeFileSync(file, JSON.stringify(preferences));
}
