import { type ChildProcessWithoutNullStreams, spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import type { Socket } from "node:net";
import { errorOf } from "../../common/failures.ts";
import { recordOf, stringOf, tryParseJson } from "../../common/loose-values.ts";
import { onLines } from "./lines.ts";
import {
  type ArgsOf,
  type Command,
  commands,
  type ResultOf,
  SIDECAR_LONG_TIMEOUT_MS,
  SIDECAR_PROTOCOL_VERSION,
} from "./protocol.ts";

const SIDECAR_STDERR_TAIL_CHARS = 8192;

/** How long the last output of a process that has ended is waited for; a child of its own may hold the pipes. */
const lastWordsMs = 250;

interface Pending {
  readonly process: ChildProcessWithoutNullStreams;
  readonly timer: NodeJS.Timeout;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/**
 * The way to the xlsx sidecar. The process starts when it is first needed, and again after it has ended; its
 * sessions end with it. Every result has passed its record.
 */
export class XlsxSidecarClient {
  readonly binaryPath: string;
  #process: ChildProcessWithoutNullStreams | undefined;
  readonly #pending = new Map<string, Pending>();
  /** The processes that have said something. On a busy computer a new one takes longer to start than to answer. */
  readonly #awake = new WeakSet<ChildProcessWithoutNullStreams>();
  /** The ids of `open` requests that nobody waits for any more. */
  readonly #lateOpens = new Set<string>();

  /** A script is run by this process's own Node. */
  constructor(binaryPath: string) {
    this.binaryPath = binaryPath;
  }

  start(): void {
    this.#running();
  }

  /** Lets the process end, which it does by itself when the application ends. */
  stop(): void {
    this.#process?.stdin.end();
    this.#process = undefined;
  }

  open(path: string, locale: string, shortDateFormat?: string) {
    return this.#ask("open", { path, locale, shortDateFormat });
  }

  /** `indexingComplete` false: the cells are whole, but what stands behind them in the file is not known yet. */
  readRange(request: ArgsOf<"read_range">) {
    return this.#ask("read_range", request);
  }

  readFormulaCells(request: ArgsOf<"read_formula_cells">) {
    return this.#ask("read_formula_cells", request);
  }

  async close(sessionId: string): Promise<void> {
    await this.#ask("close", { sessionId });
  }

  readMedia(request: ArgsOf<"read_media">) {
    return this.#ask("read_media", request);
  }

  async convertWorkbook(request: ArgsOf<"convert_workbook">): Promise<void> {
    await this.#ask("convert_workbook", request);
  }

  archiveManifest(path: string) {
    return this.#ask("archive_manifest", { path });
  }

  readEntries(request: ArgsOf<"read_entries">) {
    return this.#ask("read_entries", request);
  }

  scanEntries(request: ArgsOf<"scan_entries">) {
    return this.#ask("scan_entries", request);
  }

  saveArchive(request: ArgsOf<"save_archive">) {
    return this.#ask("save_archive", request);
  }

  recalcCells(request: ArgsOf<"recalc_cells">) {
    return this.#ask("recalc_cells", request);
  }

  async #ask<C extends Command>(command: C, args: ArgsOf<C>): Promise<ResultOf<C>> {
    const result = await this.#send(command, args);
    const checked = commands[command].result.safeParse(result);
    if (checked.success) return checked.data as ResultOf<C>;
    if (command === "open") this.#closeUnwanted(result);
    throw checked.error;
  }

  #send(command: Command, args: object): Promise<unknown> {
    const process = this.#running();
    const requestId = randomUUID();
    const isAwake = this.#awake.has(process);
    const timeoutMs = isAwake ? commands[command].timeoutMs : SIDECAR_LONG_TIMEOUT_MS;
    const line = JSON.stringify({ version: SIDECAR_PROTOCOL_VERSION, requestId, command, ...args });
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        if (command === "open") this.#lateOpens.add(requestId);
        this.#take(requestId)?.reject(new Error("XLSX sidecar request timed out."));
      }, timeoutMs);
      this.#pending.set(requestId, { process, timer, resolve, reject });
      process.stdin.write(`${line}\n`, error => {
        // A program that did not start says why in a moment, and better than the pipe does.
        if (error && process.pid !== undefined) this.#take(requestId)?.reject(error);
      });
    });
  }

  #running(): ChildProcessWithoutNullStreams {
    this.#process ??= this.#spawn();
    return this.#process;
  }

  #spawn(): ChildProcessWithoutNullStreams {
    const child = /\.m?[jt]s$/.test(this.binaryPath)
      ? spawn(process.execPath, [this.binaryPath], { windowsHide: true })
      : spawn(this.binaryPath, [], { windowsHide: true });
    let tail = "";
    const forget = () => {
      if (this.#process === child) this.#process = undefined;
    };
    onLines(child.stdout, line => this.#receive(child, line));
    child.stderr.setEncoding("utf8").on("data", (text: string) => {
      tail = (tail + text).slice(-SIDECAR_STDERR_TAIL_CHARS);
    });
    child.stdin.on("error", () => {});
    child.on("error", error => {
      forget();
      this.#failAll(child, error);
    });
    child.on("exit", (code, signal) => {
      forget();
      const fail = () => this.#failAll(child, exitError(tail.trim(), code, signal));
      child.on("close", fail);
      setTimeout(fail, lastWordsMs).unref();
    });
    // Only the timers of requests keep the application alive.
    child.unref();
    for (const pipe of [child.stdin, child.stdout, child.stderr]) (pipe as Socket).unref();
    return child;
  }

  #receive(child: ChildProcessWithoutNullStreams, line: string): void {
    this.#awake.add(child);
    const parsed = tryParseJson(line);
    const { version, requestId, ok, result, error } = recordOf(parsed);
    if (parsed === undefined) {
      this.#failAll(child, new Error("XLSX sidecar returned invalid JSON."));
    } else if (
      version !== SIDECAR_PROTOCOL_VERSION ||
      typeof requestId !== "string" ||
      typeof ok !== "boolean"
    ) {
      this.#failAll(child, new Error("XLSX sidecar returned an invalid response."));
    } else if (this.#lateOpens.delete(requestId)) {
      this.#closeUnwanted(result);
    } else if (ok) {
      this.#take(requestId)?.resolve(result);
    } else {
      const { message, code } = recordOf(error);
      const known = stringOf(code) ? { code: stringOf(code) } : {};
      this.#take(requestId)?.reject(
        errorOf({ error: stringOf(message) || "XLSX sidecar request failed.", ...known }),
      );
    }
  }

  /** A session that no caller learns of would hold its memory for good. */
  #closeUnwanted(opened: unknown): void {
    const sessionId = stringOf(recordOf(opened).sessionId);
    if (sessionId) this.close(sessionId).catch(() => {});
  }

  #take(requestId: string): Pending | undefined {
    const pending = this.#pending.get(requestId);
    this.#pending.delete(requestId);
    clearTimeout(pending?.timer);
    return pending;
  }

  #failAll(child: ChildProcessWithoutNullStreams, error: Error): void {
    for (const [requestId, { process }] of this.#pending)
      if (process === child) this.#take(requestId)?.reject(error);
  }
}

function exitError(lastWords: string, code: number | null, signal: string | null): Error {
  return new Error(
    lastWords
      ? `XLSX sidecar exited: ${lastWords}`
      : `XLSX sidecar exited with code ${code} and signal ${signal}.`,
  );
}
