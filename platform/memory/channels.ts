/*
 * Lets a page use a channel only when its own bridge declares it, then passes the call to what the
 * application registered. An asked channel has one handler, whose answer goes back to the page; a
 * told one has an emitter for several listeners and returns nothing. Arguments and answers pass
 * through `structuredClone`, so neither side holds the other's objects, and a value that cannot be
 * cloned throws.
 */
import { membersOf } from "../../bridge/define.ts";
import type { Channels, Page, Unsubscribe } from "../index.ts";
import { Emitter } from "../signal.ts";
import type { MemoryPage } from "./pages.ts";

type Handler = (sender: Page, ...args: never[]) => unknown;

/** Channels whose pages are tests: `ask` and `tell` stand for what a page's script would do. */
export class MemoryChannels implements Channels {
  #handlers = new Map<string, Handler>();
  #listeners = new Map<string, Emitter<{ sender: Page; args: unknown[] }>>();

  handle(channel: string, handler: Handler): void {
    if (this.#handlers.has(channel)) throw new Error(`"${channel}" has a handler already.`);
    this.#handlers.set(channel, handler);
  }
  removeHandler(channel: string): void {
    this.#handlers.delete(channel);
  }
  listen(channel: string, listener: (sender: Page, ...args: never[]) => void): Unsubscribe {
    // The emitter stays in the map after its last listener has left; later ones join it.
    const signal = this.#listeners.get(channel) ?? new Emitter();
    this.#listeners.set(channel, signal);
    return signal.on(({ sender, args }) => listener(sender, ...(args as never[])));
  }

  /** Names of the channels that are answered. */
  answered(): string[] {
    return [...this.#handlers.keys()];
  }
  /** The page asks on a channel. */
  async ask<T = unknown>(page: MemoryPage, channel: string, ...args: unknown[]): Promise<T> {
    this.#check(page, channel);
    const handler = this.#handlers.get(channel);
    if (!handler) throw new Error(`Nothing answers "${channel}".`);
    // Awaited before cloning, because a promise itself cannot be cloned.
    return structuredClone(await handler(page, ...(structuredClone(args) as never[]))) as T;
  }
  /** The page sends one way. */
  tell(page: MemoryPage, channel: string, ...args: unknown[]): void {
    this.#check(page, channel);
    this.#listeners.get(channel)?.emit({ sender: page, args: structuredClone(args) });
  }

  #check(page: MemoryPage, channel: string): void {
    // Without a bridge nothing is declared, so every channel is refused.
    const declared = page.bridge ? membersOf(page.bridge.members) : [];
    if (!declared.some(member => member.channel === channel)) {
      throw new Error(`This page may not use "${channel}".`);
    }
  }
}
