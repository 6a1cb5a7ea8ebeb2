import type { Unsubscribe } from "../signal.ts";
import type { Page } from "./pages.ts";

/**
 * Values travel as structured copies: bytes arrive as `Uint8Array`, undefined, null, NaN and absent keys as
 * they were sent. A page whose kind does not declare a channel is refused before any handler runs.
 */
export interface Channels {
  /** One handler per channel: a second one throws. A thrown error reaches the page word for word, with its `code` and `about`. */
  handle(channel: string, handler: (sender: Page, ...args: never[]) => unknown): void;
  /** Silent when there is none. */
  removeHandler(channel: string): void;
  /** One-way messages, in sending order for each page. */
  listen(channel: string, listener: (sender: Page, ...args: never[]) => void): Unsubscribe;
}
