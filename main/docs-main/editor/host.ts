/** All that the host answers. */
import { join } from "node:path";
import type { hostMembers } from "../../../bridge/docs.ts";
import { platform } from "../../../platform/current.ts";
import type { Page } from "../../../platform/index.ts";
import { answering, type HandlersOf } from "../../common/channels.ts";
import { fontVerticalMetrics, setFontMetricsCachePath } from "../../common/fonts/index.ts";
import { takeCloseCheck } from "./close.ts";
import { createAiDocument } from "./create-document.ts";
import { copyImageToClipboard, pickImage } from "./images.ts";
import { takeViewMenuState } from "./menu-commands.ts";
import { openByDialog, openDecrypt, openDocxForView } from "./open.ts";
import { passwordChannels } from "./password-channels.ts";
import { exportPdf, print, printToBase64, saveMergedPdf } from "./printing.ts";
import { keepCopy, save, saveAs, saveNew, saveTo, writeRecovery } from "./save.ts";
import { recentDocuments, take, views } from "./views.ts";
import { focusDocument, listDocuments, openDocsPage } from "./windows.ts";

export { confirmClose } from "./close.ts";

/**
 * Maps each request of a page to its handler. HandlersOf ties the keys to hostMembers, so a
 * channel declared in the bridge and its entry here have to change together. A handler receives
 * the asking page first and the sent arguments after it; functions listed bare take both as they
 * come, while the arrows drop the page, fix an argument or check a type. Of the two channels that
 * open a given path, docs:open-path passes no password, so an encrypted file opens there only with
 * the one already in force for the page and otherwise answers needsPassword; docs:open-decrypt
 * brings its own.
 */
const channels: HandlersOf<typeof hostMembers, Page> = {
  "docs:consume-pending-open": page => openDocxForView(page, take(page, "path")),
  "docs:consume-new-blank": page => take(page, "blank") ?? false,
  "docs:consume-ai-doc-content": page => take(page, "content") ?? null,
  "docs:open": openByDialog,
  "docs:open-path": (page, path) => openDocxForView(page, path),
  "docs:open-decrypt": openDecrypt,
  "docs:recent": () => recentDocuments.list(),

  "docs:save": save,
  "docs:save-as": saveAs,
  "docs:save-new": saveNew,
  "docs:save-toi": saveTo,
  "docs:write-recovery": writeRecovery,
  "docs:keep-copy": keepCopy,
  "docs:is-untitled": (_, path) => views.untitled.has(path),
  "docs:close-check-result": takeCloseCheck,
  ...passwordChannels,

  "docs:font-metrics": (_, family) =>
    typeof family === "string" ? fontVerticalMetrics(family) : null,
  "docs:pick-image": pickImage,
  "docs:copy-image-to-clipboard": (_, url, metadata) => copyImageToClipboard(url, metadata),
  "docs:print": print,
  "docs:export-pdf": exportPdf,
  "docs:print-pdf-buffer": printToBase64,
  "docs:save-merged-pdf": saveMergedPdf,
  "docs:create-document": createAiDocument,

  "win:new": (_, path) => void openDocsPage(typeof path === "string" ? path : undefined),
  "win:list": listDocuments,
  "win:focus": (_, id) => focusDocument(id),
  "docs:view-menu-state": takeViewMenuState,
};

/**
 * The module index.ts imports this one on demand, so the table and the modules behind it load with
 * that import and not with docsModule itself.
 */
export const serve = answering(channels);

// Runs once, while the module loads. Importers receive serve only after that, so the path is set
// before a docs:font-metrics request can reach fontVerticalMetrics through the table.
setFontMetricsCachePath(join(platform.app.folder("userData"), "font-metrics"));
