import { randomInt } from "node:crypto";
import { Refusal } from "../json-server.ts";

const MAX_WRONG_TRIES = 5;
/** How long wrong tries count, however many codes are asked for meanwhile. */
const PAUSE_MS = 15 * 60_000;

/** How long a code can be used. */
export const CODE_SECONDS = 300;

/** Six-digit codes that are sent to somebody and come back once. */
export class Codes<T> {
  readonly #waiting = new Map<string, { code: string; value: T; until: number; account: string }>();
  readonly #wrong = new Map<string, { count: number; at: number }>();

  /** Makes the code for a name; an earlier one for it no longer counts. Wrong tries go against the account. */
  issue(name: string, value: T, account = name): string {
    const code = String(randomInt(1_000_000)).padStart(6, "0");
    this.#waiting.set(name, { code, value, until: Date.now() + CODE_SECONDS * 1000, account });
    return code;
  }

  /** Gives what was kept with the code and forgets it, or refuses. */
  redeem(name: string, code: unknown): T {
    const waiting = this.#waiting.get(name);
    if (!waiting || waiting.until <= Date.now()) return this.take(name);
    const last = this.#wrong.get(waiting.account);
    const count = last && Date.now() - last.at < PAUSE_MS ? last.count : 0;
    if (count >= MAX_WRONG_TRIES) {
      throw new Refusal(429, "thu_lai_sau", "Sai quá nhiều lần. Hãy thử lại sau 15 phút.");
    }
    if (waiting.code !== code) {
      this.#wrong.set(waiting.account, { count: count + 1, at: Date.now() });
      throw new Refusal(400, "ma_sai", "Mã không đúng.");
    }
    this.#wrong.delete(waiting.account);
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
