import type { Events, Member, Requests } from "../../bridge/define.ts";
import { type MainBridge, mainBridge } from "../../bridge/main.ts";

// biome-ignore lint/suspicious/noExplicitAny: the functions of all channels
type AnyFunction = (...args: any[]) => any;
type Arguments<F> = F extends AnyFunction ? Parameters<F> : never;
type Reply<F> = F extends AnyFunction ? ReturnType<F> : never;

export type Answer<C extends keyof Requests> = (
  ...args: Arguments<Requests[C]>
) => Reply<Requests[C]> | Promise<Reply<Requests[C]>>;
export type Answers = { [C in keyof Requests]?: Answer<C> };

/** Stands in for the main process: a test sets its answers, sends its events and reads what it was asked. */
export interface TestBridge {
  /** What the page finds as its object `tavri`. */
  readonly tavri: MainBridge;
  answer<C extends keyof Requests>(channel: C, answer: Answer<C>): void;
  emit<C extends keyof Events>(channel: C, ...values: Arguments<Events[C]>): void;
  /** The arguments of each request or message on a channel so far. */
  calls(channel: string): unknown[][];
}

/** A request that nothing answers fails, as in the application. */
export function testBridge(answers: Answers = {}): TestBridge {
  const table: Record<string, AnyFunction | undefined> = { ...answers };
  const listeners = new Map<string, Set<AnyFunction>>();
  const asked: { channel: string; args: unknown[] }[] = [];

  async function ask(channel: string, args: unknown[]) {
    asked.push({ channel, args });
    const answer = table[channel];
    if (!answer) throw new Error(`Nothing answers "${channel}".`);
    return answer(...args);
  }

  function listen(channel: string, callback: AnyFunction) {
    const all = listeners.get(channel) ?? new Set();
    // One callback may subscribe twice; each subscription ends alone.
    const entry: AnyFunction = (...values) => callback(...values);
    listeners.set(channel, all.add(entry));
    return () => void all.delete(entry);
  }

  function member(row: Member): AnyFunction {
    if (row.kind === "file") return async (file: File) => `/dropped/${file.name}`;
    if (row.kind === "event") return callback => listen(row.channel, callback);
    if (row.kind === "send") {
      return (...args) => void asked.push({ channel: row.channel, args });
    }
    const { channel, packs, defaults = [] } = row;
    if (packs) {
      return (...args) => ask(channel, [Object.fromEntries(packs.map((key, i) => [key, args[i]]))]);
    }
    return (...args) => ask(channel, [...args, ...defaults.slice(args.length)]);
  }

  const object = (rows: object): unknown =>
    Object.fromEntries(
      Object.entries(rows).map(([name, row]) => [
        name,
        typeof row.channel === "string" ? member(row) : object(row),
      ]),
    );

  return {
    tavri: object(mainBridge.members) as MainBridge,
    answer(channel, answer) {
      table[channel] = answer;
    },
    emit(channel, ...values) {
      for (const callback of [...(listeners.get(channel) ?? [])]) callback(...values);
    },
    calls: channel => asked.filter(call => call.channel === channel).map(call => call.args),
  };
}
