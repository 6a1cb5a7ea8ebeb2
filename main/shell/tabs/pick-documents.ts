import type { DocumentKind } from "../../../bridge/records/documents.ts";
import type { FileFilter } from "../../../platform/index.ts";
import { allFileTypes, FILE_KIND_BY_EXT, fileTypeOf, kindOfFile } from "../../common/file-types.ts";
import { showOpenDialogRemembered } from "../../common/remembered-dialogs.ts";
import { shell } from "../../common/shell/state.ts";
import { turnTo } from "./bring-forward.ts";
import { openDocument } from "./open-document.ts";

/**
 * Lets the user choose documents, of one kind or of all, and opens them. The last one then shows, from whatever screen
 * this was asked, and has the keyboard. Gives the paths that opened.
 */
export async function pickDocuments(kind?: DocumentKind): Promise<string[]> {
  const { filePaths } = await showOpenDialogRemembered(shell.mainWindow, {
    title: "Mở tài liệu",
    filters: filtersFor(kind),
    multiple: true,
    opens: true,
  });
  const opened = filePaths.filter(path => {
    const kindOfPath = kind ?? kindOfFile(path);
    return kindOfPath !== undefined && openDocument(kindOfPath, path) !== null;
  });
  const active = opened.length ? shell.tabs?.list().find(tab => tab.active) : undefined;
  const page = active && shell.tabs?.pageOf(active.id);
  if (page) turnTo(page);
  else if (filePaths.length) shell.mainWindow?.page.focus();
  return opened;
}

function filtersFor(kind: DocumentKind | undefined): FileFilter[] {
  const chosen = kind && fileTypeOf(kind);
  if (chosen) return [{ name: chosen.name, extensions: chosen.offers }];
  return [
    { name: "Tài liệu Telvo", extensions: [...FILE_KIND_BY_EXT.keys()] },
    ...allFileTypes.map(({ name, offers }) => ({ name, extensions: offers })),
  ];
}
