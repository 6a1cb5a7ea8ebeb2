import { platform } from "../../../platform/current.ts";
import type { Window } from "../../../platform/index.ts";

/** Pictures of more bytes are made smaller, to so many pixels across. */
const mostBytes = 2_000_000;
const across = 512;

/**
 * A picture that is sure to show, as a data address: a small one as it is, and a large one, as phones make them, made
 * smaller. Null when no browser can read it.
 */
export async function readablePicture(
  parent: Window | undefined,
  type: string,
  bytes: Buffer,
): Promise<string | null> {
  const address = `data:${type};base64,${bytes.toString("base64")}`;
  const page = platform.pages.createHidden(parent);
  try {
    await page.loadHtml("");
    const smaller = await page.run<string | null>(`(async () => {
      const image = new Image();
      image.src = ${JSON.stringify(address)};
      // An image element shows what there is of a file that was cut off.
      const data = await (await fetch(image.src)).arrayBuffer();
      const whole = new ImageDecoder({ data, type: "${type}" }).decode().then(({ image }) => image.close());
      if (!(await Promise.all([whole, image.decode()]).then(() => true, () => false))) return null;
      const { naturalWidth: width, naturalHeight: height } = image;
      const scale = Math.min(1, ${across} / Math.min(width, height));
      const canvas = document.createElement("canvas");
      [canvas.width, canvas.height] = [width * scale, height * scale];
      canvas.getContext("2d").drawImage(image, 0, 0, canvas.width, canvas.height);
      return canvas.toDataURL("image/webp", 0.9);
    })()`);
    return smaller && bytes.length <= mostBytes ? address : smaller;
  } finally {
    page.close();
  }
}
