/** Markdown documents: their text, the pictures beside it, and their exports. */
import { platform } from "../../platform/current.ts";
import { answer, answerInstead, listen } from "../common/channels.ts";
import type { DocumentModule } from "../common/document-module.ts";
import { browseDriveFolder, driveReady } from "../common/save-to-drive.ts";
import { currentLanguage } from "../common/translator.ts";
import { registerMdAssetProtocol } from "./asset-scheme.ts";
import { forgetRemovedPictures } from "./assets/removed-pictures.ts";
import { askMarkdownClose } from "./close.ts";
import { exportDocx, exportPdf } from "./exports.ts";
import { pickImage, readImage, saveImage } from "./images.ts";
import { readGrantedFile } from "./read-file.ts";
import { handleMarkdownSave, isUntitled, markUntitled } from "./save.ts";
import { createMarkdownView, runtime, viewOf } from "./views.ts";

export const markdownModule: DocumentModule = {
  kind: "markdown",
  configure(page, hooks) {
    platform.schemes.declare("md-asset", { privileged: false });
    Object.assign(runtime, { page, hooks });
  },
  register: registerMarkdownIpc,
  createView: createMarkdownView,
  confirmClose: askMarkdownClose,
  setDriveBridge(bridge) {
    runtime.drive = bridge;
  },
  onUntitledFile: markUntitled,
  // Who goes to a note goes on writing.
  onActivated: page => page?.focus(),
};

function registerMarkdownIpc(): void {
  registerMdAssetProtocol();
  forgetRemovedPictures();

  answer("markdown:consume-pending", page => viewOf(page).currentPath ?? null);
  answer("markdown:read-file", readGrantedFile);
  answer("markdown:save", handleMarkdownSave);
  answer("markdown:is-untitled", (_, path) => isUntitled(path));
  answer("markdown:noi-luu-trang-thai", () => driveReady(runtime.drive));
  answer("markdown:duyet-noi-luu", (_, folder) => browseDriveFolder(runtime.drive, folder));

  answer("markdown:pick-image", pickImage);
  answer("markdown:save-image", saveImage);
  answer("markdown:read-image", readImage);
  answer("markdown:ai-generate-image", () => ({
    error: "Dunmo chua co cong cu sinh anh; hay dung image_search de tim anh co san",
  }));
  answer("markdown:export-docx", exportDocx);
  answer("markdown:export-pdf", exportPdf);

  listen("markdown:dirty-changed", (page, dirty) => {
    viewOf(page).dirty = dirty === true;
  });
  listen("markdown:close-save-result", (page, saved) =>
    viewOf(page).closeSaveWaiter?.(saved === true),
  );
  answerInstead("app:get-language", () => currentLanguage());
}
