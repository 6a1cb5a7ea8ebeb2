/** Reads the text of a file as the application does for the first time, and tells its parent how long that took. */
import { bundled } from "../../scripts/bundle.ts";

const { extractFileText }: typeof import("../../main/docs-main/extract/index.ts") = await import(
  bundled("main/docs-main/extract/index.ts")
);
const start = performance.now();
const result = await extractFileText(process.argv[2] ?? "");
const time = performance.now() - start;
if (!result.ok) throw new Error(result.error);
process.send?.(time);
