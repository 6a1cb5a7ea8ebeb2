/** Makes Word files beside the page, which stays usable meanwhile. */
import type { Picture } from "../../common/office-picture.ts";
import { docxOf } from "./index.ts";

export interface DocxRequest {
  readonly text: string;
  /** By their references. */
  readonly pictures: ReadonlyMap<string, Picture>;
}

self.onmessage = ({ data }: MessageEvent<DocxRequest>) => {
  // What fails after a wait reaches the page only when it is reported.
  docxOf(data.text, data.pictures).then(file => self.postMessage(file), reportError);
};
