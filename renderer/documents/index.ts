/** Documents on the page: their home, the place of the open one, and the pictures of file types. */
export { CoveringDialog, useCoverDocuments } from "./covering-dialog.tsx";
export { DocumentsHome } from "./documents-home.tsx";
export { FileIcon, FolderIcon } from "./file-icon.tsx";
export { newFileKinds } from "./kinds.ts";
export { oneAtATime } from "./one-at-a-time.ts";
export { openZundaTab } from "./open-zunda-tab.ts";
export { clockText, libraryDateLabel } from "./times.ts";
export { turnToTab, useDocTabs, visibleDocTabs } from "./use-doc-tabs.ts";
export { ZundaPane } from "./zunda-pane.tsx";
