/** What a user is asked before she leaves, by closing the window or by quitting, and what she is told when she is back. */
import { keepLeftWork } from "../common/documents/index.ts";
import { shell } from "../common/shell/state.ts";
import {
  isUploading,
  keepCopiesNew,
  mayLeaveUploads,
  tellOfLeftUploads,
} from "../work/drive/index.ts";
import { loadRecentFiles } from "./files/recent-files.ts";

/** Whether there is anything to ask about. */
export function hasUnfinished(): boolean {
  return shell.tabs?.hasDocTabs() === true || isUploading();
}

/** Whether the documents may close and the files on their way to Drive may stay behind. */
export async function mayLeave(quitting: boolean): Promise<boolean> {
  return (await shell.tabs?.confirmCloseAll(quitting)) !== false && mayLeaveUploads();
}

/** For whoever has just signed in, or is signed in at the start: nothing that stayed behind is lost without a word, and what came since is fetched. */
export function tellOfLeft(): void {
  void tellOfLeftUploads();
  keepCopiesNew(() => loadRecentFiles().map(({ path }) => path));
  void keepLeftWork();
}
