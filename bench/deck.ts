import { execFile } from "node:child_process";
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { promisify } from "node:util";
import { parseXml } from "../main/common/xml/tree.ts";
import { readZip } from "../main/common/zip.ts";
import { openDeck } from "../main/deck/reader/index.ts";
import { makeDeck } from "./common/large-deck.ts";
import { report, shortest } from "./common/measure.ts";

/** How long a deck takes to open, beside the least that any reader must do and beside another program. */

const run = promisify(execFile);

/** The least a reader must do: inflate every part and parse every slide, layout, master and theme once. */
async function inflateAndParse(bytes: Uint8Array): Promise<void> {
  for (const [path, data] of await readZip(bytes))
    if (/^ppt\/(slide|theme).*\.xml$/.test(path)) parseXml(Buffer.from(data).toString("utf8"));
}

/** How many milliseconds LibreOffice takes to convert a deck; nothing where it is not installed. */
async function convertElsewhere(bytes: Uint8Array): Promise<number | undefined> {
  const folder = await mkdtemp(join(tmpdir(), "deck-bench-"));
  try {
    const file = join(folder, "deck.pptx");
    await writeFile(file, bytes);
    const profile = `-env:UserInstallation=${pathToFileURL(join(folder, "profile"))}`;
    const convert = () =>
      run("soffice", [profile, "--headless", "--convert-to", "odp", "--outdir", folder, file]);
    // Its first run also makes a profile.
    await convert();
    const start = performance.now();
    await convert();
    return performance.now() - start;
  } catch {
    return undefined;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

const small = await makeDeck(20, 2_000_000);
const few = await shortest(
  () => openDeck(small),
  () => inflateAndParse(small),
);
report("20 slides", few.ours, 300, " ms");
const sparse = await makeDeck(60, 60_000, 0);
const inherited = await shortest(
  () => openDeck(sparse),
  () => inflateAndParse(sparse),
  30,
);
report(
  "60 slides that inherit all from their master, against inflating and parsing",
  inherited.ours / inherited.plain,
  3,
  "×",
);
const large = await makeDeck(200, 100_000_000);
const many = await shortest(
  () => openDeck(large),
  () => inflateAndParse(large),
  15,
);
report("200 slides with 100 MB of pictures", many.ours, 2000, " ms");
report("the same, against inflating and parsing alone", many.ours / many.plain, 3, "×");
const elsewhere = await convertElsewhere(large);
if (elsewhere === undefined) console.log("     there is no LibreOffice here to compare with");
else report("the same, against LibreOffice converting it", many.ours / elsewhere, 0.2, "×");
