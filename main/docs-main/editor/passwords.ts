/** A change of password that no save has applied yet; a null password removes it. */
interface PasswordIntent {
  readonly password: string | null;
  readonly revision: number;
}

/** Taken when a save begins. */
export interface SavePasswordPlan {
  /** What the written file must carry. */
  readonly password: string | null;
  /** Null for a document without a path. */
  readonly sourcePath: string | null;
  readonly intentRevision: number | undefined;
}

let newestRevision = 0;

export function currentIntentRevision(): number {
  return newestRevision;
}

/** The passwords of one page's documents. They live in memory alone, and end with the page. */
export class DocumentPasswords {
  readonly #inForce = new Map<string | null, string | null>();
  readonly #intents = new Map<string | null, PasswordIntent>();

  /** The password of the file on the disk; null for a plain one. */
  inForce(path: string | null): string | null {
    return this.#inForce.get(path) ?? null;
  }

  remember(path: string, password: string | null): void {
    this.#inForce.set(path, password);
  }

  setIntent(path: string | null, password: string | null): void {
    this.#intents.set(path, { password, revision: ++newestRevision });
  }

  discardIntents(upToRevision: number): void {
    for (const [path, { revision }] of this.#intents) {
      if (revision <= upToRevision) this.#intents.delete(path);
    }
  }

  plan(sourcePath: string | null): SavePasswordPlan {
    const intent = this.#intents.get(sourcePath);
    const password = intent ? intent.password : this.inForce(sourcePath);
    return { password, sourcePath, intentRevision: intent?.revision };
  }

  /** After a save. True when an intent came while it ran: that one follows the document, and waits for the next. */
  reconcile(
    { password, sourcePath, intentRevision }: SavePasswordPlan,
    savedPath: string,
  ): boolean {
    const intent = this.#intents.get(sourcePath);
    this.remember(savedPath, password);
    this.#intents.delete(sourcePath);
    this.#intents.delete(savedPath);
    if (intent && intent.revision !== intentRevision) this.#intents.set(savedPath, intent);
    return this.#intents.has(savedPath);
  }
}
