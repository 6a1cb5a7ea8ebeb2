import type { PublicSession } from "../../../bridge/records/account.ts";
import {
  type AccountSession,
  accountOf,
  deleteSession,
  readAccountSession,
  readSession,
} from "../../common/session.ts";
import { shell } from "../../common/shell/state.ts";
import {
  isCopyBusy,
  isUploading,
  mayLeaveUploads,
  releaseAllDriveLocks,
} from "../../work/drive/index.ts";
import { deleteNotesConnection } from "../../work/rilla/connection.ts";
import { endMeetings, hasMeeting } from "../meeting/windows.ts";
import { accountFetch } from "./account-fetch.ts";
import { writeProviderKey } from "./ai-settings.ts";
import { deviceKeyPath } from "./device-key.ts";
import { publicSession } from "./make-session.ts";

/** For each of the two farewells: a silent server keeps nobody waiting longer. */
const FAREWELL_MS = 4000;

/** Whose documents or meeting were still open when the session ended by itself. */
let leftOpenBy: string | undefined;

/**
 * Closes the user's documents, forgets the account on this device, then tells the server. Only the user keeps it
 * from happening, by leaving a document open or by waiting for an upload; no failure does.
 */
export async function signOut(): Promise<PublicSession> {
  if ((shell.tabs?.hasDocTabs() || isCopyBusy()) && !(await leaveDocuments())) {
    return publicSession(readSession());
  }
  if (isUploading() && !(await mayLeaveUploads())) return publicSession(readSession());
  endMeetings();
  const session = readAccountSession();
  forgetAccount();
  if (session) {
    const farewell = { token: session.accessToken, timeoutMs: FAREWELL_MS };
    await accountFetch(deviceKeyPath(), { ...farewell, method: "DELETE" }).catch(() => {});
    await accountFetch("/v1/auth/logout", { ...farewell, method: "POST", body: {} }).catch(
      () => {},
    );
  }
  return publicSession(null);
}

/** The next person to sign in may be another one, who should neither find unsaved work nor decide about it. */
async function leaveDocuments(): Promise<boolean> {
  if ((await shell.tabs?.closeAll()) === false) return false;
  // Only the user's own account can send what was just saved, also where its tab has closed before.
  await releaseAllDriveLocks();
  return true;
}

/** Closes the documents and the meeting that another account has left open. False when one of them is to stay. */
export async function makeRoomFor(session: AccountSession): Promise<boolean> {
  const isAnother = leftOpenBy !== undefined && leftOpenBy !== accountOf(session);
  if (isAnother) {
    if (!(await leaveDocuments())) return false;
    endMeetings();
  }
  leftOpenBy = undefined;
  return true;
}

/** Removes all that opens the account from this device: the next person to sign in may be another one. */
export function forgetAccount(): void {
  const session = readSession();
  if (session && (shell.tabs?.hasDocTabs() || hasMeeting())) leftOpenBy = accountOf(session);
  for (const forget of [writeProviderKey, deleteNotesConnection, deleteSession]) {
    try {
      forget();
    } catch (error) {
      console.warn("[tavri] something of the account stayed on this device:", error);
    }
  }
}
