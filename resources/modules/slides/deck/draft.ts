/** Text that is being typed. It goes to the host as it grows, and is one step of undo in the end. */
import type { TypedIn } from "../../../../bridge/records/slides.ts";
import { tavri } from "../tavri.ts";
import { afterChanges, inTurn } from "./changes.ts";
import { deck } from "./state.ts";

const SEND_AFTER_MS = 300;

let current: Draft | undefined;

export class Draft {
  readonly #send: () => Promise<unknown>;
  readonly #ended: () => void;
  readonly #place: () => TypedIn | undefined;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #isBegun = false;

  /** Ends the draft before it. `send` takes what it needs at once, and then waits its turn. */
  constructor(
    send: () => Promise<unknown>,
    ended = () => {},
    place: () => TypedIn | undefined = () => undefined,
  ) {
    current?.end();
    current = this;
    this.#send = send;
    this.#ended = ended;
    this.#place = place;
  }

  /** Where something was typed. */
  get place(): TypedIn | undefined {
    return this.#isBegun ? this.#place() : undefined;
  }

  get isUnsent(): boolean {
    return this.#timer !== undefined;
  }

  changed(): void {
    if (!this.#isBegun) void inTurn(tavri.history.beginBatch);
    this.#isBegun = true;
    this.#timer ??= setTimeout(() => this.flush(), SEND_AFTER_MS);
    if (!deck.now.isDirty) deck.set({ isDirty: true });
  }

  flush(): void {
    if (!this.isUnsent) return;
    clearTimeout(this.#timer);
    this.#timer = undefined;
    // The page tells of a failure that nobody catches.
    void this.#send();
  }

  /** Makes a step of undo of what was typed so far; typing goes on. */
  settle(): void {
    this.flush();
    if (this.#isBegun) void inTurn(tavri.history.endBatch);
    this.#isBegun = false;
  }

  end(): void {
    if (current !== this) return;
    current = undefined;
    this.settle();
    this.#ended();
  }
}

export const isTyping = (): boolean => current !== undefined;

/** Where the user is typing, if anything was typed there. */
export const typedIn = (): TypedIn | undefined => current?.place;

export const hasUnsentDraft = (): boolean => current?.isUnsent ?? false;

/** Resolves when the host has all that was typed; typing goes on. */
export function sendDraft(): Promise<void> {
  current?.flush();
  return afterChanges(() => {});
}

/** Makes a step of undo of what was typed so far; typing goes on. */
export const settleDraft = (): void => current?.settle();

let endings = 0;

/** Grows whenever the user does something after which a text is another one: edits, selects, goes elsewhere. */
export const timesEnded = (): number => endings;

/** Ends the typing, and resolves when the host has all of it. */
export function endDraft(): Promise<void> {
  endings++;
  current?.end();
  return afterChanges(() => {});
}
