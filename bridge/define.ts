/**
 * How the channels of a page are declared. From one table of members follow the object that the page sees,
 * its types, the bridge script, the main side's handler types, and what the main side refuses.
 */

/** What each request channel takes and gives. Areas add their own by declaration merging. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the files in records/
export interface Requests {}
/** What each one-way channel takes. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the files in records/
export interface Sends {}
/** What each event carries to the page. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the files in records/
export interface Events {}

// biome-ignore lint/suspicious/noExplicitAny: any function fits
type AnyFunction = (...args: any[]) => any;
type Called<F> = F extends AnyFunction ? F : never;

interface RequestMember {
  readonly kind: "request";
  readonly channel: string;
  /** The positional arguments become one record with these keys. */
  readonly packs?: readonly string[];
  /** Stand in for arguments that are undefined. */
  readonly defaults?: readonly unknown[];
  /** It opens a document, for which all is meant that is typed after the call. Null or an empty list says that none opened. */
  readonly opens?: boolean;
}
interface SendMember {
  readonly kind: "send";
  readonly channel: string;
}
interface EventMember {
  readonly kind: "event";
  readonly channel: string;
  /** "nothing": the callback gets no argument; "flag": true only when the payload is exactly true. */
  readonly payload: "value" | "nothing" | "flag";
}
interface FileMember {
  readonly kind: "file";
  readonly channel: typeof filePathChannel;
}
export type Member = RequestMember | SendMember | EventMember | FileMember;

/** The platform answers this one itself. */
export const filePathChannel = "platform:file-path";

/** Members as they stand on the page's object: single ones, or areas of them. */
export type MemberTable = { readonly [name: string]: Member | { readonly [name: string]: Member } };

/** One kind of page: what its object `tavri` holds, and so which channels it may use. */
export interface PageBridge {
  readonly kind: string;
  readonly members: MemberTable;
}

type Typed<M extends Member, F extends AnyFunction> = M & { readonly type?: F };
type On<M extends Member, C> = M & { readonly channel: C };

type Reply<C extends keyof Requests> = Promise<Awaited<ReturnType<Called<Requests[C]>>>>;
type FirstArgument<C extends keyof Requests> = NonNullable<Parameters<Called<Requests[C]>>[0]>;
type Unpacked<Record_, Keys extends readonly (keyof Record_)[]> = {
  -readonly [I in keyof Keys]: Record_[Keys[I]];
};

/** A member that asks on a channel and gives a promise of the reply. */
export function request<C extends keyof Requests>(
  channel: C,
  options?: { defaults?: readonly unknown[]; opens?: boolean },
): Typed<On<RequestMember, C>, (...args: Parameters<Called<Requests[C]>>) => Reply<C>> {
  return { kind: "request", channel, ...options };
}

/** Like `request`, for a channel that takes one record: the member takes its values one by one. */
export function packed<
  C extends keyof Requests,
  const Keys extends readonly (keyof FirstArgument<C> & string)[],
>(
  channel: C,
  ...packs: Keys
): Typed<On<RequestMember, C>, (...args: Unpacked<FirstArgument<C>, Keys>) => Reply<C>> {
  return { kind: "request", channel, packs };
}

/** A member that sends and gets no answer. */
export function send<C extends keyof Sends>(
  channel: C,
): Typed<On<SendMember, C>, (...args: Parameters<Called<Sends[C]>>) => void> {
  return { kind: "send", channel };
}

/** A member that takes a callback and gives the function that ends the subscription. */
export function event<C extends keyof Events>(
  channel: C,
  payload: EventMember["payload"] = "value",
): Typed<EventMember, (callback: Called<Events[C]>) => () => void> {
  return { kind: "event", channel, payload };
}

/** A member that gives the path of a file that was dropped, pasted or picked; "" for one that is on no disk. */
export function pathOfFile(): Typed<FileMember, (file: File) => Promise<string>> {
  return { kind: "file", channel: filePathChannel };
}

/** The object that a page with this table sees. */
export type BridgeObject<T> = {
  readonly [K in keyof T]: T[K] extends { readonly kind: string }
    ? T[K] extends { readonly type?: infer F }
      ? NonNullable<F>
      : never
    : BridgeObject<T[K]>;
};

/** The channels on which the members of a table ask and send. */
export type ChannelsOf<T> = {
  [K in keyof T]: T[K] extends { readonly kind: infer Kind; readonly channel: infer C }
    ? Kind extends "request" | "send"
      ? C
      : never
    : ChannelsOf<T[K]>;
}[keyof T];

/** The members of a table in one list. */
export function membersOf(table: MemberTable): Member[] {
  return Object.values(table).flatMap(entry =>
    "channel" in entry && typeof entry.channel === "string"
      ? [entry as Member]
      : Object.values(entry as Record<string, Member>),
  );
}
