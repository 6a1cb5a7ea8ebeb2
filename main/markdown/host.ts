/** All that the host answers. */
import type { hostMembers } from "../../bridge/markdown.ts";
import type { Page } from "../../platform/index.ts";
import { answering, type HandlersOf } from "../common/channels.ts";
import { forgetRemovedPictures } from "./assets/removed-pictures.ts";
import { exportDocx, exportPdf } from "./exports.ts";
import { pickImage, readImage, saveImage } from "./images.ts";
import { readGrantedFile } from "./read-file.ts";
import { handleMarkdownSave } from "./save.ts";
import { views } from "./views.ts";

export { serveAsset } from "./asset-scheme.ts";
export { confirmClose } from "./close.ts";

/**
 * Handlers receive the asking page first, then what it sent. The pending path is looked up and not
 * cleared, so asking again gives the same answer while the document stays.
 */
const channels: HandlersOf<typeof hostMembers, Page> = {
  "markdown:consume-pending": page => views.of(page).currentPath ?? null,
  "markdown:read-file": readGrantedFile,
  "markdown:save": handleMarkdownSave,
  "markdown:is-untitled": (_, path) => views.untitled.has(path),
  "markdown:dirty-changed": (page, dirty) => views.noteUnsaved(page, dirty),
  // Nobody here waits for it.
  "markdown:save-request-ack": () => {},

  "markdown:pick-image": pickImage,
  "markdown:save-image": saveImage,
  "markdown:read-image": readImage,
  "markdown:ai-generate-image": () => ({
    error: "Dunmo chua co cong cu sinh anh; hay dung image_search de tim anh co san",
  }),
  "markdown:export-docx": exportDocx,
  "markdown:export-pdf": exportPdf,
};

export const serve = answering(channels);

// Runs once, as the module loads, and is not awaited here: removePicture waits for it before it
// stores a copy. A later call would delete copies that bringPictureBack still needs.
forgetRemovedPictures();
