/** Runs the benchmarks one after the other, or those that are named, and fails when one is over its limit. */
import { spawnSync } from "node:child_process";
import { globSync } from "node:fs";
import { basename, join } from "node:path";
import { fileURLToPath } from "node:url";

const folder = fileURLToPath(new URL("../bench", import.meta.url));
const wanted = process.argv.slice(2);
let failed = 0;

for (const file of globSync("*.ts", { cwd: folder }).sort()) {
  const name = basename(file, ".ts");
  if (wanted.length && !wanted.includes(name)) continue;
  console.log(`\n— ${name}`);
  const { status } = spawnSync(process.execPath, [join(folder, file)], { stdio: "inherit" });
  if (status !== 0) failed++;
}
process.exit(failed === 0 ? 0 : 1);
