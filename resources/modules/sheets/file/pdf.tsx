/** The shown sheet as a PDF file, drawn by what draws it on the screen. */
import { renderToStaticMarkup } from "react-dom/server";
import { escapeXmlText } from "../../../../main/common/xml/tags.ts";
import type { HeaderFooterSections } from "../../../../main/workbook/records/index.ts";
import { commonTexts, filled, language, notices, titleOf } from "../../common/index.ts";
import { Drawings, loadScene } from "../drawings/drawings.tsx";
import { picturesRead } from "../drawings/pictures.ts";
import cellStyles from "../grid/cells.css?inline";
import { Cells } from "../grid/cells.tsx";
import { boxOf, geometryOf } from "../grid/geometry.ts";
import { Headings } from "../grid/headings.tsx";
import type { Session } from "../session.ts";
import { tavri } from "../tavri.ts";
import { conditionsAnswered } from "../workbook/conditions.ts";
import { type Book, type CellRange, layoutOf, type Sheet } from "../workbook/model.ts";
import { sizeOf } from "../workbook/ranges.ts";
import { refusal } from "../workbook/texts.ts";
import { marginPieces } from "./margin-text.ts";
import { HEADINGS, type Page, paginate } from "./pages.ts";

const MOST_CHARACTERS = 20_000_000;
const MOST_CELLS = 500_000;
const pageStyles =
  "body{margin:0}section{break-inside:avoid}section+section{break-before:page}section>div{position:relative;overflow:clip;contain:strict}";

export async function exportPdf(session: Session): Promise<void> {
  const reply = await notices.during(commonTexts.exporting, async () => {
    await Promise.all([session.sheet.file.loadAll(), loadScene()]);
    await session.calculated();
    const { book, sheet } = session;
    const { pages, ...paper } = paginate(book, sheet);
    if (pages.reduce((sum, page) => sum + sizeOf(page.range), 0) > MOST_CELLS)
      throw refusal("tooLargeToPrint");
    const draw = () =>
      pages.map(page => renderToStaticMarkup(<PrintedPage {...{ book, sheet, page }} />)).join("");
    const { visuals, cellImages, rules, setup } = layoutOf(sheet);
    // Drawing asks for the pictures and conditions that the next drawing shows.
    if (visuals.length + cellImages.length + rules.length > 0) draw();
    await Promise.all([picturesRead(book), conditionsAnswered()]);
    const title = titleOf(session.fileName);
    const html = `<!doctype html><html lang="${language}"><meta charset="utf-8"><title>${escapeXmlText(title)}</title><style>${cellStyles}${pageStyles}</style>${draw()}`;
    if (html.length > MOST_CHARACTERS) throw refusal("tooLargeToPrint");
    const template = (sections: HeaderFooterSections) =>
      marginTemplate(book, sheet, sections, paper.margins.left);
    return tavri.exports.pdf({
      ...paper,
      fileName: `${title}.pdf`,
      html,
      ...(setup.header && { headerTemplate: template(setup.header) }),
      ...(setup.footer && { footerTemplate: template(setup.footer) }),
    });
  });
  if (!reply.canceled) notices.done(filled(commonTexts.exported, reply.path));
}

function PrintedPage({ book, sheet, page }: { book: Book; sheet: Sheet; page: Page }) {
  return (
    <section>
      {page.titles && <Band {...{ book, sheet }} range={page.titles} isFirst />}
      <Band {...{ book, sheet }} range={page.range} isFirst={!page.titles} />
    </section>
  );
}

function Band({
  book,
  sheet,
  range,
  isFirst,
}: {
  book: Book;
  sheet: Sheet;
  range: CellRange;
  isFirst: boolean;
}) {
  const geometry = geometryOf(book, sheet);
  const { printGridlines = false, printHeadings } = layoutOf(sheet).setup;
  const box = boxOf(geometry, range);
  // A border lies on the pixel before its cell.
  const [left, top] = [
    printHeadings ? HEADINGS.width : 1,
    !isFirst ? 0 : printHeadings ? HEADINGS.height : 1,
  ];
  return (
    <div
      className={sheet.file.meta.rightToLeft ? "mirrored" : undefined}
      style={{ width: left + box.width, height: top + box.height }}
    >
      <div className="pane-origin" style={{ left: left - box.left, top: top - box.top }}>
        <Cells {...{ book, sheet, range }} hasLines={printGridlines} />
        <Drawings {...{ book, sheet }} within={box} />
        {printHeadings && (
          <>
            <div className="pane-origin" style={{ left: box.left }}>
              <Headings line="row" axis={geometry.rows} range={range} depth={left} />
            </div>
            <div className="pane-origin" style={{ top: box.top }}>
              {isFirst && (
                <Headings line="column" axis={geometry.columns} range={range} depth={top} />
              )}
            </div>
          </>
        )}
      </div>
    </div>
  );
}

/** A header or footer with its fields filled in. The codes that choose its fonts are left out. */
function marginTemplate(
  book: Book,
  sheet: Sheet,
  sections: HeaderFooterSections,
  inches: number,
): string {
  const fields: Record<string, string> = {
    "&P": '<span class="pageNumber"></span>',
    "&N": '<span class="totalPages"></span>',
    "&D": new Date().toLocaleDateString("vi"),
    "&T": new Date().toLocaleTimeString("vi"),
    "&F": escapeXmlText(book.file.name),
    "&A": escapeXmlText(sheet.name),
    "&&": "&amp;",
  };
  const parts = (["left", "center", "right"] as const).map(side => {
    const text = marginPieces(sections[side] ?? "").map(
      piece => fields[piece] ?? (/^&./.test(piece) ? "" : escapeXmlText(piece)),
    );
    return `<div style="flex:1;text-align:${side}">${text.join("")}</div>`;
  });
  return `<div style="display:flex;width:100%;margin:0 ${inches}in;font:9pt sans-serif;white-space:pre-wrap">${parts.join("")}</div>`;
}
