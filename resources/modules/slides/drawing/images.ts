/** The pictures of scenes, each decoded once and kept out of the markup. */

import { bytesOf } from "../../../../main/common/base64.ts";
import { imageSize } from "../../../../main/deck/svg/image-size.ts";
import type { Size } from "../../../../main/deck/svg/markup.ts";
import { isMetafileMime } from "../../../../main/metafile/formats.ts";
import { Store } from "../../common/store.ts";
import { workOnPixels } from "./pixel-work.ts";

const addresses = new Map<string, string | undefined>();
/** A metafile as PNG, in as many pixels as the largest size at which a slide has shown it needs. */
interface Drawing {
  readonly size: Size;
  readonly png: Promise<string | undefined>;
  hasAddress?: boolean;
}
const drawings = new Map<string, Drawing>();
const WHOLE_SLIDE: Size = { w: 960, h: 960 };
/** Of a whole screen, and of a print, to those of a slide. */
const SHARPNESS = 2;
/** In characters. To read one in a drawing takes longer than to make a smaller picture of it. */
const HEAVY = 100_000;

/** Changes whenever a metafile has become a picture: what was drawn without it is drawn again. */
export const converted = new Store({ count: 0 });

const mimeOf = (dataUrl: string) => /^data:([^;,]*)/.exec(dataUrl)?.[1] ?? "";
const contentOf = (dataUrl: string) => bytesOf(dataUrl.slice(dataUrl.indexOf(",") + 1));

/** A short address for what a data URL holds. */
export function blobAddress(dataUrl: string): string {
  return URL.createObjectURL(new Blob([contentOf(dataUrl)], { type: mimeOf(dataUrl) }));
}

/** Where the page finds a scene's picture; nowhere yet while it is being converted. */
export function imageAddress(dataUrl: string, shown: Size): string | undefined {
  if (!isMetafileMime(mimeOf(dataUrl))) {
    if (!addresses.has(dataUrl)) addresses.set(dataUrl, blobAddress(dataUrl));
    return addresses.get(dataUrl);
  }
  const drawing = drawn(dataUrl, shown);
  if (!drawing.hasAddress)
    void drawing.png.then(png => {
      addresses.set(dataUrl, png && blobAddress(png));
      converted.set({ count: converted.now.count + 1 });
    });
  drawing.hasAddress = true;
  return addresses.get(dataUrl);
}

/** A picture as a data URL that a browser can draw, of at most the size, in pixels, at which it is shown. */
export async function drawableData(dataUrl: string, shown: Size): Promise<string | undefined> {
  if (isMetafileMime(mimeOf(dataUrl)))
    return (drawings.get(dataUrl) ?? drawn(dataUrl, WHOLE_SLIDE)).png;
  const own = dataUrl.length > HEAVY ? imageSize(dataUrl) : undefined;
  const [w, h] = [Math.ceil(shown.w), Math.ceil(shown.h)];
  if (!own || w * h === 0 || own.w * own.h < 1.5 * w * h) return dataUrl;
  const picture = new Blob([contentOf(dataUrl)], { type: mimeOf(dataUrl) });
  const size = { width: Math.min(w, own.w), height: Math.min(h, own.h) };
  return workOnPixels({ picture, ...size }).catch(() => dataUrl);
}

/** Draws a metafile, and again when it is shown much larger: not at each step of a drag. */
function drawn(dataUrl: string, shown: Size): Drawing {
  const known = drawings.get(dataUrl);
  const enough = (side: number, before = 0) =>
    Math.max(before, 2 ** Math.ceil(Math.log2(Math.max(side * SHARPNESS, 1))));
  const size = { w: enough(shown.w, known?.size.w), h: enough(shown.h, known?.size.h) };
  if (known?.size.w === size.w && known.size.h === size.h) return known;
  const drawing = { size, png: convert(dataUrl, size) };
  drawings.set(dataUrl, drawing);
  return drawing;
}

async function convert(dataUrl: string, { w, h }: Size): Promise<string | undefined> {
  const { shownMetafile } = await import("../../../../main/metafile/index.ts");
  return (await shownMetafile(contentOf(dataUrl), mimeOf(dataUrl), [w, h])) ?? undefined;
}
