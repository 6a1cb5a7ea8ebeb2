/*
 * Holds accounts, sessions and device keys in memory and writes them to one JSON file. `open`
 * loads the file, lookups and changes work on the loaded lists, and `save` writes them all.
 * Starting a session and issuing a key save by themselves; after `add`, `endSession`,
 * `endSessions`, `removeKeys` or an edit to an `Account`, the caller has to. Tokens and keys are
 * stored as unsalted hashes that can be looked up, passwords as salted ones.
 */
import { createHash, randomBytes, scrypt, timingSafeEqual } from "node:crypto";
import { join } from "node:path";
import { promisify } from "node:util";
import { readJsonOrNull, setAsideIfDamaged, writeJsonAtomic } from "../../main/common/json-file.ts";

/**
 * `user` and `email` must be stored in lowercase, because `find` lowercases only what it is asked
 * for.
 */
export interface Account {
  user: string;
  displayName: string;
  email: string;
  school: string | null;
  role?: "admin" | "supervisor" | "teacher" | "student";
  loai: "ca_nhan" | "to_chuc";
  /** Salt and hash. */
  password: string;
  /** The password was made by this server and nobody has chosen another one yet. */
  unclaimed?: true;
  secondFactor?: true;
}

export interface DeviceKey {
  prefix: string;
  may: string;
  taoLuc: string;
}

/**
 * `token` and `key` hold fingerprints; `user` ties an entry to its account by name.
 */
interface Stored {
  accounts: Account[];
  sessions: { token: string; user: string; expiresAt: number }[];
  keys: (DeviceKey & { key: string; user: string })[];
}

const SESSION_DAYS = 30;

const derive = promisify<string, Buffer, number, Buffer>(scrypt);

/** The accounts with their sessions and device keys, kept in one file. No secret in it can be read back. */
export class AccountStore {
  readonly #path: string;
  #stored: Stored = { accounts: [], sessions: [], keys: [] };

  private constructor(path: string) {
    this.#path = path;
  }

  static async open(folder: string): Promise<AccountStore> {
    const store = new AccountStore(join(folder, "accounts.json"));
    await setAsideIfDamaged(store.#path);
    // When the read gives null, the empty lists set by the field stay.
    store.#stored = ((await readJsonOrNull(store.#path)) as Stored | null) ?? store.#stored;
    return store;
  }

  save(): Promise<void> {
    return writeJsonAtomic(this.#path, this.#stored);
  }

  get accounts(): readonly Account[] {
    return this.#stored.accounts;
  }

  /** By user name or e-mail address. */
  find(identity: string): Account | undefined {
    const wanted = identity.trim().toLowerCase();
    return this.accounts.find(({ user, email }) => wanted === user || wanted === email);
  }

  /**
   * Does not look for duplicates; `find` returns the first match, so callers check beforehand.
   */
  add(account: Account): void {
    this.#stored.accounts.push(account);
  }

  /** A new session; its token is known to the caller alone. */
  async startSession(account: Account): Promise<{ token: string; expiresAt: string }> {
    const token = randomBytes(24).toString("base64url");
    const expiresAt = Date.now() + SESSION_DAYS * 86_400_000;
    this.#stored.sessions.push({ token: fingerprint(token), user: account.user, expiresAt });
    await this.save();
    return { token, expiresAt: new Date(expiresAt).toISOString() };
  }

  /**
   * Gives nothing for an unknown token, an expired session or a session whose account is not
   * found.
   */
  session(token: string): { account: Account; expiresAt: number } | undefined {
    const wanted = fingerprint(token);
    const session = this.#stored.sessions.find(({ token }) => token === wanted);
    const account = session && this.find(session.user);
    return account && session.expiresAt > Date.now()
      ? { account, expiresAt: session.expiresAt }
      : undefined;
  }

  /** Ends the sessions of an account, all or all but one. */
  endSessions({ user }: Account, except?: string): void {
    // Without `except` this is undefined, which equals no stored token, so all the user's sessions
    // go.
    const kept = except && fingerprint(except);
    this.#stored.sessions = this.#stored.sessions.filter(
      session => session.user !== user || session.token === kept,
    );
  }

  endSession(token: string): void {
    const ended = fingerprint(token);
    this.#stored.sessions = this.#stored.sessions.filter(({ token }) => token !== ended);
  }

  /** A new key for a device; the one it had before no longer counts. */
  async issueKey({ user }: Account, may: string): Promise<DeviceKey & { key: string }> {
    this.removeKeys(user, key => key.may === may);
    const prefix = randomBytes(4).toString("hex");
    const key = `kv-${prefix}_${randomBytes(24).toString("base64url")}`;
    const device = { prefix, may, taoLuc: new Date().toISOString() };
    // Only the fingerprint is kept, so the returned `key` is the one chance to see the whole key.
    this.#stored.keys.push({ ...device, user, key: fingerprint(key) });
    await this.save();
    return { ...device, key };
  }

  /**
   * Copies three fields, so that the fingerprint and the user stay out of replies.
   */
  keysOf({ user }: Account): DeviceKey[] {
    return this.#stored.keys
      .filter(key => key.user === user)
      .map(({ prefix, may, taoLuc }) => ({ prefix, may, taoLuc }));
  }

  /** Tells how many keys were removed. */
  removeKeys(user: string, which: (key: DeviceKey) => boolean): number {
    const before = this.#stored.keys.length;
    // Other users' keys stay whatever `which` says, so a caller can match on the device name
    // alone.
    this.#stored.keys = this.#stored.keys.filter(key => key.user !== user || !which(key));
    return before - this.#stored.keys.length;
  }

  keyOwner(key: string): Account | undefined {
    const wanted = fingerprint(key);
    const found = this.#stored.keys.find(({ key }) => key === wanted);
    return found && this.find(found.user);
  }
}

export async function hashPassword(password: string): Promise<string> {
  // A new salt each time makes equal passwords hash differently.
  const salt = randomBytes(16);
  return `${salt.toString("hex")}:${(await derive(password, salt, 32)).toString("hex")}`;
}

/**
 * The length 32 must match `hashPassword`, as `timingSafeEqual` throws when the lengths differ.
 */
export async function isPassword(password: string, stored: string): Promise<boolean> {
  const [salt = "", hash = ""] = stored.split(":");
  return timingSafeEqual(
    await derive(password, Buffer.from(salt, "hex"), 32),
    Buffer.from(hash, "hex"),
  );
}

/**
 * No salt, so the same token gives the same text and can be searched for; that suits long random
 * secrets, not passwords.
 */
function fingerprint(secret: string): string {
  return createHash("sha256").update(secret).digest("hex");
}
