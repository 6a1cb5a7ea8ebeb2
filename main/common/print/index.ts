import { platform } from "../../../platform/current.ts";

export { printDocumentHtml } from "./print-page.ts";

/**
 * Prints a page on A4 paper, without showing it and without running a script. Nothing else loads but the addresses
 * that `allows` approves.
 */
export function printHtmlToPdf(
  html: string,
  allows?: (address: string) => boolean,
): Promise<Uint8Array> {
  const margin = 0.6;
  return platform.pages.printHidden(
    { html },
    {
      paper: "A4",
      backgrounds: true,
      margins: { top: margin, bottom: margin, left: margin, right: margin },
      ...(allows ? { allows } : {}),
    },
  );
}
