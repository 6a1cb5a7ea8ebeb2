/*
 * Builds a PPTX of a chosen number of slides and total picture size, by passing slide XML to
 * `schoolPackage` and adding the pictures to the parts that it returns. The slides share one
 * string of elements and differ in their layout and in the image behind the relation `picture`.
 */
import { randomFillSync } from "node:crypto";
import { writeZip } from "../../main/common/archive/zip.ts";
import { placeholderXml, schoolPackage } from "../../main/deck/testing/school-deck.ts";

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
export async function makeDeck(
  slideCount: number,
  pictureBytes: number,
  shapeCount = 20,
): Promise<Uint8Array> {
  // Shapes take the ids from 2 upwards, by default 2 to 21, and the picture has 99. More than 95
  // shapes would run into the numbers 97 to 99 used here.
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
  // `pictureBytes` is the total: 10,000,000 over 50 slides gives 200,000 each. The bytes are
  // random and no real images; they would not shrink when compressed, and the test below is false
  // for just these parts.
  for (let i = 1; i <= slideCount; i++)
    parts.set(`ppt/media/image${i}.png`, randomFillSync(new Uint8Array(pictureBytes / slideCount)));
  return writeZip(parts, path => !path.endsWith(".png"));
}
