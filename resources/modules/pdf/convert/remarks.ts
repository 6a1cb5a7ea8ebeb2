/** What the new file says itself, since it opens in front of the page that would tell it. */
import type { Block } from "../../../../main/pdf/reading/blocks.ts";
import type { ReadPage } from "./pages.ts";

type Remark = (page: number) => string;
interface Remarks {
  readonly unsureTable: Remark;
  readonly lostFigures: Remark;
}

const vietnamese: Remarks = {
  unsureTable: page =>
    `⚠ Bảng dưới đây có thể đặt sai ô. Hãy so lại với trang ${page} của tệp PDF.`,
  lostFigures: page => `⚠ Hình và ảnh ở trang ${page} của tệp PDF không có ở đây.`,
};
const english: Remarks = {
  unsureTable: page =>
    `⚠ Cells of the table below may be in the wrong place. Compare it with page ${page} of the PDF.`,
  lostFigures: page => `⚠ The pictures and drawings of page ${page} of the PDF are missing here.`,
};

/** The pages, with a line wherever something is not certain, or not there. */
export function withRemarks(pages: readonly ReadPage[], language: string): ReadPage[] {
  const remarks = language === "vi" ? vietnamese : english;
  return pages.map((page, index) => {
    const line = (remark: Remark): Block => ({
      kind: "line",
      cells: [remark(index + 1)],
      box: [0, 0, 0, 0],
    });
    const blocks = page.blocks.flatMap(block =>
      block.kind === "table" && !block.isSure ? [line(remarks.unsureTable), block] : [block],
    );
    return { ...page, blocks: page.losesFigures ? [...blocks, line(remarks.lostFigures)] : blocks };
  });
}
