import type { PublicSession } from "../../../bridge/records/account.ts";
import { deleteNotesConnection } from "../../work/notes-connection.ts";
import { deleteSession, readAccountSession } from "../session.ts";
import { accountFetch } from "./account-fetch.ts";
import { writeProviderKey } from "./ai-settings.ts";
import { deviceKeyPath } from "./device-key.ts";
import { publicSession } from "./make-session.ts";

/** For each of the two farewells: a silent server keeps nobody waiting longer. */
const FAREWELL_MS = 4000;

/** Forgets the account on this device, then tells the server. No failure keeps the user signed in. */
export async function signOut(): Promise<PublicSession> {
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

/** Removes all that opens the account from this device: the next person to sign in may be another one. */
export function forgetAccount(): void {
  for (const forget of [writeProviderKey, deleteNotesConnection, deleteSession]) {
    try {
      forget();
    } catch (error) {
      console.warn("[tavri] something of the account stayed on this device:", error);
    }
  }
}
