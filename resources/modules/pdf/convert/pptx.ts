/*
 * Builds a slide deck that shows pages as pictures and leaves their text blocks aside. Each slide
 * is stored as a part, and those after the first are then linked to a layout and entered in the
 * presentation's list. Pages of another shape than the first are fitted into its size and centred.
 */
import { clamp } from "../../../../main/common/values.ts";
import { appendContent, withAttributes, xmlElement } from "../../../../main/common/xml/patch.ts";
import { fitted, OfficePackage, pictureNamespaces } from "./package.ts";
import type { ReadPage } from "./pages.ts";

const presentation = "ppt/presentation.xml";
const namespaces = {
  ...pictureNamespaces,
  "xmlns:p": "http://schemas.openxmlformats.org/presentationml/2006/main",
};
const group =
  '<p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>';

/** A slide for each page, with its picture. The slides have the size of the first page, as far as slides can. */
export async function pptxOf(pages: readonly ReadPage[]): Promise<Uint8Array> {
  const file = await OfficePackage.from("slides/Trắng.pptx");
  const sides = [pages[0]?.width ?? 0, pages[0]?.height ?? 0];
  // 72 and 4032 points are 1 and 56 inches, the limits of PowerPoint. Without pages the sides are
  // 0 and become 72.
  const [width = 0, height = 0] = sides.map(side => clamp(side, 72, 4032));
  // Fitted into itself the size keeps its scale, so this only turns points into EMU.
  const { cx, cy } = fitted({ width, height }, width, height);
  file.edit(presentation, "p:sldSz", size => withAttributes(size, { cx, cy }));

  for (const [index, page] of pages.entries()) {
    const slide = `ppt/slides/slide${index + 1}.xml`;
    const picture = page.png
      ? file.picture(slide, "p", index + 1, page.png, fitted(page, width, height))
      : "";
    const shapes = `<p:cSld><p:spTree>${group}${picture}</p:spTree></p:cSld>`;
    file.put(slide, "presentationml.slide", xmlElement("p:sld", namespaces, shapes));
    // The blank deck has the first slide already.
    if (!index) continue;
    file.relate(slide, "slideLayout", "ppt/slideLayouts/slideLayout1.xml");
    // Slide ids may not be below 256; the second slide gets 257.
    const entry = xmlElement("p:sldId", {
      id: 256 + index,
      "r:id": file.relate(presentation, "slide", slide),
    });
    file.edit(presentation, "p:sldIdLst", list => appendContent(list, entry));
  }
  return file.bytes();
}
