import { platform } from "../../../platform/current.ts";
import { driveSiteUrl } from "../../shell/brand.ts";
import { readSession } from "../../shell/session.ts";
import { DriveError } from "./client/errors.ts";
import { createDriveClient, type DriveClient } from "./client/index.ts";
import {
  DRIVE_PARTITION,
  type DriveSession,
  exchangeDriveTicket,
  type NotReadyReason,
} from "./sign-in.ts";

/** Nobody is signed in at the Drive site. */
export class NotReadyError extends DriveError {
  readonly reason: NotReadyReason;
  constructor(message: string, reason: NotReadyReason) {
    super(message, 403);
    this.reason = reason;
  }
}

/** A signed-in user and the client that speaks for them. */
export interface SignedInDrive {
  readonly session: DriveSession & { san: true };
  readonly client: DriveClient;
  /** The account's token that the session was made with. */
  readonly token: string;
}

let current: SignedInDrive | undefined;
let signingIn:
  | { readonly token: string | undefined; readonly done: Promise<DriveSession> }
  | undefined;

/** The Drive of the account that is signed in now, when it has been entered already. */
export function signedInDrive(): SignedInDrive | undefined {
  if (current && current.token !== readSession()?.accessToken) current = undefined;
  return current;
}

/** Enters the Drive site when that has not happened yet, or anew when forced. Calls at one time share one entry. */
export function ensureDriveSession(force = false): Promise<DriveSession> {
  const ready = signedInDrive();
  if (ready && !force) return Promise.resolve(ready.session);
  const account = readSession();
  const token = account?.accessToken;
  if (signingIn && signingIn.token === token) return signingIn.done;
  const done = exchangeDriveTicket(account).then(session => {
    if (signingIn?.done === done) signingIn = undefined;
    if (session.san && token) current = { session, token, client: clientFor(session.csrf) };
    else if (current?.token === token) current = undefined;
    return session;
  });
  signingIn = { token, done };
  return done;
}

function clientFor(csrf: string): DriveClient {
  const partition = platform.partitions.byName(DRIVE_PARTITION);
  return createDriveClient({
    site: driveSiteUrl(),
    fetch: (address, init) =>
      partition.fetch(address, {
        ...init,
        headers: {
          ...(init.headers as Record<string, string>),
          ...(csrf ? { "X-Frappe-CSRF-Token": csrf } : {}),
        },
      }),
  });
}

async function requireDrive(force = false): Promise<SignedInDrive> {
  const session = await ensureDriveSession(force);
  if (!session.san) throw new NotReadyError(session.thongDiep, session.lyDo);
  const drive = signedInDrive();
  if (!drive) throw new DriveError("Drive chưa sẵn", 403);
  return drive;
}

/**
 * Runs work on the user's Drive. When the site refuses the session (401, 403), signs in again and runs the work
 * once more, so the work must bear being repeated.
 */
export async function withDrive<T>(work: (client: DriveClient) => Promise<T>): Promise<T> {
  const drive = await requireDrive();
  try {
    return await work(drive.client);
  } catch (error) {
    const { status } = error as { status?: unknown };
    if (status !== 401 && status !== 403) throw error;
    // Another call may have signed in again meanwhile.
    const renewed = signedInDrive();
    const again = renewed && renewed !== drive ? renewed : await requireDrive(true);
    return work(again.client);
  }
}
