import { AiTimeoutError } from "./errors.ts";

/** Ends a request that has gone silent, or that its caller has given up. */
export interface AiRequestGuard {
  readonly signal: AbortSignal;
  /** Something has arrived: the idle time begins anew. */
  touch(): void;
  /** Runs the request. Only a failure after the guard's own timer becomes an `AiTimeoutError`. */
  guard<T>(operation: () => Promise<T>): Promise<T>;
}

export function createAiRequestGuard(
  caller: AbortSignal | undefined,
  firstByteMs: number,
  idleMs: number,
): AiRequestGuard {
  const controller = new AbortController();
  const abort = () => controller.abort();
  let timer: NodeJS.Timeout | undefined;
  let expiredAfter: number | undefined;
  const arm = (milliseconds: number) => {
    clearTimeout(timer);
    timer = setTimeout(() => {
      expiredAfter = milliseconds;
      abort();
    }, milliseconds);
  };

  if (caller?.aborted) abort();
  else caller?.addEventListener("abort", abort, { once: true });
  arm(firstByteMs);
  return {
    signal: controller.signal,
    touch: () => arm(idleMs),
    async guard(operation) {
      try {
        return await operation();
      } catch (error) {
        throw expiredAfter === undefined ? error : new AiTimeoutError(expiredAfter);
      } finally {
        clearTimeout(timer);
        caller?.removeEventListener("abort", abort);
      }
    },
  };
}
