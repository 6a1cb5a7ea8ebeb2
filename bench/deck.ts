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

/** The least a reader must do: inflate every part and parse every slide once. */
async function inflateAndParse(bytes: Uint8Array): Promise<void> {
  for (const [path, data] of await readZip(bytes))
    if (path.startsWith("ppt/slides/slide")) parseXml(Buffer.from(data).toString("utf8"));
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
