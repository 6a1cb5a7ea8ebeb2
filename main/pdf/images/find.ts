import type { PageImageInfo, PdfRect } from "../../../bridge/records/pdf.ts";
import { withDocument, withPage } from "../engine/documents.ts";
import {
  FPDF_PAGEOBJ_IMAGE,
  FPDF_PAGEOBJ_TEXT,
  listPageObjects,
  type PageObject,
} from "../engine/objects.ts";
import { checkPages, type PdfVerifyIssue } from "../engine/passes.ts";
import type { PdfFile } from "../engine/pdf-file.ts";
import { engine } from "../engine/pdfium.ts";
import { edgeDistance } from "../geometry.ts";

const tolerance = 2;
/** Anything thinner is a rule, drawn as a picture. */
const leastSide = 3;

/** The picture whose bounds are nearest to the box, within 2 points. */
export function findImageAt(page: number, rect: PdfRect): PageObject | undefined {
  const distance = ({ bounds }: PageObject) => edgeDistance(bounds, rect);
  return listPageObjects(page)
    .filter(object => object.type === FPDF_PAGEOBJ_IMAGE && distance(object) <= tolerance)
    .sort((a, b) => distance(a) - distance(b))[0];
}

export function firstTextIndex(objects: readonly PageObject[]): number | undefined {
  return objects.find(object => object.type === FPDF_PAGEOBJ_TEXT)?.index;
}

/** The pictures of all pages, except those inside form objects. */
export function listPageImages(file: PdfFile): Promise<PageImageInfo[]> {
  return withDocument(file, async document => {
    const images: PageImageInfo[] = [];
    for (let pageIndex = 0; pageIndex < engine.FPDF_GetPageCount(document); pageIndex++) {
      const objects =
        (await withPage(document, pageIndex, open => listPageObjects(open.page))) ?? [];
      const firstText = firstTextIndex(objects) ?? Number.POSITIVE_INFINITY;
      for (const { type, index, bounds: rect } of objects) {
        const side = Math.min(rect[2] - rect[0], rect[3] - rect[1]);
        if (type !== FPDF_PAGEOBJ_IMAGE || side < leastSide) continue;
        images.push({ pageIndex, rect, aboveText: index > firstText });
      }
    }
    return images;
  });
}

/** The places of a document where a picture should be, and is not. */
export function verifyImageEdits(
  document: number,
  places: readonly { pageIndex: number; rect: PdfRect }[],
): Promise<PdfVerifyIssue[]> {
  return checkPages(document, places, ({ page }, checks) =>
    checks.flatMap(({ rect }) =>
      findImageAt(page, rect) ? [] : "image missing from saved output",
    ),
  );
}
