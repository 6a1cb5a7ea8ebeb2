import { errorMessage } from "../../../main/common/loose-values.ts";
import type { AppStore } from "../../store/index.ts";
import { KeptMap, keptFor } from "./kept.ts";
import { sameUser } from "./same-user.ts";

type Row = { readonly name: string } | { readonly id: number };
const keyOf = (row: Row) => ("id" in row ? row.id : row.name);

/** What a form sends, and the list in which that stands once it has arrived. */
export interface Sending<T extends Row> {
  readonly thing: string;
  /** The list as it was read last; undefined when it could not be read yet. */
  readonly known: readonly T[] | undefined;
  load(): Promise<readonly T[]>;
  isIt(row: T): boolean;
  send(): Promise<unknown>;
  /** Hears of a failure before the list is looked at, which can take as long again. */
  onFailure(reason: string): void;
}

/** What was sent and not confirmed, with the keys of its list from before. */
interface Doubt {
  readonly thing: string;
  readonly before: readonly (string | number)[];
}

/**
 * Sends what forms hold, once. When no answer comes, the server may have it all the same: so the list is looked at then,
 * and again before the same thing is sent another time.
 */
export class Sendings extends KeptMap<string, Doubt> {
  readonly #running = new Map<string, Promise<string | undefined>>();
  /** The keys in each form's list before its last sending. */
  readonly #listed = new Map<string, string>();

  /** Gives the reason when it has not arrived, for all that is known. */
  send<T extends Row>(form: string, sending: Sending<T>): Promise<string | undefined> {
    const key = `${form} ${sending.thing}`;
    // Whoever has left the form and come back may press again.
    const running = this.#running.get(key);
    if (running) return running;
    const sent = this.#send(form, sending)
      .then(() => undefined, errorMessage)
      .finally(() => this.#running.delete(key));
    this.#running.set(key, sent);
    return sent;
  }

  async #send<T extends Row>(form: string, sending: Sending<T>): Promise<void> {
    const { thing, load, isIt, send } = sending;
    const doubt = this.all().get(form);
    const isDoubted = doubt?.thing === thing;
    const before = isDoubted ? doubt.before : await this.#keysNow(form, sending);
    const hasArrived = async () =>
      (await load()).some(row => !before.includes(keyOf(row)) && isIt(row));

    if (!isDoubted || !(await hasArrived())) {
      this.set(form, { thing, before });
      this.#listed.set(form, String(before));
      await send().catch(async failure => {
        sending.onFailure(errorMessage(failure));
        if (!(await hasArrived().catch(() => false))) throw failure;
      });
    }
    this.forget(form);
  }

  /** What is sent from now on is new, whatever was sent before. */
  forget(form: string): void {
    this.keepOnly((_, name) => name !== form);
  }

  /** A list that is as before the last sending may lack that: then the same words would seem to have arrived. */
  async #keysNow<T extends Row>(form: string, { known, load }: Sending<T>) {
    const keys = known?.map(keyOf);
    return keys && String(keys) !== this.#listed.get(form) ? keys : (await load()).map(keyOf);
  }
}

/** Those of the signed-in user. */
export const sendingsOf = keptFor("sent", () => new Sendings());

/** Sends for the signed-in user alone. */
export function sendOnce<T extends Row>(
  store: AppStore,
  form: string,
  sending: Sending<T>,
): Promise<string | undefined> {
  const requireUser = sameUser(store);
  return sendingsOf(store).send(form, {
    ...sending,
    async send() {
      requireUser();
      await sending.send();
    },
  });
}
