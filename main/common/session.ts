import { join } from "node:path";
import type { AccountMode, AccountType, SessionKind } from "../../bridge/records/account.ts";
import { platform } from "../../platform/current.ts";
import { SecretRecord } from "./secret-file.ts";

/** The stored sign-in, "auth.bin" in the per-user folder. */
export interface AccountSession {
  siteUrl: string;
  user: string;
  fullName: string;
  email: string | null;
  school: string | null;
  mode: AccountMode;
  modeDowngraded?: true;
  roleLabel: string;
  loai?: AccountType;
  kind: SessionKind;
  accessToken: string;
  expiresAt?: number;
}

const stored = new SecretRecord<AccountSession>(
  () => join(platform.app.folder("userData"), "auth.bin"),
  value => {
    const session = value as AccountSession | null;
    return typeof session?.accessToken === "string" ? session : null;
  },
);

/** Tells one account from another, whatever its session. */
export const accountOf = ({ user, siteUrl }: AccountSession): string => `${user} ${siteUrl}`;

/** Who is signed in, or null. Read anew at each call, so a sign-in made anywhere is seen everywhere. */
export function readSession(): AccountSession | null {
  return stored.read();
}

/** The session when it is a real account's and not the demo's. */
export function readAccountSession(): AccountSession | null {
  const session = readSession();
  return session?.kind === "korvo-session" && session.accessToken ? session : null;
}

/** Replaces the stored session. */
export function writeSession(session: AccountSession): void {
  stored.write(session);
}

/** Forgets the stored session. A file that cannot be deleted is left to the next try. */
export function deleteSession(): void {
  try {
    stored.remove();
  } catch {}
}

/** Whether this session is still the one in use: replies that arrive after a sign-out change nothing. */
export function isCurrentSession(session: AccountSession): boolean {
  return readSession()?.accessToken === session.accessToken;
}

/** The account that is signed in, if any. */
export function currentAccount(): string | undefined {
  const session = readSession();
  return session ? accountOf(session) : undefined;
}

/**
 * Remembers who is signed in. The function that it gives tells whether that is so still, be it in another session: what
 * one user has begun goes on in nobody else's name.
 */
export function sameAccount(): () => boolean {
  const before = currentAccount();
  return () => currentAccount() === before;
}

/** The headers that the gateway, Drive and other services of the maker know an account by. */
export function authHeaders(session: AccountSession): Record<string, string> {
  return { Authorization: `Bearer ${session.accessToken}`, "X-Korvo-Site": session.siteUrl };
}
