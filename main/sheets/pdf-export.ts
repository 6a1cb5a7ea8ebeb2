import { z } from "zod";
import { platform } from "../../platform/current.ts";
import { writeFileAtomic } from "../common/atomic-write.ts";
import { askForPath, showResult } from "../common/documents/index.ts";
import { filledTextUpTo, number } from "../workbook/records/fields.ts";
import type { SheetsChannels } from "./views.ts";

const side = number.positive().max(100);
const margin = number.min(0).max(3);

const PdfExportRequest = z.strictObject({
  fileName: filledTextUpTo(255),
  html: filledTextUpTo(20_000_000),
  landscape: z.boolean(),
  pageSize: z.union([
    z.enum(["A3", "A4", "A5", "Legal", "Letter", "Tabloid"]),
    z.strictObject({ width: side, height: side }),
  ]),
  margins: z.strictObject({ top: margin, bottom: margin, left: margin, right: margin }),
  scale: number.min(0.1).max(2),
  headerTemplate: filledTextUpTo(50_000).optional(),
  footerTemplate: filledTextUpTo(50_000).optional(),
});

/** In the place of a missing template the browser would print its own date and title. */
const nothing = "<span></span>";

export const pdfChannels = {
  async "workbook:export-pdf"({ page }, sent) {
    const { fileName, html, pageSize, headerTemplate, footerTemplate, ...layout } =
      PdfExportRequest.parse(sent);
    const filters = [{ name: "PDF", extensions: ["pdf"] }];
    const path = await askForPath(page, { defaultPath: fileName, filters });
    if (!path) return { canceled: true };
    const askedAt = Date.now();
    const templates =
      headerTemplate || footerTemplate
        ? { header: headerTemplate ?? nothing, footer: footerTemplate ?? nothing }
        : {};
    const options = { ...layout, ...templates, paper: pageSize, backgrounds: true };
    await writeFileAtomic(path, await platform.pages.printHidden(html, options));
    showResult(path, askedAt);
    return { canceled: false, path };
  },
} satisfies SheetsChannels;
