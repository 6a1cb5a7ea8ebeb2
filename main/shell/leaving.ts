/** What a user is asked before she leaves, by closing the window, by quitting or by signing out. */
import { shell } from "../common/shell/state.ts";
import { isUploading, mayLeaveUploads } from "../work/drive/index.ts";

/** Whether there is anything to ask about. */
export function hasUnfinished(): boolean {
  return shell.tabs?.hasDocTabs() === true || isUploading();
}

/** Whether the documents may close and the files on their way to Drive may stay behind. */
export async function mayLeave(quitting: boolean): Promise<boolean> {
  return (await shell.tabs?.confirmCloseAll(quitting)) !== false && mayLeaveUploads();
}
