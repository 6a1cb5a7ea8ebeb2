import { metafileToDataUrl } from "./convert.ts";
import type { Point } from "./geometry.ts";

let last: Promise<unknown> = Promise.resolve();

/**
 * A metafile as `metafileToDataUrl` draws it, for a page that needs no more than so many pixels: in units of its own a
 * formula may be fifty times as wide. All are drawn one after the other, with a turn for the user between them.
 */
export function shownMetafile(
  bytes: Uint8Array,
  mime: string,
  [maxWidth, maxHeight]: Point,
): Promise<string | null> {
  const drawing = last
    .then(nextTurn)
    .then(() => metafileToDataUrl(bytes, mime, undefined, { dpiScale: 2, maxWidth, maxHeight }));
  last = drawing;
  return drawing;
}

/** Not by a timer: those of a page behind another tab ring once a second. */
function nextTurn(): Promise<void> {
  return new Promise(resolve => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}
