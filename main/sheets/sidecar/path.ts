import { existsSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { platform } from "../../../platform/current.ts";
import { views } from "../views.ts";

const own = fileURLToPath(new URL("../../../services/xlsx-sidecar/main.ts", import.meta.url));

/**
 * Where the sidecar program is looked for: where the module's configuration says, else where the environment does. One
 * that lies in the folder `native` takes the place of our own.
 */
export function resolveSidecarPath(): string {
  const { app } = platform;
  const name = process.platform === "win32" ? "xlsx-sidecar.exe" : "xlsx-sidecar";
  const native = app.packaged
    ? join(app.folder("resources"), "native", name)
    : join(app.folder("application"), "native", "xlsx-engine", "target", "release", name);
  const found = existsSync(native) ? native : own;
  return views.source.sidecarPath || process.env.XLSX_SIDECAR_PATH || found;
}
