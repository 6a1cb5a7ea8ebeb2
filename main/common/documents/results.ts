import { platform } from "../../../platform/current.ts";

/** Whether the user waits for what she asked for at that time: she has pressed neither key nor mouse since. */
export const isAwaited = (askedAt: number): boolean => platform.pages.lastPress() <= askedAt;

/** Shows a new file in its folder. Who has gone on with something else learns of it from the document alone. */
export function showResult(path: string, askedAt: number): void {
  if (isAwaited(askedAt)) platform.system.showInFolder(path);
}
