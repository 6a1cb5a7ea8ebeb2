/** Pictures as the preview shows them, in the formats that a Word file takes. */

import { bytesOf } from "../../../../main/common/base64.ts";
import { loaded, type Picture, pictureOfFile, redrawn } from "../../common/office-picture.ts";
import { tavri } from "../tavri.ts";

/** The picture that a text refers to; undefined for one that is missing or damaged. */
export async function pictureFor(source: string): Promise<Picture | undefined> {
  try {
    const inline = /^data:(image\/[^;,]+);base64,(.*)$/is.exec(source);
    if (inline) return await pictureOfFile(bytesOf(inline[2] ?? ""), inline[1] ?? "");
    if (/^data:image\//i.test(source)) return await redrawn(await loaded(source), "png", 2);
    const file = await tavri.images.read(source, "shown");
    return file ? await pictureOfFile(bytesOf(file.base64), file.mime) : undefined;
  } catch {
    return undefined;
  }
}
