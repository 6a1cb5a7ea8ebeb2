import { constants, copyFile, readFile, writeFile } from "node:fs/promises";
import { basename, extname } from "node:path";
import type { Page } from "../../platform/index.ts";
import { dialogParent } from "../common/documents/index.ts";
import { pictureTypes } from "../common/picture-types.ts";
import { showOpenDialogRemembered } from "../common/remembered-dialogs.ts";
import { createUniqueAsset } from "./assets/new-assets.ts";
import { resolveDocumentImage } from "./assets/places.ts";
import { bringPictureBack } from "./assets/removed-pictures.ts";
import { markdownMessage } from "./messages.ts";
import { views } from "./views.ts";

/** The formats that a page adds, and its exports embed as they are. */
const mediaTypes: ReadonlyMap<string, string> = new Map(
  Object.entries(pictureTypes("png", "jpg", "jpeg", "gif")),
);

/** The formats that a page shows. */
export const shownTypes: ReadonlyMap<string, string> = new Map([
  ...mediaTypes,
  ["webp", "image/webp"],
  ["svg", "image/svg+xml"],
  ["bmp", "image/bmp"],
  ["avif", "image/avif"],
]);

/** Lets the user choose a picture and puts a copy of it beside the document. Gives the reference for the text. */
export async function pickImage(page: Page): Promise<string | null> {
  const { currentPath } = views.of(page);
  if (!currentPath) return null;
  const { filePaths } = await showOpenDialogRemembered(dialogParent(page), {
    title: markdownMessage("dlgPickImage"),
    filters: [{ name: markdownMessage("filterImages"), extensions: [...mediaTypes.keys()] }],
  });
  const [picked] = filePaths;
  if (!picked) return null;
  return createUniqueAsset(currentPath, basename(picked), path =>
    copyFile(picked, path, constants.COPYFILE_EXCL),
  );
}

/** Puts a pasted picture beside the document. */
export async function saveImage(
  page: Page,
  image: { ext: string; base64: string },
): Promise<string | null> {
  const { currentPath } = views.of(page);
  const extension = String(image?.ext).toLowerCase();
  const { base64 } = image ?? {};
  if (!currentPath || !mediaTypes.has(extension) || typeof base64 !== "string" || !base64) {
    return null;
  }
  return createUniqueAsset(currentPath, `image.${extension}`, path =>
    writeFile(path, Buffer.from(base64, "base64"), { flag: "wx" }),
  );
}

/** A picture that the document's text refers to. */
export async function readImage(
  page: Page,
  source: string,
  formats?: "shown",
): Promise<{ base64: string; mime: string } | null> {
  const { currentPath } = views.of(page);
  if (!currentPath || typeof source !== "string") return null;
  await bringPictureBack(currentPath, source);
  const path = await resolveDocumentImage(currentPath, source);
  const types = formats === "shown" ? shownTypes : mediaTypes;
  const mime = path && types.get(extname(path).slice(1).toLowerCase());
  if (!path || !mime) return null;
  const bytes = await readFile(path).catch(() => undefined);
  return bytes ? { base64: bytes.toString("base64"), mime } : null;
}
