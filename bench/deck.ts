import { readZip } from "../main/common/archive/zip.ts";
import { parseXml } from "../main/common/xml/tree.ts";
import { openDeck } from "../main/deck/reader/index.ts";
import { convertElsewhere } from "./common/convert-deck.ts";
import { makeDeck } from "./common/large-deck.ts";
import { report, shortest } from "./common/measure.ts";

/** How long a deck takes to open, beside the least that any reader must do and beside another program. */

/** The least a reader must do: inflate every part and parse every slide, layout, master and theme once. */
async function inflateAndParse(bytes: Uint8Array): Promise<void> {
  for (const [path, data] of await readZip(bytes))
    if (/^ppt\/(slide|theme).*\.xml$/.test(path)) parseXml(Buffer.from(data).toString("utf8"));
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
const elsewhere = await convertElsewhere(large, "odp");
if (elsewhere === undefined) console.log("     there is no LibreOffice here to compare with");
else report("the same, against LibreOffice converting it", many.ours / elsewhere, 0.2, "×");
