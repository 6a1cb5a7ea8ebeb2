import { dirname, extname, relative, resolve, sep } from "node:path";
import { platform } from "../../platform/current.ts";
import type { SchemeReply, SchemeRequest } from "../../platform/index.ts";
import { statusOf } from "../common/file-status.ts";
import { isInsideFolder } from "../common/inside-folder.ts";
import { resolveDocumentImage } from "./assets/places.ts";
import { bringPictureBack } from "./assets/removed-pictures.ts";
import { shownTypes } from "./images.ts";
import { openDocumentPaths } from "./views.ts";

/** Serves each page the pictures in its document's folder, under "md-asset:" and their absolute paths. */
export async function serveAsset({
  address,
  page,
}: Pick<SchemeRequest, "address" | "page">): Promise<SchemeReply> {
  const path = pathOf(address);
  if (path === undefined) return { status: 400 };
  if (!shownTypes.has(extname(path).slice(1).toLowerCase())) return { status: 404 };
  // A text from a stranger may name any path. One outside is refused before the disk or the network is touched.
  const documents = openDocumentPaths(page).filter(document =>
    isInsideFolder(dirname(document), path),
  );
  if (!documents.length) return { status: 403 };
  // As a text refers to it: "#" and "%" in a name would mean something else there.
  const sourceIn = (document: string) =>
    relative(dirname(document), path).split(sep).map(encodeURIComponent).join("/");
  for (const document of documents) await bringPictureBack(document, sourceIn(document));
  if (!(await statusOf(path).catch(() => undefined))) return { status: 404 };
  for (const document of documents) {
    const image = await resolveDocumentImage(document, sourceIn(document));
    if (image) return platform.schemes.file(image);
  }
  return { status: 403 };
}

function pathOf(address: string): string | undefined {
  const url = URL.parse(address);
  if (!url) return undefined;
  try {
    return resolve(decodeURIComponent(url.pathname).replace(/^\/(?=[a-z]:)/i, ""));
  } catch {
    return undefined;
  }
}
