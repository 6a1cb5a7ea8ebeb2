/** The pictures of scenes, each decoded once and kept out of the markup. */

import { bytesOf } from "../../../../main/common/base64.ts";
import { isMetafileMime } from "../../../../main/metafile/formats.ts";
import { Store } from "../../common/store.ts";

const addresses = new Map<string, string | undefined>();
const conversions = new Map<string, Promise<string | undefined>>();

/** Changes whenever a metafile has become a picture: what was drawn without it is drawn again. */
export const converted = new Store({ count: 0 });

const mimeOf = (dataUrl: string) => /^data:([^;,]*)/.exec(dataUrl)?.[1] ?? "";
const contentOf = (dataUrl: string) => bytesOf(dataUrl.slice(dataUrl.indexOf(",") + 1));

/** A short address for what a data URL holds. */
export function blobAddress(dataUrl: string): string {
  return URL.createObjectURL(new Blob([contentOf(dataUrl)], { type: mimeOf(dataUrl) }));
}

/** Where the page finds a scene's picture; nowhere yet while it is being converted. */
export function imageAddress(dataUrl: string): string | undefined {
  if (addresses.has(dataUrl)) return addresses.get(dataUrl);
  const isMetafile = isMetafileMime(mimeOf(dataUrl));
  addresses.set(dataUrl, isMetafile ? undefined : blobAddress(dataUrl));
  if (!isMetafile) return addresses.get(dataUrl);
  void drawableData(dataUrl).then(png => {
    addresses.set(dataUrl, png && blobAddress(png));
    converted.set({ count: converted.now.count + 1 });
  });
  return undefined;
}

/** A picture as a data URL that a browser can draw. */
export async function drawableData(dataUrl: string): Promise<string | undefined> {
  if (!isMetafileMime(mimeOf(dataUrl))) return dataUrl;
  if (!conversions.has(dataUrl)) conversions.set(dataUrl, convert(dataUrl));
  return conversions.get(dataUrl);
}

async function convert(dataUrl: string): Promise<string | undefined> {
  const { metafileToDataUrl } = await import("../../../../main/metafile/index.ts");
  return (await metafileToDataUrl(contentOf(dataUrl), mimeOf(dataUrl))) ?? undefined;
}
