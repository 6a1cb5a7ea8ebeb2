/** What the hosts of all kinds of document share. */
export { askForOwnPath, askForPath, hasExtension } from "./ask-for-path.ts";
export { FileGuard } from "./file-guard.ts";
export { hostedLate } from "./late-host.ts";
export { documentText } from "./messages.ts";
export { PageReply } from "./page-reply.ts";
export {
  confirmOverwrite,
  confirmRestore,
  confirmUnsavedClose,
  type RecoveryChoice,
  warnBefore,
} from "./questions.ts";
export { RecentPaths } from "./recent-paths.ts";
export { hasUnsavedWork, RecoveryCopies, recoveryCopiesOf } from "./recovery-copies.ts";
export { isAwaited, showResult } from "./results.ts";
export { isInRoom, watchRooms } from "./rooms.ts";
export {
  badPlaceText,
  moveToDrive,
  offerToDrive,
  pathInPlace,
  saveToPlace,
} from "./save-places.ts";
export { isOpenDraft, keepLeftWork, UnsavedWork } from "./unsaved-work.ts";
export { type DocumentView, DocumentViews, dialogParent, madeFor } from "./views.ts";
