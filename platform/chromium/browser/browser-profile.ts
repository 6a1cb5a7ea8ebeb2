import { mkdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from "node:fs";
import { hostname } from "node:os";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";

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
  // Its date fields, print dialog and messages are as Vietnam writes them. Linux wants this in the environment.
  "--lang=vi",
  // The name under which desktops group its windows.
  "--class=Tavri",
  "--password-store=basic",
  "--use-mock-keychain",
  "--autoplay-policy=no-user-gesture-required",
  // On Windows the browser would else start itself anew, without the pipe: as an ordinary user when an administrator
  // starts it, and for a layer of compatibility. Edge would ask for an account.
  "--do-not-de-elevate",
  "--edge-skip-compat-layer-relaunch",
  "--disable-features=msForceBrowserSignIn",
  // WebGL on computers without a usable graphics card. Only our own pages and the sites of the maker are shown.
  "--enable-unsafe-swiftshader",
  // The first page would wait for the network to have a process of its own. On a Mac that one is in a sandbox.
  ...(process.platform === "darwin" ? [] : ["--enable-features=NetworkServiceInProcess2"]),
];

/** The browser itself must not speak up over the pages. */
const preferences = {
  autofill: { profile_enabled: false, credit_card_enabled: false },
  credentials_enable_service: false,
  // Its list of downloads opens where a toolbar would be: over the page, and half outside the window.
  download_bubble: { partial_view_enabled: false },
  // Its header and footer would print the address of the window.
  printing: { print_header_footer: false },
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

/**
 * Gives a profile our preferences, also one that an earlier version made or that the browser has begun anew because
 * its file was damaged, and frees it from a lock that nobody can open.
 */
export function prepareProfile(profile: string): void {
  const file = join(profile, "Default", "Preferences");
  const before = read(file);
  const wanted = withOurs(before, preferences);
  if (!isDeepStrictEqual(before, wanted)) {
    mkdirSync(join(profile, "Default"), { recursive: true, mode: 0o700 });
    writeFileSync(file, JSON.stringify(wanted), { mode: 0o600 });
  }
  unlockAfterRename(profile);
}

interface Preferences {
  readonly [name: string]: unknown;
}

function read(file: string): Preferences {
  try {
    return { ...JSON.parse(readFileSync(file, "utf8")) };
  } catch {
    return {};
  }
}

function withOurs(theirs: Preferences, ours: Preferences): Preferences {
  const areas = Object.entries(ours).map(([name, value]) => {
    const area = value?.constructor === Object;
    return [name, area ? withOurs({ ...(theirs[name] as object) }, value as Preferences) : value];
  });
  return { ...theirs, ...Object.fromEntries(areas) };
}

/**
 * The browser's lock names the computer, and outlives a browser that was killed. Once the computer has another name,
 * the browser takes the profile for one in use elsewhere. Nobody else uses it: we hold the lock of the whole folder.
 */
function unlockAfterRename(profile: string): void {
  const lock = join(profile, "SingletonLock");
  try {
    if (!readlinkSync(lock).startsWith(`${hostname()}-`)) rmSync(lock);
  } catch {
    // There is none, as after every orderly end.
  }
}
