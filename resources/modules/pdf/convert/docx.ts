import { replaceContent, xmlElement } from "../../../../main/common/xml/patch.ts";
import { escapeXmlText } from "../../../../main/common/xml/tags.ts";
import { drawingSchema, fitted, OfficePackage, pictureNamespaces } from "./package.ts";
import type { Line, ReadPage } from "./pages.ts";

const part = "word/document.xml";
const margin = 56;
const twipsPerPoint = 20;

/** The text as paragraphs, each page of the PDF on a new page. */
export async function docxOf(pages: readonly ReadPage[]): Promise<Uint8Array> {
  const file = await OfficePackage.from("docs/Trắng.docx");
  const isWide = pages[0] !== undefined && pages[0].width > pages[0].height;
  const [width, height] = isWide ? [841.9, 595.3] : [595.3, 841.9];

  const pictureRun = (page: ReadPage, png: Uint8Array, number: number) => {
    // The paragraph around it needs some room too.
    const { cx, cy } = fitted(page, width - 2 * margin, height - 3 * margin);
    const picture = file.picture(part, "pic", number, png, { x: 0, y: 0, cx, cy });
    const uri = `${drawingSchema}/picture`;
    const inline = xmlElement(
      "wp:inline",
      {
        ...pictureNamespaces,
        "xmlns:wp": `${drawingSchema}/wordprocessingDrawing`,
        "xmlns:pic": uri,
      },
      `${xmlElement("wp:extent", { cx, cy })}<wp:docPr id="${number}" name="Trang ${number}"/><a:graphic><a:graphicData uri="${uri}">${picture}</a:graphicData></a:graphic>`,
    );
    return `<w:drawing>${inline}</w:drawing>`;
  };
  const body = pages.flatMap((page, index) => {
    const runs = page.png
      ? [pictureRun(page, page.png, index + 1)]
      : paragraphsOf(page.lines).map(textRun);
    const newPage = index ? "<w:pPr><w:pageBreakBefore/></w:pPr>" : "";
    return runs.map((run, i) => `<w:p>${i ? "" : newPage}<w:r>${run}</w:r></w:p>`);
  });

  const edge = margin * twipsPerPoint;
  const paper = xmlElement("w:pgSz", {
    "w:w": width * twipsPerPoint,
    "w:h": height * twipsPerPoint,
  });
  const margins = `<w:pgMar w:top="${edge}" w:right="${edge}" w:bottom="${edge}" w:left="${edge}" w:header="0" w:footer="0" w:gutter="0"/>`;
  file.edit(part, "w:body", xml =>
    replaceContent(xml, `${body.join("")}<w:sectPr>${paper}${margins}</w:sectPr>`),
  );
  return file.bytes();
}

function textRun(text: string): string {
  return text
    .split("\t")
    .map(piece => `<w:t xml:space="preserve">${escapeXmlText(piece)}</w:t>`)
    .join("<w:tab/>");
}

/** A line goes on in the next when it fills the width of the text and the next follows closely. */
function paragraphsOf(lines: readonly Line[]): string[] {
  const edge = lines.reduce((most, { box }) => Math.max(most, box[2]), Number.NEGATIVE_INFINITY);
  const goesOn = ({ box: [left, bottom, right, top], cells }: Line, next: Line) => {
    const [size, gap] = [top - bottom, bottom - next.box[3]];
    const isFull = edge - right < 4 * size && right - left > 20 * size;
    return isFull && Math.abs(gap) < size / 2 && cells.length + next.cells.length === 2;
  };
  const paragraphs: string[] = [];
  for (const [index, line] of lines.entries()) {
    const previous = lines[index - 1];
    const start = previous && goesOn(previous, line) ? `${paragraphs.pop()} ` : "";
    paragraphs.push(start.replace(/- $/, "-") + line.cells.join(" \t"));
  }
  return paragraphs;
}
