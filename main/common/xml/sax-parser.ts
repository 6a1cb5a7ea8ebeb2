import { createRequire } from "node:module";

let saxes: typeof import("saxes") | undefined;

/** The parser in Node, loaded when the first text is read. `imports` of package.json gives pages the other file. */
export function saxParser(): typeof import("saxes").SaxesParser {
  saxes ??= createRequire(import.meta.url)("saxes") as typeof import("saxes");
  return saxes.SaxesParser;
}
