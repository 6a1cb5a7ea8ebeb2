import { readFile } from "node:fs/promises";
import { openDeck } from "./reader/index.ts";

/** Prints a PPTX file as the model reads it: node main/deck/read.ts FILE.pptx */
const [path] = process.argv.slice(2);
if (!path) {
  console.error("Usage: node main/deck/read.ts FILE.pptx");
  process.exit(2);
}
const { deck } = await openDeck(await readFile(path));
console.log(JSON.stringify(deck, null, 2));
