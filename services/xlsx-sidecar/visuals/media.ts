/*
 * Derives an image media type from a path's extension in any letter case: "a/B.JPG" gives
 * "image/jpeg", no extension gives "image/png".
 */
import { posix } from "node:path";
import { lookup } from "../../../main/common/values.ts";

const subtypes = {
  jpg: "jpeg",
  jfif: "jpeg",
  tif: "tiff",
  svg: "svg+xml",
  emf: "x-emf",
  wmf: "x-wmf",
};

/** The media type of a picture's part. */
export function mediaTypeOf(path: string): string {
  const extension = posix.extname(path).slice(1).toLowerCase();
  return `image/${lookup(subtypes, extension) ?? (extension || "png")}`;
}
