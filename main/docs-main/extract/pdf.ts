import { fileURLToPath } from "node:url";
import { getDocument, VerbosityLevel } from "pdfjs-dist/legacy/build/pdf.mjs";

/** The text of every page; a blank line stands between pages. */
export async function pdfToText(bytes: Uint8Array): Promise<string> {
  const loading = getDocument({
    // The reader keeps what it is given.
    data: new Uint8Array(bytes),
    useSystemFonts: true,
    standardFontDataUrl: readersFolder("standard_fonts"),
    cMapUrl: readersFolder("cmaps"),
    verbosity: VerbosityLevel.ERRORS,
  });
  try {
    const document = await loading.promise;
    const pages: string[] = [];
    for (let number = 1; number <= document.numPages; number++) {
      const page = await document.getPage(number);
      const { items } = await page.getTextContent();
      const pieces = items.map(item => ("str" in item ? item.str + (item.hasEOL ? "\n" : "") : ""));
      pages.push(pieces.join("").trim());
      page.cleanup();
    }
    return pages.join("\n\n");
  } finally {
    await loading.destroy();
  }
}

function readersFolder(name: string): string {
  return `${fileURLToPath(new URL(name, import.meta.resolve("pdfjs-dist/package.json")))}/`;
}
