/** Builds the pages into `dist/`. Names given on the command line build only those. */
import { existsSync } from "node:fs";
import { fileURLToPath } from "node:url";
import react from "@vitejs/plugin-react";
import { build } from "vite";
import { pages } from "./pages.ts";

const top = fileURLToPath(new URL("..", import.meta.url));
const wanted = process.argv.slice(2);

for (const { name, root } of pages) {
  if (wanted.length && !wanted.includes(name)) continue;
  if (!existsSync(`${top}/${root}/index.html`)) continue;
  await build({
    configFile: false,
    root: `${top}/${root}`,
    // Relative addresses: the page is served from the top of its own site.
    base: "./",
    plugins: [react()],
    build: { outDir: `${top}/dist/${name}`, emptyOutDir: true, target: "es2024" },
    logLevel: "warn",
  });
}
