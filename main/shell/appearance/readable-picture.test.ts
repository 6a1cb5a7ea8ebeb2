/*
 * Runs the picture script in a real browser, since decoding, scaling and the canvas are what is
 * being tested.
 */
import { randomBytes } from "node:crypto";
import { expect, test } from "vitest";
import { realBrowser } from "../../../platform/chromium/testing/real-browser.ts";
import { usePlatform } from "../../../platform/current.ts";
import { encodePng } from "../../common/png.ts";
import { readablePicture } from "./readable-picture.ts";

test("a small picture stays as it is, a photo becomes smaller, and a damaged one is none", async () => {
  const browser = await realBrowser();
  try {
    usePlatform(browser.platform);
    const window = await browser.open("");
    // Random pixels hardly compress: 1000 by 800 with four channels stays near 3.2 MB, above the
    // 2,000,000 bytes up to which a picture is kept.
    const png = (width: number, height: number) =>
      Buffer.from(encodePng(width, height, randomBytes(width * height * 4), 4));
    const small = png(20, 10);
    const take = (bytes: Buffer) => readablePicture(window, "image/png", bytes);
    expect(await take(small)).toBe(`data:image/png;base64,${small.toString("base64")}`);
    // Sixty bytes hold the start of a PNG but not its whole image data.
    expect(await take(small.subarray(0, 60))).toBeNull();
    const smaller = await take(png(1000, 800));
    expect(smaller?.length).toBeLessThan(1_000_000);
    const size = `new Promise(resolve => {
      const image = new Image();
      image.onload = () => resolve([image.width, image.height]);
      image.src = ${JSON.stringify(smaller)};
    })`;
    // The shorter side becomes 512: 512 / 800 is 0.64, and 1000 times 0.64 is 640.
    expect(await window.page.run(size)).toEqual([640, 512]);
  } finally {
    await browser.end();
  }
});
