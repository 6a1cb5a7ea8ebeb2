/** PDF documents. This is their host; all that reads or writes a PDF is a job of one worker (`jobs.ts`). */
import { userInfo } from "node:os";
import { answer, listen } from "../common/channels.ts";
import type { DocumentModule } from "../common/document-module.ts";
import { confirmUnsavedClose } from "../common/documents/index.ts";
import { convertToOffice } from "./host/convert.ts";
import { refuseNewDocument } from "./host/create-document.ts";
import { pdfMessage } from "./host/messages.ts";
import { ocrPagePng } from "./host/ocr.ts";
import { registerPageTools } from "./host/page-tools.ts";
import { registerQuestions } from "./host/questions.ts";
import { readGrantedFile, sizeOfGrantedFile } from "./host/read-file.ts";
import { autoRename, isUntitled, pdfUntitledPaths } from "./host/rename.ts";
import { grantPickedPath, grantPlace, handleSave, sendToDrive } from "./host/save.ts";
import { addSignature, listSignatures, removeSignature } from "./host/signatures.ts";
import { forgetSnapshots } from "./host/snapshot.ts";
import { createPdfTabView, views } from "./host/views.ts";

export const pdfModule: DocumentModule = {
  kind: "pdf",
  hasAgent: true,
  configure: (page, hooks) => views.configure(page, hooks),
  register: registerPdfIpc,
  createView: createPdfTabView,
  async confirmClose(page, window) {
    const view = views.find(page);
    if (!view?.dirty) return true;
    return confirmUnsavedClose(view, window, { message: pdfMessage("closeUnsavedMsg") });
  },
  setDriveBridge(bridge) {
    views.drive = bridge;
  },
  save: page => views.save(page),
  onUntitledFile: path => pdfUntitledPaths.add(path),
};

function registerPdfIpc(): void {
  views.registerChannels();
  forgetSnapshots();
  registerQuestions();
  registerPageTools();

  answer("pdf:consume-pending", page => views.of(page).currentPath ?? null);
  answer("pdf:read-file", readGrantedFile);
  answer("pdf:file-size", sizeOfGrantedFile);
  answer("pdf:save", handleSave);
  answer("pdf:cap-duong-luu", grantPlace);
  answer("pdf:pick-save-path", grantPickedPath);
  answer("pdf:day-drive", sendToDrive);
  answer("pdf:is-untitled", isUntitled);
  answer("pdf:auto-rename", autoRename);
  listen("pdf:dirty-changed", (page, dirty) => {
    views.of(page).dirty = dirty === true;
  });

  answer("pdf:convert-office", convertToOffice);
  answer("pdf:ocr-page", (_, png) => ocrPagePng(png));

  answer("pdf:list-signatures", listSignatures);
  answer("pdf:add-signature", (_, data) => addSignature(data));
  answer("pdf:remove-signature", (_, id) => removeSignature(id));
  answer("pdf:get-username", userName);

  answer("pdf:create-document", refuseNewDocument);
  answer("pdf:generate-image", () => ({
    error: "Dunmo chua co cong cu sinh anh; hay dung image_search de tim anh co san",
  }));
}

function userName(): string {
  try {
    return userInfo().username;
  } catch {
    return "";
  }
}
