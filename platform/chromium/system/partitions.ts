/*
 * Keeps a cookie jar for each partition and makes HTTP requests with it. ChromiumPartitions gives
 * the same ChromiumPartition for a name each time, and a partition reads its jar from its folder
 * at the first request. Redirects are followed here, one step at a time, so that cookies are added
 * and taken at each step. A changed jar is written back encrypted, if the secret store is
 * available.
 */
import { mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { Partition, Partitions, PermissionRule, SecretStore } from "../../index.ts";
import { Emitter } from "../../signal.ts";
import { CookieJar } from "./cookies.ts";

const redirects = new Set([301, 302, 303, 307, 308]);
/**
 * The hops count from 0, so twenty redirects are followed and the twenty-first throws.
 */
const longestChain = 20;

/** Storage for the sites that the main process talks to, apart by name. */
export class ChromiumPartitions implements Partitions {
  readonly created = new Emitter<Partition>();
  readonly default: ChromiumPartition;
  #named = new Map<string, ChromiumPartition>();
  #folder: string;
  #secrets: SecretStore;
  #userAgent: string;

  constructor(userData: string, userAgent: string, secrets: SecretStore) {
    this.#folder = join(userData, "partitions");
    this.#secrets = secrets;
    this.#userAgent = userAgent;
    // Comes last because #make reads the fields above. The default partition is not among the
    // named ones, and `created` does not tell of it.
    this.default = this.#make("");
  }

  byName(name: string): ChromiumPartition {
    if (!name) return this.default;
    const known = this.#named.get(name);
    if (known) return known;
    const partition = this.#make(name);
    // Stored before the event: a listener that asks for the same name gets this partition instead
    // of making another.
    this.#named.set(name, partition);
    this.created.emit(partition);
    return partition;
  }

  #make(name: string): ChromiumPartition {
    // "persist:a" becomes "persist%3Aa", since Windows takes no colon in a folder's name. The
    // empty name gives "default".
    const folder = join(this.#folder, encodeURIComponent(name) || "default");
    return new ChromiumPartition(name, folder, this.#userAgent, this.#secrets);
  }
}

export class ChromiumPartition implements Partition {
  readonly name: string;
  readonly storagePath: string;
  userAgent: string;
  /** The browser has no dictionary of Vietnamese; its spell checking is off. */
  readonly spellChecker = { languages: () => [], use: () => {}, disable: () => {} };
  #secrets: SecretStore;
  /**
   * Everything is refused until a rule is set.
   */
  #rule: PermissionRule = () => false;
  #jar: CookieJar | undefined;

  constructor(name: string, storagePath: string, userAgent: string, secrets: SecretStore) {
    this.name = name;
    this.storagePath = storagePath;
    this.userAgent = userAgent;
    this.#secrets = secrets;
  }

  setPermissionRule(rule: PermissionRule): void {
    this.#rule = rule;
  }

  allows(...asked: Parameters<PermissionRule>): boolean {
    return this.#rule(...asked);
  }

  async fetch(address: string, init: RequestInit = {}): Promise<Response> {
    let url = new URL(address);
    for (let hop = 0; ; hop++) {
      const reply = await this.#send(url, init);
      const location = redirects.has(reply.status) && reply.headers.get("location");
      // With "manual" the caller gets the redirect itself; with "error" the fetch in #send has
      // already rejected.
      if (!location || (init.redirect ?? "follow") !== "follow") return reply;
      if (hop === longestChain) throw new TypeError("The server redirects without an end.");
      // A location may be relative: "/me" is resolved against the address of this step, not the
      // first one.
      const to = new URL(location, url);
      // `init` is replaced, so an Authorization header once dropped stays away, even if the chain
      // returns to its first origin.
      init = followed(init, reply.status, to.origin === url.origin);
      url = to;
    }
  }

  /** One step of a request: each reply may set cookies, also one that only leads on. */
  async #send(url: URL, init: RequestInit): Promise<Response> {
    const headers = new Headers(init.headers);
    const cookies = this.#cookies().header(url);
    if (cookies) headers.set("Cookie", cookies);
    if (!headers.has("User-Agent")) headers.set("User-Agent", this.userAgent);
    // Never "follow": fetch would then go through the chain alone, and cookies set on the way
    // would be missed.
    const redirect = init.redirect === "error" ? "error" : "manual";
    const reply = await fetch(url, { ...init, headers, redirect });
    if (this.#cookies().take(url, reply.headers.getSetCookie())) this.#keep();
    return reply;
  }

  #cookies(): CookieJar {
    this.#jar ??= this.#read();
    return this.#jar;
  }

  get #file(): string {
    return join(this.storagePath, "cookies");
  }

  #read(): CookieJar {
    try {
      return new CookieJar(JSON.parse(this.#secrets.decrypt(readFileSync(this.#file))));
    } catch {
      // None yet, or another key: the sites ask for a new sign-in.
      return new CookieJar();
    }
  }

  /** Cookies are keys to an account: without secure storage they last as long as this process. */
  #keep(): void {
    if (!this.#secrets.available()) return;
    mkdirSync(dirname(this.#file), { recursive: true, mode: 0o700 });
    // Written beside the old file and then renamed over it, so a process that stops halfway leaves
    // the old cookies whole.
    const temporary = `${this.#file}.new`;
    writeFileSync(temporary, this.#secrets.encrypt(JSON.stringify(this.#jar)), { mode: 0o600 });
    renameSync(temporary, this.#file);
  }
}

/** What a browser sends when a reply leads elsewhere. */
function followed(init: RequestInit, status: number, sameOrigin: boolean): RequestInit {
  const headers = new Headers(init.headers);
  if (!sameOrigin) headers.delete("Authorization");
  const method = init.method?.toUpperCase() ?? "GET";
  // 303 turns all but HEAD into GET, 301 and 302 only POST. A PUT answered with 302 stays a PUT,
  // and 307 and 308 keep method and body.
  if (status === 303 ? method === "HEAD" : status > 303 || method !== "POST") {
    return { ...init, headers };
  }
  for (const name of ["Content-Type", "Content-Length"]) headers.delete(name);
  return { ...init, headers, method: "GET", body: undefined };
}
