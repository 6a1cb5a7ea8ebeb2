/*
 * Gives the shape of a stored sign-in as types alone; reading and writing it happen elsewhere.
 */
import type { AccountMode, AccountType, SessionKind } from "../../bridge/records/account.ts";

/** The stored sign-in, "auth.bin" in the per-user folder. */
export interface AccountSession {
  siteUrl: string;
  user: string;
  fullName: string;
  email: string | null;
  school: string | null;
  mode: AccountMode;
  /**
   * Set to `true` or left out.
   */
  modeDowngraded?: true;
  roleLabel: string;
  loai?: AccountType;
  kind: SessionKind;
  accessToken: string;
  expiresAt?: number;
}
