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
  constructor(reason: keyof typeof failures) {
    super(failures[reason]);
    this.reason = reason;
  }
}

export interface Call {
  readonly name: string;
  readonly args: readonly unknown[];
}

/** The fields of an error travel as a record: a copy of the error itself would lose all but its message. */
export type Outcome =
  { readonly value: unknown } | { readonly error: Readonly<Record<string, unknown>> };
