import { platform } from "../../../platform/current.ts";

export { printDocumentHtml } from "./print-page.ts";

/** Prints a page on A4 paper, without showing it, running a script, or loading anything from elsewhere. */
export function printHtmlToPdf(html: string): Promise<Uint8Array> {
  const margin = 0.6;
  return platform.pages.printHidden(html, {
    paper: "A4",
    backgrounds: true,
    margins: { top: margin, bottom: margin, left: margin, right: margin },
  });
}
