/** All that the host answers. */
import { userInfo } from "node:os";
import type { hostMembers } from "../../../bridge/pdf.ts";
import type { Page, Window } from "../../../platform/index.ts";
import { answering, type HandlersOf } from "../../common/channels.ts";
import { confirmUnsavedClose } from "../../common/documents/index.ts";
import { convertToOffice } from "./convert.ts";
import { refuseNewDocument } from "./create-document.ts";
import { copyWithEdits, dropCopy } from "./edited-copies.ts";
import { pdfMessage } from "./messages.ts";
import { ocrPagePng } from "./ocr.ts";
import { pageToolChannels } from "./page-tools.ts";
import { forgetPrivateCopies } from "./private-copy.ts";
import { questionChannels } from "./questions.ts";
import { readGrantedFile, sizeOfGrantedFile } from "./read-file.ts";
import { autoRename, isUntitled } from "./rename.ts";
import { grantPickedPath, grantPlace, handleSave, sendToDrive } from "./save.ts";
import { addSignature, listSignatures, removeSignature } from "./signatures.ts";
import { views } from "./views.ts";

/**
 * Each handler gets the asking page first and the message's own values after it; those that need
 * no page drop it with an underscore. The two spread tables come first, so a channel repeated
 * below them would replace the spread handler at run time.
 */
const channels: HandlersOf<typeof hostMembers, Page> = {
  ...questionChannels,
  ...pageToolChannels,

  "pdf:consume-pending": page => views.of(page).currentPath ?? null,
  "pdf:read-file": readGrantedFile,
  "pdf:file-size": sizeOfGrantedFile,
  "pdf:save": handleSave,
  "pdf:copy-with-edits": copyWithEdits,
  "pdf:drop-copy": dropCopy,
  "pdf:cap-duong-luu": grantPlace,
  "pdf:pick-save-path": grantPickedPath,
  "pdf:day-drive": sendToDrive,
  "pdf:is-untitled": isUntitled,
  "pdf:auto-rename": autoRename,
  "pdf:dirty-changed": (page, dirty) => views.noteUnsaved(page, dirty),

  "pdf:convert-office": convertToOffice,
  "pdf:ocr-page": (_, png) => ocrPagePng(png),

  "pdf:list-signatures": listSignatures,
  "pdf:add-signature": (_, data) => addSignature(data),
  "pdf:remove-signature": (_, id) => removeSignature(id),
  "pdf:get-username": userName,

  "pdf:create-document": refuseNewDocument,
  "pdf:generate-image": () => ({
    error: "Dunmo chua co cong cu sinh anh; hay dung image_search de tim anh co san",
  }),
};

/**
 * Built once from the finished table, so a channel has to be in the table above to be answered
 * here.
 */
export const serve = answering(channels);

/**
 * Resolves to true when the page may close. A page without a view has nothing to lose and closes
 * at once; otherwise the answer is whatever confirmUnsavedClose returns.
 */
export async function confirmClose(page: Page, window: Window | undefined): Promise<boolean> {
  const view = views.find(page);
  // Either flag alone is enough to ask: dirty false with isBehind true still goes on to the
  // question. With no view both reads give undefined, so this line also guarantees a view for the
  // call below.
  if (!view?.dirty && !view?.isBehind) return true;
  return confirmUnsavedClose(view, window, { message: pdfMessage("closeUnsavedMsg") });
}

// Runs once, when this module is first loaded, not for each page or each close.
forgetPrivateCopies();

/**
 * Node's userInfo throws when the system has no entry for the current user, as can happen in a
 * container. The empty string keeps the channel answering with a string instead of an error.
 */
function userName(): string {
  try {
    return userInfo().username;
  } catch {
    return "";
  }
}
