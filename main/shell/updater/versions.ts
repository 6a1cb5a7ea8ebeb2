import { join } from "node:path";
import { platform } from "../../../platform/current.ts";
import { JsonRecord } from "../../common/json-file.ts";

const groups = (version: string) =>
  /^\s*(\d+)\.(\d+)\.(\d+)\s*$/.exec(version)?.slice(1).map(Number);

/** The trimmed text when it is a version like 1.0.37, else undefined. */
export function versionText(value: unknown): string | undefined {
  return typeof value === "string" && groups(value) ? value.trim() : undefined;
}

/** Above 0 when `a` is newer, below 0 when it is older; undefined when either is no version. */
export function compareVersions(a: string, b: string): number | undefined {
  const [left, right] = [groups(a), groups(b)];
  if (!left || !right) return undefined;
  const differences = left.map((group, place) => group - (right[place] ?? 0));
  return differences.find(difference => difference !== 0) ?? 0;
}

export function isNewer(version: string, than: string): boolean {
  return (compareVersions(version, than) ?? 0) > 0;
}

/** The version that the "ban.json" of a folder names. */
export function versionOfFolder(folder: string): string | undefined {
  return new JsonRecord(
    () => join(folder, "ban.json"),
    value => versionText((value as { phienBan?: unknown } | null | undefined)?.phienBan),
  ).read();
}

/** The version that runs now. */
export function installedVersion(): string {
  const { app } = platform;
  const main = app.folder("main");
  const folders = app.packaged ? [app.folder("resources")] : [join(main, ".."), main];
  const named = folders.map(versionOfFolder).find(version => version !== undefined);
  return named ?? versionText(app.version) ?? "0.0.0";
}

/** Only an installed Windows build updates itself. */
export function updatesEnabled(): boolean {
  return (
    platform.app.packaged && process.platform === "win32" && !process.env.PORTABLE_EXECUTABLE_DIR
  );
}
