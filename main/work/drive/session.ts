import { platform } from "../../../platform/current.ts";
import { driveSiteUrl } from "../../common/brand.ts";
import { readSession } from "../../common/session.ts";
import { DriveError } from "./client/errors.ts";
import { createDriveClient, type DriveClient } from "./client/index.ts";
import { text } from "./notices.ts";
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

/** Whether Drive does not let the user do something that others may. */
export const isRefused = (error: unknown): boolean =>
  error instanceof DriveError && error.status === 403 && !(error instanceof NotReadyError);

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
  const hasMoved = current?.client.site !== driveSiteUrl();
  if (hasMoved || current?.token !== readSession()?.accessToken) current = undefined;
  return current;
}

/** Enters the Drive site when that has not happened yet, or anew when forced. Calls at one time share one entry. */
export function ensureDriveSession(force = false): Promise<DriveSession> {
  const ready = signedInDrive();
  if (ready && !force) return Promise.resolve(ready.session);
  const account = readSession();
  const token = account?.accessToken;
  if (signingIn && signingIn.token === token) return signingIn.done;
  const done = exchangeDriveTicket(account)
    .then(session => {
      if (session.san && token) {
        current = { session, token, client: clientFor(session.csrf, token) };
      } else if (current?.token === token) current = undefined;
      return session;
    })
    .finally(() => {
      if (signingIn?.done === done) signingIn = undefined;
    });
  signingIn = { token, done };
  return done;
}

function clientFor(csrf: string, token: string): DriveClient {
  const partition = platform.partitions.byName(DRIVE_PARTITION);
  return createDriveClient({
    site: driveSiteUrl(),
    fetch: async (address, init) => {
      // The cookies belong to whoever signed in last: work that began before must not go on in that name.
      if (readSession()?.accessToken !== token) throw new DriveError("Drive chưa sẵn", 401);
      return partition.fetch(address, {
        ...init,
        headers: {
          ...(init.headers as Record<string, string>),
          ...(csrf ? { "X-Frappe-CSRF-Token": csrf } : {}),
        },
      });
    },
  });
}

async function requireDrive(owner: string | undefined, force = false): Promise<SignedInDrive> {
  const session = await ensureDriveSession(force);
  if (!session.san) throw new NotReadyError(session.thongDiep, session.lyDo);
  const drive = signedInDrive();
  if (!drive) throw new DriveError("Drive chưa sẵn", 403);
  // Somebody else may have signed in while this waited.
  const { user } = session;
  if (drive.session.user !== (owner ?? user)) {
    throw new DriveError(text("otherUser", { user: owner ?? user }), 403);
  }
  return drive;
}

/**
 * Runs work on the user's Drive. When the site refuses the session (401, 403), signs in again and runs the work
 * once more, so the work must bear being repeated. It fails when somebody else has signed in meanwhile, and with an
 * owner whenever that is not the user: what one has begun or edited is never written in another's name.
 */
export async function withDrive<T>(
  work: (client: DriveClient, user: string) => Promise<T>,
  owner?: string,
): Promise<T> {
  const drive = await requireDrive(owner);
  try {
    return await work(drive.client, drive.session.user);
  } catch (error) {
    const { status } = error as { status?: unknown };
    if (status !== 401 && status !== 403) throw error;
    // Another call may have signed in again meanwhile.
    const again = await requireDrive(drive.session.user, signedInDrive() === drive);
    return work(again.client, again.session.user);
  }
}
