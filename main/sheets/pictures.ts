/** Where pictures for a sheet come from: a file of this computer, or the screen. */

import { readFile, stat } from "node:fs/promises";
import { isAbsolute, join } from "node:path";
import { z } from "zod";
import type { LocalImageResult, ScreenSourceList } from "../../bridge/records/sheets.ts";
import { platform } from "../../platform/current.ts";
import type { ScreenSource } from "../../platform/index.ts";
import { worded } from "../common/failures.ts";
import { pictureTypes, sniffImageExtension } from "../common/picture-types.ts";
import { clamp, lookup } from "../common/values.ts";
import { filledTextUpTo } from "../workbook/records/fields.ts";
import { sheetsText } from "./messages/index.ts";
import type { SheetsChannels } from "./views.ts";

const largestPicture = 20 * 1024 ** 2;

const mediaTypes = pictureTypes("png", "jpg", "gif");
/** Of a file that is more than the beginning of a signature. */
const leastBytes = { "image/png": 8, "image/jpeg": 3, "image/gif": 6 };

const LocalImageRequest = z.strictObject({ path: filledTextUpTo(1024) });
const CaptureRequest = z.strictObject({ id: filledTextUpTo(256) });

export const pictureChannels = {
  "shell:read-local-image": (_, request) => readLocalImage(LocalImageRequest.parse(request).path),

  "sheets:ai-generate-image": () => ({
    error: "Dunmo chua co cong cu sinh anh; hay dung image_search de tim anh co san",
  }),

  "sheets:capture-screen-sources": () => screenSources(),

  async "sheets:capture-screen-source"(_, request) {
    const { id } = CaptureRequest.parse(request);
    let picture = await platform.screens.capture(id, ...(await captureSize()));
    if (!picture) return null;
    let png = await picture.png();
    if (png.length > largestPicture) {
      picture = await picture.resize(Math.round(picture.width / 2));
      png = await picture.png();
    }
    return {
      mediaType: "image/png",
      base64: Buffer.from(png).toString("base64"),
      width: picture.width,
      height: picture.height,
    };
  },
} satisfies SheetsChannels;

/** What can be captured; "denied" when macOS does not let the user's screen be seen. */
export async function screenSources(system = process.platform): Promise<ScreenSourceList> {
  const { screens } = platform;
  const denied: ScreenSourceList = { status: "denied", sources: [] };
  if (system === "darwin" && screens.permission() === "denied") return denied;
  const sources = await screens.sources();
  // The look itself may have asked the user.
  if (system === "darwin" && screens.permission() !== "granted") return denied;
  return { status: "ok", sources: await Promise.all(sources.map(describeSource)) };
}

async function readLocalImage(typed: string): Promise<LocalImageResult> {
  const path = typed.startsWith("~/") ? join(platform.app.folder("home"), typed.slice(2)) : typed;
  if (!isAbsolute(path)) throw worded(sheetsText("errImgAbsPath"));
  const status = await stat(path).catch(() => undefined);
  if (!status?.isFile()) throw worded(sheetsText("errImgNotFound", { path: typed }));
  if (status.size > largestPicture) throw worded(sheetsText("errImgTooLarge20"));
  const bytes = await readFile(path);
  const mediaType = lookup(mediaTypes, sniffImageExtension(bytes));
  if (!mediaType || bytes.length < leastBytes[mediaType]) throw worded(sheetsText("errImgBadType"));
  return { mediaType, base64: bytes.toString("base64") };
}

async function describeSource({ id, name, thumbnail }: ScreenSource) {
  const png = await thumbnail?.png();
  return {
    id,
    name,
    kind: id.startsWith("screen") ? ("screen" as const) : ("window" as const),
    thumbnail: png ? `data:image/png;base64,${Buffer.from(png).toString("base64")}` : "",
  };
}

/** As many pixels as the largest display has. */
async function captureSize(): Promise<[width: number, height: number]> {
  const displays = await platform.screens.all();
  const most = (side: "width" | "height") =>
    Math.ceil(
      Math.max(0, ...displays.map(({ bounds, scaleFactor }) => bounds[side] * scaleFactor)),
    );
  return [clamp(most("width"), 1920, 4096), clamp(most("height"), 1080, 4096)];
}
