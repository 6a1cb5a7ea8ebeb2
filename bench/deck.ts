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
import { relsXml, slideXml, smallPackage, themeXml } from "../main/deck/testing/small-deck.ts";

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
async function makeDeck(slideCount: number, pictureBytes: number): Promise<Uint8Array> {
  const elements = Array.from({ length: 20 }, (_, i) => shape(i + 2)).join("") + picture(99);
  const parts = smallPackage({
    slides: Array.from({ length: slideCount }, () => slideXml(elements)),
    presentation: `<p:sldSz cx="12192000" cy="6858000"/><p:notesSz cx="6858000" cy="9144000"/>`,
    theme: themeXml(),
  });
  const text = (path: string, xml: string) => parts.set(path, new TextEncoder().encode(xml));
  for (let i = 1; i <= slideCount; i++) {
    text(
      `ppt/slides/_rels/slide${i}.xml.rels`,
      relsXml([
        ["layout", "slideLayout", "../slideLayouts/slideLayout1.xml"],
        ["picture", "image", `../media/image${i}.png`],
      ]),
    );
    parts.set(`ppt/media/image${i}.png`, randomFillSync(new Uint8Array(pictureBytes / slideCount)));
  }
  text("_rels/.rels", relsXml([["rId1", "officeDocument", "ppt/presentation.xml"]]));
  const type = "application/vnd.openxmlformats-officedocument.presentationml";
  const overrides = [...parts.keys()].flatMap(path => {
    const kind = /(slide|slideLayout|slideMaster)\d+\.xml$/.exec(path)?.[1];
    return kind ? `<Override PartName="/${path}" ContentType="${type}.${kind}+xml"/>` : [];
  });
  text(
    "[Content_Types].xml",
    `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ` +
      `ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ` +
      `ContentType="application/xml"/><Default Extension="png" ContentType="image/png"/><Override ` +
      `PartName="/ppt/presentation.xml" ContentType="${type}.presentation.main+xml"/><Override PartName=` +
      `"/ppt/theme/theme1.xml" ContentType="application/vnd.openxmlformats-officedocument.theme+xml"/>` +
      `${overrides.join("")}</Types>`,
  );
  return writeZip(parts, path => !path.endsWith(".png"));
}

/** The shortest of a few runs of each piece of work, in seconds. They take turns, so that all meet the same machine. */
async function shortest(runs: number, ...works: (() => Promise<unknown>)[]): Promise<number[]> {
  const best = works.map(() => Number.POSITIVE_INFINITY);
  for (let run = 0; run < runs; run++)
    for (const [i, work] of works.entries()) {
      const start = performance.now();
      await work();
      best[i] = Math.min(best[i] as number, (performance.now() - start) / 1000);
    }
  return best;
}

/** The least a reader must do: inflate every part and parse every slide once. */
async function inflateAndParse(bytes: Uint8Array): Promise<void> {
  for (const [path, data] of await readZip(bytes))
    if (path.startsWith("ppt/slides/slide")) parseXml(Buffer.from(data).toString("utf8"));
}

/** How long LibreOffice takes to convert a deck; nothing where it is not installed. */
async function convertElsewhere(bytes: Uint8Array): Promise<number | undefined> {
  const folder = await mkdtemp(join(tmpdir(), "deck-bench-"));
  try {
    const file = join(folder, "deck.pptx");
    await writeFile(file, bytes);
    const profile = `-env:UserInstallation=${pathToFileURL(join(folder, "profile"))}`;
    const convert = () =>
      run("soffice", [profile, "--headless", "--convert-to", "odp", "--outdir", folder, file]);
    // The first run also makes the profile.
    const [time] = await shortest(2, convert);
    return time;
  } catch {
    return undefined;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

let failed = false;
function report(what: string, value: number, limit: number, unit: string): void {
  const held = value <= limit;
  failed ||= !held;
  console.log(
    `${held ? "ok  " : "SLOW"} ${what}: ${value.toFixed(2)}${unit} (at most ${limit}${unit})`,
  );
}

const small = await makeDeck(20, 2_000_000);
const [openingSmall = 0] = await shortest(5, () => openDeck(small));
report("opening 20 slides", openingSmall, 0.3, " s");
const large = await makeDeck(200, 100_000_000);
const [opening = 0, least = 0] = await shortest(
  15,
  () => openDeck(large),
  () => inflateAndParse(large),
);
report("opening 200 slides with 100 MB of pictures", opening, 2, " s");
report("opening, against inflating and parsing alone", opening / least, 3, " times");
const elsewhere = await convertElsewhere(large);
if (elsewhere === undefined) console.log("     no LibreOffice here to compare with");
else report("opening, against LibreOffice converting the deck", opening / elsewhere, 0.2, " times");
if (failed) process.exitCode = 1;
