/** What a user is asked before she leaves, by closing the window or by quitting, and what she is told when she is back. */
import { keepLeftWork } from "../common/documents/index.ts";
import { shell } from "../common/shell/state.ts";
import { isUploading, mayLeaveUploads, tellOfLeftUploads } from "../work/drive/index.ts";

/** Whether there is anything to ask about. */
export function hasUnfinished(): boolean {
  return shell.tabs?.hasDocTabs() === true || isUploading();
}

/** Whether the documents may close and the files on their way to Drive may stay behind. */
export async function mayLeave(quitting: boolean): Promise<boolean> {
  return (await shell.tabs?.confirmCloseAll(quitting)) !== false && mayLeaveUploads();
}

/** For whoever has just signed in, or is signed in at the start: nothing that stayed behind is lost without a word. */
export function tellOfLeft(): void {
  void tellOfLeftUploads();
  void keepLeftWork();
}
