/*
 * Lists the screens in the shape the shell uses, and takes one still picture of what the user
 * picks. For the picture, the stream plays in a video element that is never added to the page, and
 * one frame is drawn to a canvas and returned as base64 PNG.
 */
import type { Shell } from "./contract.ts";

interface ScreenDetailed extends Screen {
  readonly left: number;
  readonly top: number;
  readonly availLeft: number;
  readonly availTop: number;
  readonly isPrimary: boolean;
  readonly devicePixelRatio: number;
}

declare global {
  interface Window {
    getScreenDetails(): Promise<{ readonly screens: readonly ScreenDetailed[] }>;
  }
}

/** The browser's picker is still fading out of the first pictures, in milliseconds. */
const fading = 400;

/** The computer's screens, and what they show. */
export const screens = {
  async listScreens() {
    return (await window.getScreenDetails()).screens.map(one => ({
      primary: one.isPrimary,
      bounds: { x: one.left, y: one.top, width: one.width, height: one.height },
      workArea: {
        x: one.availLeft,
        y: one.availTop,
        width: one.availWidth,
        height: one.availHeight,
      },
      scaleFactor: one.devicePixelRatio,
    }));
  },

  async captureScreen(width, height) {
    const stream = await pickedByUser();
    if (!stream) return undefined;
    try {
      const video = Object.assign(document.createElement("video"), { srcObject: stream });
      await video.play();
      await new Promise(resolve => setTimeout(resolve, fading));
      // Shrinks to fit both limits and never enlarges: 2560 by 1440 into 640 by 640 gives a scale
      // of 0.25, so 640 by 360. The video must be playing by now, as its size is 0 before.
      const scale = Math.min(1, width / video.videoWidth, height / video.videoHeight);
      const canvas = document.createElement("canvas");
      // A very flat picture could round to 0, and a canvas without area gives no image.
      canvas.width = Math.max(1, Math.round(video.videoWidth * scale));
      canvas.height = Math.max(1, Math.round(video.videoHeight * scale));
      canvas.getContext("2d")?.drawImage(video, 0, 0, canvas.width, canvas.height);
      return canvas.toDataURL().split(",")[1];
    } finally {
      // Runs on failure too; otherwise the screen would go on being captured.
      for (const track of stream.getTracks()) track.stop();
    }
  },
} satisfies Partial<Shell>;

async function pickedByUser(): Promise<MediaStream | undefined> {
  try {
    return await navigator.mediaDevices.getDisplayMedia({ video: { displaySurface: "monitor" } });
  } catch (error) {
    // A refusal counts as no picture, other errors reach the caller.
    if ((error as Error).name === "NotAllowedError") return undefined;
    throw error;
  }
}
