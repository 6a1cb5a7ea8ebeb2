import { type ChildProcess, fork } from "node:child_process";
import type { Socket } from "node:net";
import { type Call, type Outcome, WorkerError, type WorkerLimits } from "./protocol.ts";

/** How the engine, and the worker's own watch, say it with their last words. */
const outOfMemory = /out of memory|invalid (array|table) (size|length)|invalid size error/i;

/** One worker, from its start to its end. It keeps the application alive only while a call is under way. */
export class WorkerProcess {
  readonly #child: ChildProcess;
  readonly #timeMs: number;
  #lastWords = "";
  #settle: ((outcome: Outcome | WorkerError) => void) | undefined;
  isAlive = true;

  constructor(module: URL, { memoryMb, timeMs }: WorkerLimits) {
    this.#timeMs = timeMs;
    const child = fork(new URL("./entry.ts", import.meta.url), [module.href, String(memoryMb)], {
      execArgv: [`--max-old-space-size=${memoryMb}`],
      serialization: "advanced",
      stdio: ["ignore", "inherit", "pipe", "ipc"],
    });
    child.stderr?.setEncoding("utf8").on("data", (text: string) => {
      this.#lastWords = (this.#lastWords + text).slice(-8192);
      process.stderr.write(text);
    });
    child.on("message", outcome => this.#settle?.(outcome as Outcome));
    child.on("exit", () => {
      this.isAlive = false;
    });
    child.on("close", () => this.#lose(outOfMemory.test(this.#lastWords) ? "memory" : "crash"));
    child.on("error", () => this.#lose("crash"));
    child.unref();
    child.channel?.unref();
    (child.stderr as Socket | null)?.unref();
    this.#child = child;
  }

  /** One at a time. */
  async call(call: Call): Promise<unknown> {
    const timer = setTimeout(() => this.#lose("time"), this.#timeMs);
    const outcome = await new Promise<Outcome | WorkerError>(resolve => {
      this.#settle = resolve;
      this.#child.send(call);
    }).finally(() => clearTimeout(timer));
    if (outcome instanceof WorkerError) throw outcome;
    if ("error" in outcome) throw Object.assign(new Error(), outcome.error);
    return outcome.value;
  }

  end(): void {
    this.isAlive = false;
    this.#child.kill("SIGKILL");
  }

  #lose(reason: WorkerError["reason"]): void {
    this.end();
    this.#settle?.(new WorkerError(reason));
  }
}
