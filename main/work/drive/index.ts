/** The user's Drive: its channels, the bridges for documents and the assistant, and the files open from it. */
export { type AssistantDriveBridge, createAssistantDriveBridge } from "./assistant-bridge.ts";
export { registerDriveIpc } from "./channels.ts";
export { createDriveBridge } from "./document-bridge.ts";
export { earlierFiles, keepInStep } from "./in-step.ts";
export { noteSave } from "./last-save.ts";
export {
  driveEntityOfPath,
  keepOpenFiles,
  releaseAllDriveLocks,
  releaseDriveLock,
  unlockForRoom,
} from "./open-files.ts";
export { newestCopyOf } from "./open-into-cache.ts";
export { keepCopiesNew, leaveOpenFiles, renewCopies, renewCopy } from "./renew-copies.ts";
export { shareForCowork } from "./sharing.ts";
export { saveBackToDrive, sendWaiting } from "./unsent.ts";
export { isUploading, mayLeaveUploads, tellOfLeftUploads } from "./uploads.ts";
export { hasReplaced, isCopyBusy, isNewest, isOnDrive } from "./versions.ts";
