/** Turns one PDF into one Office file, and tells the process that started it how that went. */
import { readFile } from "node:fs/promises";
import type { ConvertMessage, ConvertRequest } from "../../../../bridge/records/pdf.ts";
import { writeFileAtomic } from "../../../../main/common/atomic-write.ts";
import { errorMessage } from "../../../../main/common/loose-values.ts";
import { loadPdfium } from "../../../../main/common/pdfium.ts";
import { joinTables } from "./continued.ts";
import { docxOf } from "./docx.ts";
import { type ReadPage, readPages } from "./pages.ts";
import { pptxOf } from "./pptx.ts";
import { withRemarks } from "./remarks.ts";
import { xlsxOf } from "./xlsx.ts";

/**
 * The keys are the formats a request can name. Each writer takes the pages and gives the bytes of
 * the whole file.
 */
const writers = { docx: docxOf, xlsx: xlsxOf, pptx: pptxOf };
/**
 * `send` exists only in a process that was started with a channel to its parent.
 */
const tell = (message: ConvertMessage) => process.send?.(message);

// Without its parent nobody would hear the result, so the work stops at once.
process.on("disconnect", () => process.exit());
process.once(
  "message",
  async ({ pdfPath, format, targetPath, wasmPath, password, language }: ConvertRequest) => {
    try {
      await loadPdfium(wasmPath);
      const pages = await readPages(await readFile(pdfPath), {
        password,
        allAsPictures: format === "pptx",
        onPage: (page, count) => tell({ type: "progress", page, pages: count }),
      });
      // Remarks count pages by their place in the list, so joining tables must leave every page
      // where it was. They go into copies: `pages` stays without them for the counts below.
      const content = withRemarks(joinTables(pages), language);
      await writeFileAtomic(targetPath, await writers[format](content));
      // Indices become page numbers: if the first and third pages are meant, this gives 1 and 3.
      const numbersOf = (isMeant: (page: ReadPage) => boolean) =>
        pages.flatMap((page, index) => (isMeant(page) ? [index + 1] : []));
      // Sent only after the file is written, so a result means that it is there.
      tell({
        type: "result",
        pages: pages.length,
        imagePages: pages.filter(page => page.png).length,
        ocrPages: 0,
        scannedDocument: pages.every(page => !page.blocks.length),
        unsureTables:
          format === "pptx"
            ? []
            : numbersOf(page => page.blocks.some(block => block.kind === "table" && !block.isSure)),
        lostFigures: numbersOf(page => page.losesFigures),
      });
    } catch (error) {
      // A failure at any step above ends here, and the parent gets a message instead of a result.
      tell({
        type: "error",
        message: errorMessage(error),
        code: (error as { code?: string }).code,
      });
    }
  },
);
