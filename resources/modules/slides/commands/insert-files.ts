/** Pictures, films and sounds that reach the page as bytes: dropped, pasted or picked. */

import { base64Of, bytesOf } from "../../../../main/common/base64.ts";
import { edit } from "../deck/edit.ts";
import { deck, sceneOf } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import { middleBox } from "./context.ts";

interface FileData {
  readonly base64: string;
  readonly ext: string;
  readonly name?: string;
}

export async function dataOf(file: File): Promise<FileData> {
  const ext = file.name.split(".").at(-1)?.toLowerCase() ?? "";
  return { base64: base64Of(new Uint8Array(await file.arrayBuffer())), ext, name: file.name };
}

export async function insertFiles(files: readonly File[]): Promise<void> {
  for (const file of files) {
    const [kind] = file.type.split("/");
    const data = await dataOf(file);
    if (kind !== "video" && kind !== "audio") await addPicture(data);
    else await edit(target => tavri.media.addBytes({ ...target, ...data, kind }));
  }
}

/** In the middle, over at most half of the slide's width and height. */
export async function addPicture(data: FileData): Promise<void> {
  const scene = sceneOf(deck.now);
  if (!scene) return;
  const decoded = createImageBitmap(new Blob([bytesOf(data.base64)]));
  const { width, height } = await decoded.catch(() => ({ width: 4, height: 3 }));
  const wideness = width / height / (scene.widthPx / scene.heightPx);
  const box = middleBox(scene, Math.min(wideness, 1) / 2, Math.min(1 / wideness, 1) / 2);
  await edit(target => tavri.pictures.addBytes({ ...target, ...data, ...box }));
}
