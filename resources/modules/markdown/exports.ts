/*
 * Turns a note's Markdown into a Word or PDF file and hands it to tavri.exports under a suggested
 * name. Both ways start from the same set of local picture sources and count those that cannot be
 * had, so a missing picture is reported but does not stop the export. Word bytes are built in a
 * worker from pictures read beforehand, while a PDF goes out as one HTML page.
 */
import type { MarkdownFileResult } from "../../../bridge/records/markdown.ts";
import { base64Of } from "../../../main/common/base64.ts";
import { imageSourcesOf } from "../../../main/markdown/references/index.ts";
import { language, worded } from "../common/index.ts";
import type { Picture } from "../common/office-picture.ts";
import { pictureFor } from "./docx/pictures.ts";
import type { DocxRequest } from "./docx/worker.ts";
import { escaped } from "./preview/escape.ts";
import { renderHtml } from "./preview/preview.tsx";
import printStyle from "./print.css?inline";
import { tavri } from "./tavri.ts";
import { texts } from "./texts.ts";
import { webAddress } from "./web-address.ts";
import { inlined, type WebPictures } from "./web-pictures.ts";

export interface Exported {
  readonly name: string;
  /** The address of the document's folder. */
  readonly folder: string | undefined;
  /** Those of the web that are shown; the others become links. */
  readonly webPictures: WebPictures;
}

type ExportResult = MarkdownFileResult & { picturesLeftOut?: number };

/** Writes the text as a Word file, or opens it as one at once. */
export async function exportWord(
  text: string,
  { name, webPictures }: Exported,
  mode?: "openInDocs",
): Promise<ExportResult> {
  const sources = localPicturesOf(text);
  const pictures = new Map<string, Picture>();
  for (const source of sources) {
    const picture = await pictureFor(source);
    if (picture) pictures.set(source, picture);
  }
  const bytes = await makeDocx({ text, pictures: new Map([...webPictures, ...pictures]) });
  const result = await tavri.exports.docx({
    base64: base64Of(bytes),
    suggestedName: name,
    ...(mode ? { mode } : {}),
  });
  // Sources are a set, so a picture used twice counts once: with five sources and three read, 2
  // are left out. Web pictures are in neither number.
  return { ...result, picturesLeftOut: sources.size - pictures.size };
}

const localPicturesOf = (text: string) =>
  new Set(imageSourcesOf(text).filter(source => !webAddress(source)));

/**
 * Each call has a worker of its own, which is ended whether it succeeds or fails. The worker
 * passes a failed promise to reportError, which fires onerror here; without that the promise would
 * never settle.
 */
function makeDocx(request: DocxRequest): Promise<Uint8Array> {
  const worker = new Worker(new URL("./docx/worker.ts", import.meta.url), { type: "module" });
  return new Promise<Uint8Array>((resolve, reject) => {
    worker.onerror = () => reject(worded(texts.previewFailed));
    worker.onmessage = ({ data }) => resolve(data);
    worker.postMessage(request);
  }).finally(() => worker.terminate());
}

/** Writes the text as a PDF file, laid out like the preview. */
export async function exportPdf(
  text: string,
  { name, folder, webPictures }: Exported,
): Promise<ExportResult> {
  let picturesLeftOut = 0;
  for (const source of localPicturesOf(text)) {
    // A data URL carries its own bytes, so only other sources are looked up.
    const isThere = /^data:/i.test(source) || (await tavri.images.read(source, "shown"));
    if (!isThere) picturesLeftOut++;
  }
  const body = await renderHtml(text, folder, inlined(webPictures));
  // The name is escaped because it stands within markup, and the style is written into the page
  // itself.
  const html = `<!doctype html><html lang="${language}"><head><meta charset="utf-8"><title>${escaped(name)}</title><style>${printStyle}</style></head><body class="preview">${body}</body></html>`;
  return { ...(await tavri.exports.pdf({ html, suggestedName: name })), picturesLeftOut };
}
