import { fileURLToPath } from "node:url";

/** Where the sidecar program is looked for. Nothing checks here that it exists. */
export function resolveSidecarPath(): string {
  return (
    process.env.XLSX_SIDECAR_PATH ||
    fileURLToPath(new URL("../../../services/xlsx-sidecar/main.ts", import.meta.url))
  );
}
