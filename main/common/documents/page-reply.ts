import type { Page } from "../../../platform/index.ts";

/** How long a page has, and what stands for its reply when it stays silent or is gone. */
export interface ReplyLimits<Reply> {
  readonly limitMs: number;
  readonly silent: Reply;
  readonly gone: Reply;
}

/** A round trip to a page: an event asks, and the listener of a one-way channel settles it. */
export class PageReply<Reply> {
  readonly #page: Page;
  readonly #event: string;
  readonly #limits: ReplyLimits<Reply>;
  #waiting: PromiseWithResolvers<Reply> | undefined;

  constructor(page: Page, event: string, limits: ReplyLimits<Reply>) {
    this.#page = page;
    this.#event = event;
    this.#limits = limits;
    page.destroyed.once(() => this.settle(limits.gone));
  }

  /** Whoever asks while a question is open gets the reply to that one. */
  ask(...values: unknown[]): Promise<Reply> {
    if (this.#waiting) return this.#waiting.promise;
    const { limitMs, silent, gone } = this.#limits;
    const waiting = Promise.withResolvers<Reply>();
    this.#waiting = waiting;
    const timer = setTimeout(() => this.settle(silent), limitMs);
    if (!this.#page.send(this.#event, ...values)) this.settle(gone);
    return waiting.promise.finally(() => clearTimeout(timer));
  }

  /** A reply that nobody waits for is ignored. */
  settle(reply: Reply): void {
    this.#waiting?.resolve(reply);
    this.#waiting = undefined;
  }
}
