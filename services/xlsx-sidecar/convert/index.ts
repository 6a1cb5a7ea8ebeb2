import { inWorker } from "../../../main/common/worker.ts";
import type { ArgsOf } from "../../../main/sheets/sidecar/protocol.ts";

const converter = inWorker<typeof import("./xls.ts")>(new URL("./xls.ts", import.meta.url), {
  memoryMb: 2048,
  timeMs: 60_000,
});

/** Converts in a worker: on some damaged files the library never ends. */
export function convertWorkbook({ path, targetPath }: ArgsOf<"convert_workbook">): Promise<void> {
  return converter("convertXls", path, targetPath);
}
