/** Makes Word files beside the page, which stays usable meanwhile. */
import type { Picture } from "./body.ts";
import { docxOf } from "./index.ts";

export interface DocxRequest {
  readonly text: string;
  /** Pictures as files, by their references. */
  readonly pictures: ReadonlyMap<string, Blob>;
}

// What fails after a wait reaches the page only when it is reported.
self.onmessage = ({ data }: MessageEvent<DocxRequest>) => void makeFile(data).catch(reportError);

async function makeFile(data: DocxRequest): Promise<void> {
  const pictures = new Map<string, Picture>();
  for (const [source, file] of data.pictures) {
    // A damaged file leaves its words in the document.
    const bitmap = await createImageBitmap(file).catch(() => undefined);
    if (!bitmap) continue;
    const { width, height } = bitmap;
    const format = file.type.replace("image/", "") as Picture["format"];
    pictures.set(source, {
      bytes: new Uint8Array(await file.arrayBuffer()),
      format,
      width,
      height,
    });
    bitmap.close();
  }
  self.postMessage(await docxOf(data.text, pictures));
}
