import type { Requests, Sends } from "../../bridge/define.ts";
import type {} from "../../bridge/records/index.ts";
import { platform } from "../../platform/current.ts";
import type { Page, Unsubscribe } from "../../platform/index.ts";

// biome-ignore lint/suspicious/noExplicitAny: any function fits
type Called<F> = F extends (...args: any[]) => any ? F : never;

/** Answers a request channel of the catalogue. What the handler throws reaches the page word for word. */
export function answer<C extends keyof Requests>(
  channel: C,
  handler: (
    sender: Page,
    ...args: Parameters<Called<Requests[C]>>
  ) => ReturnType<Called<Requests[C]>> | Promise<ReturnType<Called<Requests[C]>>>,
): void {
  platform.channels.handle(channel, handler as never);
}

/** Receives a one-way channel of the catalogue. */
export function listen<C extends keyof Sends>(
  channel: C,
  listener: (sender: Page, ...args: Parameters<Called<Sends[C]>>) => void,
): Unsubscribe {
  return platform.channels.listen(channel, listener as never);
}
