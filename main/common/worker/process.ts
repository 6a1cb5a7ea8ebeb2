/*
 * Starts a child process for one module and turns its messages into the result of the call under
 * way. A call sends its name and arguments, then waits on one promise, which the worker's outcome,
 * the time limit or the child's end settles. Calls must not overlap, because the pending promise
 * and the arguments are held in single fields.
 */
import { type ChildProcess, fork } from "node:child_process";
import type { Socket } from "node:net";
import {
  type Call,
  type Callback,
  type Outcome,
  outcomeOf,
  valueOrThrow,
  WorkerError,
  type WorkerLimits,
} from "./protocol.ts";

/** How the engine, and the worker's own watch, say it with their last words. */
const outOfMemory = /out of memory|invalid (array|table) (size|length)|invalid size error/i;

/** One worker, from its start to its end. It keeps the application alive only while a call is under way. */
export class WorkerProcess {
  readonly #child: ChildProcess;
  readonly #timeMs: number;
  #lastWords = "";
  #settle: ((outcome: Outcome | WorkerError) => void) | undefined;
  #args: readonly unknown[] = [];
  isAlive = true;

  constructor(module: URL, { memoryMb, timeMs }: WorkerLimits) {
    this.#timeMs = timeMs;
    const child = fork(new URL("./entry.ts", import.meta.url), [module.href, String(memoryMb)], {
      execArgv: [`--max-old-space-size=${memoryMb}`],
      serialization: "advanced",
      stdio: ["ignore", "inherit", "pipe", "ipc"],
      windowsHide: true,
    });
    child.stderr?.setEncoding("utf8").on("data", (text: string) => {
      this.#lastWords = (this.#lastWords + text).slice(-8192);
      process.stderr.write(text);
    });
    child.on("message", (message: Outcome | Callback) =>
      "place" in message ? this.#callBack(message) : this.#settle?.(message),
    );
    child.on("exit", () => {
      this.isAlive = false;
    });
    // Unlike "exit", "close" waits until stderr has ended, so the last words are complete when the
    // reason is chosen.
    child.on("close", () => this.#lose(outOfMemory.test(this.#lastWords) ? "memory" : "crash"));
    child.on("error", () => this.#lose("crash"));
    child.unref();
    child.channel?.unref();
    (child.stderr as Socket | null)?.unref();
    this.#child = child;
  }

  /** One at a time. */
  async call(name: string, args: readonly unknown[]): Promise<unknown> {
    // For ["a", f] this gives [1], and the copy holds undefined there, since a function cannot be
    // cloned.
    const callbacks = args.flatMap((arg, place) => (typeof arg === "function" ? place : []));
    const copied = args.map((arg, place) => (callbacks.includes(place) ? undefined : arg));
    // With the child's handles unreferenced, this timer keeps the application running during a
    // call.
    const timer = setTimeout(() => this.#lose("time"), this.#timeMs);
    const outcome = await new Promise<Outcome | WorkerError>(resolve => {
      this.#settle = resolve;
      this.#args = args;
      this.#child.send({ name, args: copied, callbacks } satisfies Call);
    }).finally(() => {
      clearTimeout(timer);
      this.#args = [];
    });
    if (outcome instanceof WorkerError) throw outcome;
    return valueOrThrow(outcome);
  }

  end(): void {
    // Set before the exit is reported, so that the next call already gets a new worker.
    this.isAlive = false;
    this.#child.kill("SIGKILL");
  }

  async #callBack({ id, place, args }: Callback): Promise<void> {
    const callback = this.#args[place] as (...args: unknown[]) => unknown;
    const outcome = await outcomeOf(() => callback(...args));
    // The worker may have been ended while the callback ran.
    if (this.#child.connected) this.#child.send({ id, ...outcome });
  }

  /**
   * Killing the child leads to "close" and a second loss, but a promise settles once, so "time" is
   * not overwritten by "crash".
   */
  #lose(reason: WorkerError["reason"]): void {
    this.end();
    this.#settle?.(new WorkerError(reason));
  }
}
