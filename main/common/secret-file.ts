import { readFileSync, rmSync } from "node:fs";
import { platform } from "../../platform/current.ts";
import { writeFileAtomicSync } from "./atomic-write.ts";

/**
 * A small record of the per-user folder that only the system's secure storage can open. It is read anew at each
 * use. Without secure storage it lives in memory until the process ends; nothing is written in plain form.
 */
export class SecretRecord<T> {
  readonly #path: () => string;
  readonly #read: (value: unknown) => T | null;
  #unstored: T | null = null;

  /** `read` makes the record from what the file holds, or null when that is none. */
  constructor(path: () => string, read: (value: unknown) => T | null) {
    this.#path = path;
    this.#read = read;
  }

  read(): T | null {
    if (this.#unstored) return this.#unstored;
    try {
      return this.#read(JSON.parse(opened(readFileSync(this.#path()))));
    } catch {
      return null;
    }
  }

  write(value: T): void {
    if (!platform.secrets.available()) {
      // An older record left on the disk would come back at the next start.
      this.remove();
      this.#unstored = value;
      return;
    }
    writeFileAtomicSync(this.#path(), platform.secrets.encrypt(JSON.stringify(value)), 0o600);
    this.#unstored = null;
  }

  remove(): void {
    this.#unstored = null;
    rmSync(this.#path(), { force: true });
  }
}

/** Files of earlier versions hold the plain text. */
function opened(bytes: Buffer): string {
  try {
    return platform.secrets.decrypt(bytes);
  } catch {
    return bytes.toString("utf8");
  }
}
