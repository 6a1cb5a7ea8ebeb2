/** The host of the DOCX editor: its pages read and make the bytes, and here they meet files, Drive and the printer. */
import { join } from "node:path";
import { platform } from "../../../platform/current.ts";
import { answer, listen } from "../../common/channels.ts";
import type { DocumentModule } from "../../common/document-module.ts";
import { fontVerticalMetrics, setFontMetricsCachePath } from "../../common/fonts/index.ts";
import { confirmCloseDocs, takeCloseCheck, teardownDocsView } from "./close.ts";
import { createAiDocument } from "./create-document.ts";
import { copyImageToClipboard, pickImage } from "./images.ts";
import { setCurrentDocsPage, takeViewMenuState } from "./menu/index.ts";
import { openByDialog, openDecrypt, openDocxForView } from "./open.ts";
import { registerPasswordChannels } from "./password-channels.ts";
import { exportPdf, print, printToBase64, saveMergedPdf } from "./printing.ts";
import { docsRecent } from "./recent.ts";
import {
  docsUntitledPaths,
  keepCopy,
  save,
  saveAs,
  saveNew,
  saveTo,
  writeRecovery,
} from "./save.ts";
import { createDocsTabView, take, views } from "./views.ts";
import { focusDocument, listDocuments, openDocsPage } from "./windows.ts";

export const docsModule: DocumentModule = {
  kind: "docs",
  hasAgent: true,
  configure: (page, hooks) => views.configure(page, hooks),
  register: registerDocsIpc,
  createView: createDocsTabView,
  confirmClose: confirmCloseDocs,
  setDriveBridge(bridge) {
    views.drive = bridge;
  },
  save: page => views.save(page),
  onBlankTab(page) {
    views.of(page).pending.blank = true;
  },
  onActivated: setCurrentDocsPage,
  onClosed: teardownDocsView,
};

function registerDocsIpc(): void {
  views.registerChannels();
  setFontMetricsCachePath(join(platform.app.folder("userData"), "font-metrics"));

  answer("docs:consume-pending-open", page => openDocxForView(page, take(page, "path")));
  answer("docs:consume-new-blank", page => take(page, "blank") ?? false);
  answer("docs:consume-ai-doc-content", page => take(page, "content") ?? null);
  answer("docs:open", openByDialog);
  answer("docs:open-path", (page, path) => openDocxForView(page, path));
  answer("docs:open-decrypt", openDecrypt);
  answer("docs:recent", docsRecent);

  answer("docs:save", save);
  answer("docs:save-as", saveAs);
  answer("docs:save-new", saveNew);
  answer("docs:save-toi", saveTo);
  answer("docs:write-recovery", writeRecovery);
  answer("docs:keep-copy", keepCopy);
  answer("docs:is-untitled", (_, path) => docsUntitledPaths.has(path));
  registerPasswordChannels();

  answer("docs:font-metrics", (_, family) =>
    typeof family === "string" ? fontVerticalMetrics(family) : null,
  );
  answer("docs:pick-image", pickImage);
  answer("docs:copy-image-to-clipboard", (_, url, metadata) => copyImageToClipboard(url, metadata));
  answer("docs:print", print);
  answer("docs:export-pdf", exportPdf);
  answer("docs:print-pdf-buffer", printToBase64);
  answer("docs:save-merged-pdf", saveMergedPdf);
  answer("docs:create-document", (_, request) => createAiDocument(request));

  answer("win:new", (_, path) => void openDocsPage(typeof path === "string" ? path : undefined));
  answer("win:list", listDocuments);
  answer("win:focus", (_, id) => focusDocument(id));

  listen("docs:close-check-result", takeCloseCheck);
  listen("docs:view-menu-state", takeViewMenuState);
}
