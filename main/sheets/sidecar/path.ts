import { join } from "node:path";
import { platform } from "../../../platform/current.ts";

/** Where the sidecar program is looked for. Nothing checks here that it exists. */
export function resolveSidecarPath(): string {
  return (
    process.env.XLSX_SIDECAR_PATH ||
    join(platform.app.folder("application"), "services", "xlsx-sidecar", "main.ts")
  );
}
