import { execFile } from "node:child_process";
import { randomFillSync } from "node:crypto";
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { promisify } from "node:util";
import { parseXml } from "../main/common/xml/tree.ts";
import { readZip, writeZip } from "../main/common/zip.ts";
import { openDeck } from "../main/deck/reader/index.ts";
import { placeholderXml, schoolPackage } from "../main/deck/testing/school-deck.ts";
import { report, shortest } from "./common/measure.ts";

/** How long a deck takes to open, beside the least that any reader must do and beside another program. */

const run = promisify(execFile);

function shape(id: number): string {
  const words = "Kế hoạch giảng dạy của tổ bộ môn trong học kỳ này";
  const paragraph =
    `<a:p><a:pPr lvl="1"><a:spcBef><a:spcPts val="600"/></a:spcBef></a:pPr><a:r><a:rPr lang="vi-VN" sz="1800" b="1">` +
    `<a:solidFill><a:schemeClr val="accent1"><a:lumMod val="75000"/></a:schemeClr></a:solidFill></a:rPr>` +
    `<a:t>${words}</a:t></a:r><a:r><a:rPr lang="vi-VN"/><a:t>${words}</a:t></a:r></a:p>`;
  return (
    `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="Shape ${id}"/><p:cNvSpPr txBox="1"/><p:nvPr/></p:nvSpPr>` +
    `<p:spPr><a:xfrm><a:off x="${id * 1000}" y="838200"/><a:ext cx="4572000" cy="1143000"/></a:xfrm>` +
    `<a:prstGeom prst="rect"><a:avLst/></a:prstGeom><a:solidFill><a:schemeClr val="bg2"/></a:solidFill></p:spPr>` +
    `<p:txBody><a:bodyPr wrap="square"/><a:lstStyle/>${paragraph.repeat(4)}</p:txBody></p:sp>`
  );
}

function picture(id: number): string {
  return (
    `<p:pic><p:nvPicPr><p:cNvPr id="${id}" name="Picture"/><p:cNvPicPr/><p:nvPr/></p:nvPicPr><p:blipFill>` +
    `<a:blip r:embed="picture"/><a:stretch><a:fillRect/></a:stretch></p:blipFill><p:spPr><a:xfrm><a:off x="0" y="0"/>` +
    `<a:ext cx="914400" cy="914400"/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></p:spPr></p:pic>`
  );
}

/** A package that other programs open too. */
async function makeDeck(
  slideCount: number,
  pictureBytes: number,
  shapeCount = 20,
): Promise<Uint8Array> {
  const elements =
    placeholderXml(97, `type="title"`, { text: "Kế hoạch" }) +
    placeholderXml(98, `idx="1"`, { text: "Học kỳ một" }) +
    Array.from({ length: shapeCount }, (_, i) => shape(i + 2)).join("") +
    picture(99);
  const parts = schoolPackage(
    Array.from({ length: slideCount }, (_, i) => ({
      elements,
      layout: 1 + (i % 3),
      rels: [["picture", "image", `../media/image${i + 1}.png`]],
    })),
    { ornaments: 40 },
  );
  for (let i = 1; i <= slideCount; i++)
    parts.set(`ppt/media/image${i}.png`, randomFillSync(new Uint8Array(pictureBytes / slideCount)));
  return writeZip(parts, path => !path.endsWith(".png"));
}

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
