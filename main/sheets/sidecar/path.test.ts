/*
 * Takes one platform through the sources of the sidecar's path, from the weakest to the strongest:
 * our own program, a native build, the environment, the configuration. Earlier sources stay in
 * place, so a new answer shows that the later one outranks them.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { expect, test, vi } from "vitest";
import { usePlatform } from "../../../platform/current.ts";
import { memoryPlatform } from "../../../platform/memory/index.ts";
import type { ShellHooks } from "../../common/document-module.ts";
import { sheetsModule } from "../index.ts";
import { resolveSidecarPath } from "./path.ts";

test.each([
  [true, "resources", "native"],
  [false, "application", "native/xlsx-engine/target/release"],
] as const)("the sidecar of a build, packaged: %s", (packaged, top, folder) => {
  const platform = memoryPlatform({ packaged });
  usePlatform(platform);
  const configure = (sidecarPath?: string) =>
    sheetsModule.configure({ file: "", sidecarPath }, {} as ShellHooks);
  vi.stubEnv("XLSX_SIDECAR_PATH", "");
  configure();
  expect(resolveSidecarPath()).toMatch(/services.xlsx-sidecar.main\.ts$/);
  const name = process.platform === "win32" ? "xlsx-sidecar.exe" : "xlsx-sidecar";
  const native = join(platform.app.folder(top), folder, name);
  mkdirSync(dirname(native), { recursive: true });
  // Only the existence of this file is looked at, so its content does not matter. The path is
  // resolved anew by the next call.
  writeFileSync(native, "");
  expect(resolveSidecarPath()).toBe(native);
  vi.stubEnv("XLSX_SIDECAR_PATH", "/named");
  expect(resolveSidecarPath()).toBe("/named");
  configure("/configured");
  expect(resolveSidecarPath()).toBe("/configured");
});
