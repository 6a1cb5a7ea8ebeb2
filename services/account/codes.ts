import { randomInt } from "node:crypto";
import { Refusal } from "./json-server.ts";

const MAX_WRONG_TRIES = 5;

/** How long a code can be used. */
export const CODE_SECONDS = 300;

/** Six-digit codes that are sent to somebody and come back once. */
export class Codes<T> {
  readonly #waiting = new Map<string, { code: string; value: T; until: number; wrong: number }>();

  /** Makes the code for a name; an earlier one for it no longer counts. */
  issue(name: string, value: T): string {
    const code = String(randomInt(1_000_000)).padStart(6, "0");
    this.#waiting.set(name, { code, value, until: Date.now() + CODE_SECONDS * 1000, wrong: 0 });
    return code;
  }

  /** Gives what was kept with the code and forgets it, or refuses. */
  redeem(name: string, code: unknown): T {
    const waiting = this.#waiting.get(name);
    if (waiting && waiting.until > Date.now() && waiting.code !== code) {
      if (++waiting.wrong >= MAX_WRONG_TRIES) this.#waiting.delete(name);
      throw new Refusal(400, "ma_sai", "Mã không đúng.");
    }
    return this.take(name);
  }

  /** Like `redeem`, for somebody who has shown another proof. */
  take(name: string): T {
    const waiting = this.#waiting.get(name);
    this.#waiting.delete(name);
    if (waiting && waiting.until > Date.now()) return waiting.value;
    throw new Refusal(400, "ma_het_han", "Mã đã hết hạn. Hãy xin mã mới.");
  }
}
