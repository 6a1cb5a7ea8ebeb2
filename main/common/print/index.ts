import { platform } from "../../../platform/current.ts";

export { printDocumentHtml } from "./print-page.ts";

/** Prints a page of `printDocumentHtml` on A4 paper, without showing it and without running a script. */
export function printHtmlToPdf(page: string): Promise<Uint8Array> {
  const margin = 0.6;
  return platform.pages.printHidden(
    { html: page },
    {
      paper: "A4",
      backgrounds: true,
      margins: { top: margin, bottom: margin, left: margin, right: margin },
    },
  );
}
