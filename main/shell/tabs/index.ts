/*
 * Connects the main page's channels to the tab manager in `shell.tabs` and to the functions that
 * find, make and open files. The manager is looked up at each call, so the channels can be
 * registered before a window exists and give empty answers until then. Channels bound with
 * `listen` send nothing back.
 */
import { platform } from "../../../platform/current.ts";
import { answer, listen } from "../../common/channels.ts";
import { fileTypeOf } from "../../common/file-types.ts";
import { shell } from "../../common/shell/state.ts";
import { newestCopyOf } from "../../work/drive/index.ts";
import { scanPersonalLibrary } from "../files/library.ts";
import { listRecentFiles } from "../files/recent-files.ts";
import { listTemplates, userTemplatesDir } from "../files/templates.ts";
import { openBlank, openFromTemplate, openNamed } from "./new-documents.ts";
import { openDocument, sidecarMissing } from "./open-document.ts";
import { pickDocuments } from "./pick-documents.ts";

export { bringForward, tabOf, turnTo } from "./bring-forward.ts";
export { DocTabManager } from "./doc-tab-manager.ts";
export { createOfficeFileForAssistant } from "./new-documents.ts";
export { openPathInTab } from "./open-document.ts";
export { pickDocuments } from "./pick-documents.ts";

/** The channels over which the main page opens, arranges and closes documents and finds files for them. */
export function registerDocumentTabs(): void {
  answer("doctabs:list", () => shell.tabs?.list() ?? []);
  answer("doctabs:open", async (_, kind = "docs", path) => {
    // No path means a new document of the kind, "docs" if none is named.
    if (!path) return openBlank(kind);
    // Every later list of the tabs would fail over anything else.
    return typeof path === "string" ? openDocument(kind, await newestCopyOf(path)) : null;
  });
  answer("doctabs:pick", (_, kind) => pickDocuments(kind));
  answer("doctabs:moi", (_, kind, name) => openNamed(kind, name));
  answer("doctabs:activate", (_, id) => shell.tabs?.activate(id));
  // The manager's promise passes through `??`, so the page's answer waits for the user's decision
  // about unsaved work. The fallback applies only without a manager.
  answer("doctabs:close", (_, id) => shell.tabs?.close(id) ?? false);
  answer("doctabs:reload", (_, id) => shell.tabs?.reload(id) ?? false);
  // A null or empty rectangle takes the documents out of sight.
  listen("doctabs:host", (_, rect, width) => shell.tabs?.setHost(rect, width));
  // Reasons add up: documents show again only after each one has been withdrawn under its own
  // name.
  listen("doctabs:an-tai-lieu", (_, hide, reason) => shell.tabs?.anView(hide, reason));

  answer("recent:list", () => listRecentFiles());
  answer("library:personal", () => scanPersonalLibrary());
  answer("templates:list", (_, kind) => listTemplates(kind));
  answer("templates:new", (_, kind, path) => openFromTemplate(kind, path));
  // The kind is checked first, so an unknown one such as "../../x" never becomes part of a path.
  answer("templates:folder", async (_, kind) =>
    fileTypeOf(kind)
      ? platform.system.openFolder(await userTemplatesDir(kind))
      : `Không có loại tài liệu "${kind}".`,
  );
  answer("sheets:sidecar-missing", () => sidecarMissing());
}
