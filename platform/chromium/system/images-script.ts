/** Functions that run in a hidden page, sent as source text: they must not use anything from outside themselves. */

// biome-ignore lint/suspicious/noExplicitAny: the main process is checked without the browser's types
declare const window: any;

/** The size of a picture given in base64; undefined when it is none. */
export async function measure(base64: string): Promise<[number, number] | undefined> {
  const blob = await (await fetch(`data:;base64,${base64}`)).blob();
  const picture = await window.createImageBitmap(blob).catch(() => undefined);
  return picture && [picture.width, picture.height];
}

/** A picture in another size, as the data address of a PNG. */
export async function redraw(base64: string, width: number, height: number): Promise<string> {
  const blob = await (await fetch(`data:;base64,${base64}`)).blob();
  const size = { resizeWidth: width, resizeHeight: height, resizeQuality: "high" };
  const picture = await window.createImageBitmap(blob, size);
  const canvas = Object.assign(window.document.createElement("canvas"), { width, height });
  canvas.getContext("2d").drawImage(picture, 0, 0);
  return canvas.toDataURL();
}

/** The picture or video in the page's file field, within a size, as the data address of a PNG. */
export async function thumbnail(width: number, height: number): Promise<string | undefined> {
  const { document } = window;
  const [file] = document.querySelector("input").files;
  const picture = await window
    .createImageBitmap(file)
    .catch(still)
    .catch(() => undefined);
  if (!picture) return undefined;
  const scale = Math.min(1, width / picture.width, height / picture.height);
  const canvas = document.createElement("canvas");
  canvas.width = Math.max(1, Math.round(picture.width * scale));
  canvas.height = Math.max(1, Math.round(picture.height * scale));
  const pen = Object.assign(canvas.getContext("2d"), { imageSmoothingQuality: "high" });
  pen.drawImage(picture, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL();

  /** Many videos begin in black: a second in, or in the middle of a shorter one. */
  async function still() {
    const video = document.createElement("video");
    video.src = URL.createObjectURL(file);
    try {
      await new Promise((resolve, reject) => {
        video.onloadeddata = () => {
          video.currentTime = Math.min(1, video.duration / 2);
        };
        video.onseeked = resolve;
        video.onerror = reject;
        setTimeout(reject, 10_000);
      });
      return await window.createImageBitmap(video);
    } finally {
      URL.revokeObjectURL(video.src);
    }
  }
}
