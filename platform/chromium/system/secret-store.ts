import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { createRequire } from "node:module";
import type { SecretStore } from "../../index.ts";

const cipher = "aes-256-gcm";
/** Begins whatever `encrypt` makes. */
const mark = Buffer.from("tvs1");
const ivLength = 12;
const tagLength = 16;

/** Encrypts with a random key that only the operating system's keyring keeps. */
export class KeyringSecrets implements SecretStore {
  #service: string;
  #key: Buffer | Error | undefined;

  constructor(service: string) {
    this.#service = service;
  }

  available(): boolean {
    try {
      return this.#useKey().length > 0;
    } catch {
      return false;
    }
  }

  encrypt(text: string): Uint8Array {
    const iv = randomBytes(ivLength);
    const sealing = createCipheriv(cipher, this.#useKey(), iv);
    const sealed = Buffer.concat([sealing.update(text, "utf8"), sealing.final()]);
    return Buffer.concat([mark, iv, sealing.getAuthTag(), sealed]);
  }

  decrypt(bytes: Uint8Array): string {
    const all = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
    if (!all.subarray(0, mark.length).equals(mark)) {
      throw new Error("These bytes were not encrypted by this application.");
    }
    const tagAt = mark.length + ivLength;
    const opening = createDecipheriv(cipher, this.#useKey(), all.subarray(mark.length, tagAt));
    opening.setAuthTag(all.subarray(tagAt, tagAt + tagLength));
    const sealed = all.subarray(tagAt + tagLength);
    return Buffer.concat([opening.update(sealed), opening.final()]).toString("utf8");
  }

  /** Asks the keyring once: a locked one asks the user each time, and everything waits for the answer. */
  #useKey(): Buffer {
    this.#key ??= this.#fetchKey();
    if (this.#key instanceof Error) throw this.#key;
    return this.#key;
  }

  #fetchKey(): Buffer | Error {
    try {
      const { Entry } = createRequire(import.meta.url)("@napi-rs/keyring");
      // The kernel's keyring, which would take its place, forgets everything when the computer restarts.
      const entry = new Entry(this.#service, "storage key", { linux: { store: "secret-service" } });
      // Read again after writing: another instance may have stored its key in the same moment.
      if (!entry.getPassword()) entry.setPassword(randomBytes(32).toString("base64"));
      return Buffer.from(entry.getPassword(), "base64");
    } catch (error) {
      return error as Error;
    }
  }
}
