import type { FailureCode } from "../failures.ts";

/** What one call may cost. */
export interface WorkerLimits {
  /** All that the worker holds: objects, bytes and the memory of WebAssembly. */
  readonly memoryMb: number;
  readonly timeMs: number;
}

const failures = {
  memory: "The file needs more memory than it may have. It may be damaged or too large.",
  time: "The file takes longer than it may. It may be damaged or too large.",
  crash: "The work on the file ended unexpectedly. It may be damaged.",
} as const;

/** The worker was lost during a call; `reason` lets a caller say so in its own words. */
export class WorkerError extends Error {
  override readonly name = "WorkerError";
  readonly reason: keyof typeof failures;
  readonly code = "TOO_HEAVY" satisfies FailureCode;
  constructor(reason: keyof typeof failures) {
    super(failures[reason]);
    this.reason = reason;
  }
}

export interface Call {
  readonly name: string;
  readonly args: readonly unknown[];
  /** Where functions stood among the arguments. */
  readonly callbacks: readonly number[];
}

/** The worker calls the function that stood at a place among the arguments. */
export interface Callback {
  readonly id: number;
  readonly place: number;
  readonly args: readonly unknown[];
}

/** The fields of an error travel as a record: a copy of the error itself would lose all but its message. */
export type Outcome =
  { readonly value: unknown } | { readonly error: Readonly<Record<string, unknown>> };

export type CallbackOutcome = Outcome & { readonly id: number };

/** Never fails. */
export async function outcomeOf(work: () => unknown): Promise<Outcome> {
  try {
    return { value: await work() };
  } catch (error) {
    if (!(error instanceof Error)) return { error: { message: String(error) } };
    const plain = Object.entries(error).filter(([, value]) => Object(value) !== value);
    const { name, message, stack } = error;
    return { error: { ...Object.fromEntries(plain), name, message, stack } };
  }
}

export function valueOrThrow(outcome: Outcome): unknown {
  if ("error" in outcome) throw Object.assign(new Error(), outcome.error);
  return outcome.value;
}
