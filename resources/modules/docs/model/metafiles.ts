import type { Frame } from "../../../../main/docx/package/pictures.ts";

/** Where it is not told how large a picture is shown. */
const WHOLE_PAGE: Frame = [800, 1100];
/** Dots for each pixel of the page, so that a print is sharp too. */
const PRINT_SCALE = 3;

/** A metafile as a PNG data URL, drawn for the frame in which it shows; null when it cannot be drawn. */
export async function metafileInFrame(
  bytes: Uint8Array,
  mime: string,
  [width, height]: Frame = WHOLE_PAGE,
): Promise<string | null> {
  const { shownMetafile } = await import("../../../../main/metafile/index.ts");
  const dots = [Math.ceil(width * PRINT_SCALE), Math.ceil(height * PRINT_SCALE)] as const;
  return shownMetafile(bytes, mime, dots);
}
