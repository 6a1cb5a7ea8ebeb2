import type { BlockRange } from "../../../../bridge/records/cowork-room.ts";

/** Somebody else in the room, and what they have selected, in the page's own coordinates. */
export interface Person {
  readonly name: string;
  readonly selection: BlockRange;
}

/** A room tells neither who is there nor who has left: everybody calls out now and then, and says goodbye. */
export const CALL_EVERY_MS = 5000;
const GONE_AFTER_MS = 3 * CALL_EVERY_MS;

/** Who has been heard lately. */
export class Presence {
  readonly #heard = new Map<string, Person & { at: number }>();

  get people(): Person[] {
    return [...this.#heard.values()].map(({ name, selection }) => ({ name, selection }));
  }

  /** No selection is a goodbye. True for a newcomer, who knows nobody yet. */
  hear(name: string, selection: BlockRange | null): boolean {
    const isNew = !this.#heard.has(name);
    if (selection) this.#heard.set(name, { name, selection, at: Date.now() });
    else this.#heard.delete(name);
    return isNew && selection !== null;
  }

  forgetSilent(): void {
    for (const { name, at } of this.#heard.values()) {
      if (Date.now() - at > GONE_AFTER_MS) this.#heard.delete(name);
    }
  }
}
