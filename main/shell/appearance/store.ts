import { join } from "node:path";
import type { AppearanceState, ThemeMode } from "../../../bridge/records/shell.ts";
import { platform } from "../../../platform/current.ts";
import { JsonRecord } from "../../common/json-file.ts";

/** What "giao-dien.json" holds: the colour mode, and a picture for each account that has chosen one. */
interface Appearance {
  cheDo: ThemeMode;
  avatarTheoTk?: Record<string, string>;
}

const modes: readonly unknown[] = ["light", "dark", "system"] satisfies ThemeMode[];

const file = new JsonRecord<Appearance>(
  () => join(platform.app.folder("userData"), "giao-dien.json"),
  value => {
    const { cheDo, avatarTheoTk } = (value ?? {}) as Partial<Appearance>;
    if (!modes.includes(cheDo)) return { cheDo: "light" };
    return appearance(cheDo as ThemeMode, avatarTheoTk);
  },
);

/** Leaves out what is no picture. */
function appearance(cheDo: ThemeMode, avatars: unknown): Appearance {
  const isObject = avatars && typeof avatars === "object" && !Array.isArray(avatars);
  const pictures = Object.entries(isObject ? avatars : {}).filter(
    ([, picture]) => typeof picture === "string" && picture,
  );
  return { cheDo, ...(pictures.length ? { avatarTheoTk: Object.fromEntries(pictures) } : {}) };
}

/** The chosen mode, and what it comes to now. */
export function appearanceState(): AppearanceState {
  const { cheDo } = file.read();
  const dark = cheDo === "system" ? platform.system.theme.isDark() : cheDo === "dark";
  return { cheDo, hien: dark ? "dark" : "light" };
}

/** Gives dialogs, menus and pages the stored mode. */
export function applyStoredTheme(): void {
  platform.system.theme.source = file.read().cheDo;
}

/** Changes the mode, here and on the disk. Anything that is no mode changes nothing. */
export function setThemeMode(mode: ThemeMode): AppearanceState {
  if (modes.includes(mode)) {
    file.write({ ...file.read(), cheDo: mode });
    applyStoredTheme();
  }
  return appearanceState();
}

/** The picture of an account as a data address, or null. */
export function avatarOfUser(user = ""): string | null {
  return new Map(Object.entries(file.read().avatarTheoTk ?? {})).get(user.trim()) ?? null;
}

/** Keeps a picture for an account; the other accounts keep theirs. */
export function storeAvatar(user: string, picture: string): void {
  const { cheDo, avatarTheoTk } = file.read();
  file.write({ cheDo, avatarTheoTk: { ...avatarTheoTk, [user.trim()]: picture } });
}
