/*
 * Moves pictures between a document page and the outside: one handler reads a picked file into
 * base64 for the page, the other decodes a data URL from the page and puts it on the clipboard.
 * Both are called through the host's channel table and keep no state between calls. Unsuitable
 * input is answered with null or false, whereas a failing file read, PNG encoding or clipboard
 * write rejects the promise.
 */
import { readFile } from "node:fs/promises";
import { basename, extname } from "node:path";
import { platform } from "../../../platform/current.ts";
import type { Page } from "../../../platform/index.ts";
import { dialogParent } from "../../common/documents/index.ts";
import { recordOf, tryParseJson } from "../../common/loose-values.ts";
import { showOpenDialogRemembered } from "../../common/remembered-dialogs.ts";
import { escapeXmlAttribute } from "../../common/xml/tags.ts";
import { imageMimeByExt } from "../extract/index.ts";
import { docsText } from "./messages.ts";

/** What every program that reads a DOCX can show. */
const extensions = ["png", "jpg", "jpeg", "gif"];
/**
 * Counted in UTF-16 units of the string, not in bytes. Metadata of 2048 units is still used, of
 * 2049 it is dropped; the picture is copied either way.
 */
const longestMetadata = 2048;

/**
 * Answers null when nothing was picked or the extension is not in the list. A file Photo.JPG gives
 * the extension jpg, the type that imageMimeByExt holds for it, and the name Photo.JPG with its
 * case kept.
 */
export async function pickImage(
  page: Page,
): Promise<{ base64: string; mime: string; name: string } | null> {
  const { filePaths } = await showOpenDialogRemembered(dialogParent(page), {
    title: docsText("dlgInsertImage"),
    filters: [{ name: docsText("filterImages"), extensions }],
  });
  // With no path picked the fallback has no extension, so it fails the check below and the file is
  // never read.
  const [path = ""] = filePaths;
  const extension = extname(path).slice(1).toLowerCase();
  // The extension is checked again here, so the result does not depend on the dialog having
  // enforced its filter. The list also limits what imageMimeByExt may let through, as that map
  // serves other code too.
  const mime = extensions.includes(extension) && imageMimeByExt.get(extension);
  return mime ? { base64: await readFile(path, "base64"), mime, name: basename(path) } : null;
}

/** Copies a picture for other programs, and beside it as HTML that keeps its size in the document. */
export async function copyImageToClipboard(dataUrl: unknown, metadata: unknown): Promise<boolean> {
  // The arguments come from a page, hence unknown. Only the prefix is tested here; whether the
  // data is a picture shows when it is decoded.
  if (typeof dataUrl !== "string" || !dataUrl.startsWith("data:image/")) return false;
  // Everything after the first comma is taken as base64: in data:image/png;base64,iVBO the comma
  // is at index 21 and the data starts at 22. Buffer.from does not throw on characters that are
  // not base64, so the decoder's answer decides.
  const picture = await platform.images.decode(
    Buffer.from(dataUrl.slice(dataUrl.indexOf(",") + 1), "base64"),
  );
  if (!picture) return false;
  const isShort = typeof metadata === "string" && metadata.length <= longestMetadata;
  // Undefined here also means that there is no metadata to pass on, which is tested again below.
  const given = isShort ? tryParseJson(metadata) : undefined;
  // Takes the size from the metadata when it is a number above zero, else the picture's own. So
  // 320.6 becomes 321, while 0, -5 and the string 320 give way to the pixel size.
  const size = (value: unknown, own: number) =>
    typeof value === "number" && value > 0 ? Math.round(value) : own;
  // Width and height fall back independently of each other. The metadata goes out as the string
  // that came in, not as parsed and written anew, and the whole data URL in src keeps the HTML
  // free of outside files.
  const attributes = {
    src: dataUrl,
    width: size(recordOf(given).imageWidthPx, picture.width),
    height: size(recordOf(given).imageHeightPx, picture.height),
    ...(given === undefined ? {} : { "data-image-meta": metadata }),
  };
  // The metadata is JSON and so holds double quotes; unescaped, the first of them would end the
  // attribute.
  const written = Object.entries(attributes).map(
    ([name, value]) => `${name}="${escapeXmlAttribute(String(value))}"`,
  );
  // Both forms go in one write, so that a program pasting can take either. The PNG is made from
  // the decoded picture, so a JPEG too arrives as PNG, at its own pixel size; the document's size
  // is in the HTML alone.
  await platform.clipboard.write({ png: await picture.png(), html: `<img ${written.join(" ")}>` });
  return true;
}
