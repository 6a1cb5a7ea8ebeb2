/** The channels for video, sound and 3D models, which stand on slides as pictures. */
import { platform } from "../../../platform/current.ts";
import { lookup } from "../../common/values.ts";
import type { DeckChannels } from "../channels.ts";
import { dialogParentWindow, type PickedFile, pickFile, warn } from "../dialogs.ts";
import { centredBox, insertElement } from "../edits/requests.ts";
import { slidesMessage } from "../messages/index.ts";
import { type SlidesSession, slideAt } from "../session/session.ts";
import { extensionOf } from "./image-formats.ts";
import { unsupportedAudioCodec } from "./mp4.ts";
import { dataUrlOf } from "./resolver.ts";

/**
 * The extensions that map to "video/mp4" are also those whose sound `playbackTrouble` examines.
 */
const MEDIA_MIME_BY_EXT = {
  mp4: "video/mp4",
  m4v: "video/mp4",
  // The page's player decodes it, but only under this name.
  mov: "video/mp4",
  webm: "video/webm",
  avi: "video/x-msvideo",
  mp3: "audio/mpeg",
  wav: "audio/wav",
  m4a: "audio/mp4",
  aac: "audio/aac",
  ogg: "audio/ogg",
};

export const filmChannels = {
  async "slides:insert-media"(session, slideIndex, kind, fitWidthPx) {
    const isVideo = kind === "video";
    // The slide is looked up first, so no dialog opens for one that does not exist. A dialog
    // closed without a choice ends in null below.
    const file =
      slideAt(session, slideIndex) && (await pickFile(session, isVideo ? kind : "audio"));
    if (!file) return null;
    const trouble = isVideo && playbackTrouble(file);
    // Merely a warning: once it is dismissed, the film is inserted all the same.
    if (trouble)
      await warn(dialogParentWindow(session), slidesMessage("mediaUnsupportedTitle"), trouble);
    const poster = isVideo ? await posterOf(file, 960, 540) : undefined;
    const { cx, cy } = session.opened.deck.size;
    // Sound gets a small box, 24% of the slide's width and 9% of its height, and no poster.
    const offset = isVideo ? videoBox(session) : centredBox(session, cx * 0.24, cy * 0.09);
    const { bytes, ext, name } = file;
    const media = { kind, bytes, ext, name, poster, offset };
    return insertElement(session, { slideIndex, fitWidthPx }, "addMedia", media);
  },

  "slides:add-media-bytes"(session, { kind, base64, ext, name, ...request }) {
    // Here there are bytes but no file on disk, and a poster is made from a path, so none is
    // passed on. The box is that of a video for either kind.
    const media = {
      kind,
      bytes: Buffer.from(base64, "base64"),
      ext,
      name,
      offset: videoBox(session),
    };
    return insertElement(session, request, "addMedia", media);
  },

  async "slides:insert-model3d"(session, slideIndex, fitWidthPx) {
    const file = slideAt(session, slideIndex) && (await pickFile(session, "model"));
    if (!file) return null;
    const { bytes, ext, name } = file;
    const poster = await posterOf(file, 640, 640);
    // A model stands in a square with sides of half the slide's height, matching its square
    // poster.
    const side = session.opened.deck.size.cy / 2;
    const model = { bytes, ext, name, poster, offset: centredBox(session, side, side) };
    return insertElement(session, { slideIndex, fitWidthPx }, "addModel3d", model);
  },

  "slides:media-data"(session, slideIndex, sourceId) {
    const element = slideAt(session, slideIndex)?.elements.find(({ id }) => id === sourceId);
    const media = element?.type === "picture" ? element.media : undefined;
    if (!media?.target) return null;
    const { kind, target } = media;
    // Linked media is not in the archive, so its target is handed over as it is.
    if (media.external) return { kind, dataUrl: target };
    const bytes = session.opened.archive.readBytes(target);
    // Used when the extension in the archive is not in the table. A target whose bytes are not
    // found gives no data URL.
    const usual = kind === "video" ? "video/mp4" : "audio/mpeg";
    const mime = lookup(MEDIA_MIME_BY_EXT, extensionOf(target)) ?? usual;
    return bytes && { kind, dataUrl: dataUrlOf(mime, bytes) };
  },
} satisfies DeckChannels;

/**
 * 60% of the slide's width, in the proportion 16 to 9: a slide 12192000 wide gives a box of
 * 7315200 by 4114800.
 */
function videoBox(session: SlidesSession) {
  const width = Math.round(session.opened.deck.size.cx * 0.6);
  return centredBox(session, width, (width * 9) / 16);
}

/** Why a video would not play here as it should, if so. */
function playbackTrouble({ ext, bytes }: PickedFile): string | undefined {
  // An AVI is reported by its extension alone, without a look at its bytes.
  if (ext === "avi") return slidesMessage("mediaAviBody");
  // Just mp4, m4v and mov get this far as candidates; for webm the test is false and no trouble is
  // reported.
  const codec = lookup(MEDIA_MIME_BY_EXT, ext) === "video/mp4" && unsupportedAudioCodec(bytes);
  return codec ? slidesMessage("mediaNoAudioBody", { codec }) : undefined;
}

/**
 * If no thumbnail can be made, the result is undefined and the film or model is inserted without a
 * poster, instead of the whole insertion failing.
 */
async function posterOf({ path }: PickedFile, width: number, height: number) {
  const bytes = await platform.images.thumbnail(path, width, height).catch(() => undefined);
  return bytes && { bytes, ext: "png" };
}
