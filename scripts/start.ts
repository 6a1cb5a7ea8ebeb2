/**
 * Runs the application from its sources, with local services in place of the maker's unless settings name
 * others. `--dev` serves the pages with their changes live.
 */
import { enableCompileCache } from "node:module";
import { buildPages } from "./build.ts";
import { bundled, bundleProcess } from "./bundle.ts";

enableCompileCache();
process.setSourceMapsEnabled(true);
// The browser opens the shell's page at once, while everything else still loads.
await Promise.all([bundleProcess({ stale: true }), buildPages({ only: ["shell"], stale: true })]);
await import(bundled("scripts/from-sources.ts"));
