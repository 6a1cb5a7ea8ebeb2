import {
  type ChannelsOf,
  type MemberTable,
  membersOf,
  type Requests,
  type Sends,
} from "../../bridge/define.ts";
import type {} from "../../bridge/records/index.ts";
import { platform } from "../../platform/current.ts";
import type { Page, Unsubscribe } from "../../platform/index.ts";

// biome-ignore lint/suspicious/noExplicitAny: any function fits
type Called<F> = F extends (...args: any[]) => any ? F : never;

/** Answers a request channel of the catalogue. What the handler throws reaches the page word for word, with its `code`. */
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

type Channels = Requests & Sends;

/** Some channels of the catalogue with their handlers, which are given a subject in the sender's place. */
export type Handlers<Subject> = {
  readonly [C in keyof Channels]?: Channels[C] extends (...args: infer Args) => infer Reply
    ? (subject: Subject, ...args: Args) => Reply | Promise<Reply>
    : never;
};

/** A handler for every channel of some members. */
export type HandlersOf<Members, Subject> = Required<
  Pick<Handlers<Subject>, ChannelsOf<Members> & keyof Channels>
>;

/** The function that answers what was asked on the channels of a table. */
export function answering<Subject>(table: Handlers<Subject>) {
  return (subject: Subject, channel: string, args: readonly unknown[]): unknown => {
    const handler = table[channel as keyof Channels] as
      | ((...args: unknown[]) => unknown)
      | undefined;
    if (!handler) throw new Error(`Nothing answers "${channel}".`);
    return handler(subject, ...args);
  };
}

/**
 * Hands the channels of some members to a host that loads when it is first needed. `load` always gives the same
 * promise, so a page's messages keep their order.
 */
export function serveFrom(
  load: () => Promise<{ serve(sender: Page, channel: string, args: unknown[]): unknown }>,
  members: MemberTable,
): void {
  for (const { kind, channel } of membersOf(members)) {
    const serve = (sender: Page, ...args: unknown[]) =>
      load().then(host => host.serve(sender, channel, args));
    if (kind === "request") platform.channels.handle(channel, serve);
    if (kind === "send")
      platform.channels.listen(channel, (sender, ...args) => {
        serve(sender, ...args).catch(error => console.error(`[${channel}]`, error));
      });
  }
}
