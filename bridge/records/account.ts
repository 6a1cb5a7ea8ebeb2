/**
 * Types the account requests of the bridge and their replies. Login, the second step of login and
 * the check of a registration all end in a `LoginResult`, whose `status` tells whether there is a
 * session, a challenge still to answer, or an error. A login with a second step runs from
 * "auth:login" through the "mfa" reply to "auth:loginMfa".
 */
export type AccountMode = "personal" | "org";
export type AccountType = "ca_nhan" | "to_chuc";
export type SessionKind = "korvo-session" | "demo";

/** The account as pages see it. Never holds the token. */
export interface PublicSession {
  /**
   * Needed even though this is a session: "auth:logout" also answers with this record, not with
   * null.
   */
  loggedIn: boolean;
  siteUrl: string;
  user: string;
  fullName: string;
  email: string | null;
  school: string | null;
  mode: AccountMode;
  /**
   * Present as true or left out; there is no false to test for.
   */
  modeDowngraded?: true;
  roleLabel: string;
  loai?: AccountType;
  kind: SessionKind | null;
  /** Only when a lapsed session has just been removed. */
  expired?: true;
}

export interface AccountError {
  status: "error";
  code: string;
  message: string;
}
/**
 * `auth` can be read only once `status` has been narrowed to "ok"; an "mfa" reply carries no
 * session.
 */
export type LoginResult =
  { status: "ok"; auth: PublicSession } | { status: "mfa"; challenge: string } | AccountError;
export type AccountReply = { status: "ok"; message?: string } | AccountError;
export type RegisterReply = { status: "sent"; email: string; hanGiay: number } | AccountError;
/**
 * `prefix` is also the name of the argument by which "auth:revokeKey" picks a key.
 */
export type MintKeyReply = { status: "ok"; prefix: string; soDuVnd: number } | AccountError;

/**
 * Merges into the `Requests` interface at compile time only. Declaring one of these channels again
 * elsewhere with another type would not compile.
 */
declare module "../define.ts" {
  interface Requests {
    "auth:status": () => PublicSession;
    "auth:login": (login: { username: string; password: string; mode: AccountMode }) => LoginResult;
    "auth:loginMfa": (login: {
      /**
       * Comes from the "mfa" reply to "auth:login".
       */
      challenge: string;
      /** One of the two codes. */
      code?: string;
      recoveryCode?: string;
      /**
       * Passed again, because the "mfa" reply carries the challenge but not the mode.
       */
      mode: AccountMode;
    }) => LoginResult;
    "auth:changePassword": (change: {
      currentPassword: string;
      newPassword: string;
    }) => AccountReply;
    "auth:forgot": (account: { danhTinh: string }) => AccountReply;
    "auth:resetPassword": (reset: {
      danhTinh: string;
      code: string;
      newPassword: string;
    }) => AccountReply;
    "auth:emailStart": (change: { email: string }) => AccountReply;
    "auth:emailVerify": (change: { email: string; code: string }) => AccountReply;
    "auth:register": (account: {
      username: string;
      displayName: string;
      email: string;
      password: string;
    }) => RegisterReply;
    "auth:registerVerify": (account: {
      email: string;
      code: string;
      /**
       * Needed here because a successful check answers with a session, as a login does.
       */
      mode: AccountMode;
    }) => LoginResult;
    "auth:me": () => PublicSession | null;
    "auth:mintKey": () => MintKeyReply;
    "auth:revokeKey": (prefix: string) => AccountReply;
    "auth:deviceName": () => string;
    "auth:keyStatus": () => unknown;
    "auth:demo": (options?: { fullName?: string; roleLabel?: string }) => PublicSession;
    "auth:logout": () => PublicSession;
  }
}
