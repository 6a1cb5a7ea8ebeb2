/** Turns one PDF into one Office file, and tells the process that started it how that went. */
import { readFile } from "node:fs/promises";
import type { ConvertMessage, ConvertRequest } from "../../../../bridge/records/pdf.ts";
import { writeFileAtomic } from "../../../../main/common/atomic-write.ts";
import { errorMessage } from "../../../../main/common/loose-values.ts";
import { loadPdfium } from "../../../../main/common/pdfium.ts";
import { docxOf } from "./docx.ts";
import { readPages } from "./pages.ts";
import { pptxOf } from "./pptx.ts";
import { xlsxOf } from "./xlsx.ts";

const writers = { docx: docxOf, xlsx: xlsxOf, pptx: pptxOf };
const tell = (message: ConvertMessage) => process.send?.(message);

process.on("disconnect", () => process.exit());
process.once(
  "message",
  async ({ pdfPath, format, targetPath, wasmPath, password }: ConvertRequest) => {
    try {
      await loadPdfium(wasmPath);
      const pages = await readPages(await readFile(pdfPath), {
        password,
        allAsPictures: format === "pptx",
        onPage: (page, count) => tell({ type: "progress", page, pages: count }),
      });
      await writeFileAtomic(targetPath, await writers[format](pages));
      tell({
        type: "result",
        pages: pages.length,
        imagePages: pages.filter(page => page.png).length,
        ocrPages: 0,
        scannedDocument: pages.every(page => !page.lines.length),
      });
    } catch (error) {
      tell({
        type: "error",
        message: errorMessage(error),
        code: (error as { code?: string }).code,
      });
    }
  },
);
