/** Pictures, films and sounds that reach the page as bytes: dropped, pasted or picked. */

import { base64Of, bytesOf } from "../../../../main/common/base64.ts";
import { clamp } from "../../../../main/common/values.ts";
import type { Point, SlideRender } from "../../../../main/deck/render/scene/index.ts";
import { comingChange, filled, worded } from "../../common/index.ts";
import { asOneStep, edit, type Target } from "../deck/edit.ts";
import { type DeckState, deck, sceneOf } from "../deck/state.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { middleBox } from "./context.ts";

const STAGGER_PX = 32;
const DECODED_HERE = ["png", "jpg", "jpeg", "gif", "bmp", "webp"];

interface FileData {
  readonly base64: string;
  readonly ext: string;
  readonly name?: string;
}

export async function dataOf(file: File): Promise<FileData> {
  const ext = file.name.split(".").at(-1)?.toLowerCase() ?? "";
  return { base64: base64Of(new Uint8Array(await file.arrayBuffer())), ext, name: file.name };
}

/** Pictures land where they were dropped, each a little beside the one before. A refused file keeps no other out. */
export async function insertFiles(files: readonly File[], at: Point): Promise<void> {
  const failures: unknown[] = [];
  const given = deck.now;
  const inserting = asOneStep(async () => {
    for (const [i, file] of files.entries()) {
      const centre = { x: at.x + i * STAGGER_PX, y: at.y + i * STAGGER_PX };
      await insertFile(file, given, centre).catch(failure => failures.push(failure));
    }
  });
  await comingChange(inserting);
  if (failures.length) throw failures[0];
}

async function insertFile(file: File, given: DeckState, centre: Point): Promise<void> {
  const [kind] = file.type.split("/");
  if (kind === "image") {
    const data = await dataOf(file);
    await edit(target => addPicture(data, target, sceneOf(given), centre), given);
    return;
  }
  if (kind !== "video" && kind !== "audio") throw worded(filled(texts.noMedia, file.name));
  const data = await dataOf(file);
  await edit(target => tavri.media.addBytes({ ...target, ...data, kind }), given);
}

/** Over at most half of the slide's width and height: in its middle, or as near to `centre` as its edges allow. */
export async function addPicture(
  data: FileData,
  target: Target,
  scene: SlideRender | undefined,
  centre?: Point,
) {
  if (!scene) return null;
  const { width, height } = await sizeOf(data);
  const wideness = width / height / (scene.widthPx / scene.heightPx);
  const box = middleBox(scene, Math.min(wideness, 1) / 2, Math.min(1 / wideness, 1) / 2);
  if (centre) {
    box.xPx = clamp(centre.x - box.wPx / 2, 0, scene.widthPx - box.wPx);
    box.yPx = clamp(centre.y - box.hPx / 2, 0, scene.heightPx - box.hPx);
  }
  return tavri.pictures.addBytes({ ...target, ...data, ...box });
}

/** Fails for a damaged picture, which would be an empty frame. The size of what no browser decodes is a guess. */
async function sizeOf({ base64, ext }: FileData): Promise<{ width: number; height: number }> {
  try {
    return await createImageBitmap(new Blob([bytesOf(base64)]));
  } catch {
    if (DECODED_HERE.includes(ext)) throw worded(texts.damagedPicture);
    return { width: 4, height: 3 };
  }
}
