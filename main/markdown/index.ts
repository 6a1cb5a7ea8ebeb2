/** Markdown documents: their text, the pictures beside it, and their exports. */
import { platform } from "../../platform/current.ts";
import { answer, listen } from "../common/channels.ts";
import type { DocumentModule } from "../common/document-module.ts";
import { registerMdAssetProtocol } from "./asset-scheme.ts";
import { forgetRemovedPictures } from "./assets/removed-pictures.ts";
import { askMarkdownClose } from "./close.ts";
import { exportDocx, exportPdf } from "./exports.ts";
import { pickImage, readImage, saveImage } from "./images.ts";
import { readGrantedFile } from "./read-file.ts";
import { handleMarkdownSave, isUntitled, markUntitled } from "./save.ts";
import { createMarkdownView, views } from "./views.ts";

export const markdownModule: DocumentModule = {
  kind: "markdown",
  hasAgent: true,
  configure(page, hooks) {
    platform.schemes.declare("md-asset", { privileged: false });
    views.configure(page, hooks);
  },
  register: registerMarkdownIpc,
  createView: createMarkdownView,
  confirmClose: askMarkdownClose,
  setDriveBridge(bridge) {
    views.drive = bridge;
  },
  save: page => views.save(page),
  onUntitledFile: markUntitled,
};

function registerMarkdownIpc(): void {
  views.registerChannels();
  registerMdAssetProtocol();
  forgetRemovedPictures();

  answer("markdown:consume-pending", page => views.of(page).currentPath ?? null);
  answer("markdown:read-file", readGrantedFile);
  answer("markdown:save", handleMarkdownSave);
  answer("markdown:is-untitled", (_, path) => isUntitled(path));

  answer("markdown:pick-image", pickImage);
  answer("markdown:save-image", saveImage);
  answer("markdown:read-image", readImage);
  answer("markdown:ai-generate-image", () => ({
    error: "Dunmo chua co cong cu sinh anh; hay dung image_search de tim anh co san",
  }));
  answer("markdown:export-docx", exportDocx);
  answer("markdown:export-pdf", exportPdf);

  listen("markdown:dirty-changed", (page, dirty) => {
    views.of(page).dirty = dirty === true;
  });
}
