/*
 * Sends reports to the main process as JSON, and turns a question into a promise. `ask` keeps the
 * promise's resolver in `open` under a new number, and `answer` with that number settles it.
 */
import type { Questions, ShellReport } from "./contract.ts";

declare global {
  interface Window {
    /** Given by the main process. */
    tavriReport(report: string): void;
  }
}

type Answer = { readonly value: unknown } | { readonly error: string };

const open = new Map<number, (answer: Answer) => void>();
let last = 0;

export function report(what: ShellReport): void {
  window.tavriReport(JSON.stringify(what));
}

/** Asks the main process; rejects with its error. */
export async function ask<K extends keyof Questions>(
  name: K,
  ...args: Parameters<Questions[K]>
): Promise<ReturnType<Questions[K]>> {
  const number = ++last;
  const answer = await new Promise<Answer>(resolve => {
    // Kept before the report goes out, so that even an immediate answer finds it.
    open.set(number, resolve);
    report({ is: "question", number, name, args });
  });
  if ("error" in answer) throw new Error(answer.error);
  return answer.value as ReturnType<Questions[K]>;
}

export function answer(number: number, given: unknown): void {
  open.get(number)?.(given as Answer);
  // A second answer to the same number then finds nothing and is dropped.
  open.delete(number);
}
