import {
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  watch,
  writeFileSync,
} from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { Emitter, type Signal, type Unsubscribe } from "../signal.ts";

/** SQLite's numbers for what can go wrong. */
const lockIsTaken = 5;
const lockIsDamaged = 26;

/**
 * One running instance for each folder of user data. The lock is one of the operating system's, taken through
 * SQLite: it is free the moment its process is gone, however it ended. An instance that comes too late leaves
 * its command line as a file, which the first one picks up.
 */
export class SingleInstance {
  /** The command line of an instance that came later; those that came too early wait for the first listener. */
  readonly second: Signal<readonly string[]> = {
    on: listener => this.#heardBy(() => this.#second.on(listener)),
    once: listener => this.#heardBy(() => this.#second.once(listener)),
  };
  #second = new Emitter<readonly string[]>();
  #folder: string;
  #lock: DatabaseSync | undefined;
  #stopWatching = () => {};

  constructor(userData: string) {
    this.#folder = join(userData, "instances");
  }

  /** True when this instance is the one that runs; else the one that does gets the command line. */
  take(commandLine: readonly string[]): boolean {
    if (this.#lock) return true;
    mkdirSync(this.#folder, { recursive: true, mode: 0o700 });
    const file = join(this.#folder, "lock");
    const lock = new DatabaseSync(file);
    try {
      lock.exec("BEGIN EXCLUSIVE");
    } catch (error) {
      const { errcode } = error as { errcode?: number };
      if (errcode === lockIsTaken) {
        lock.close();
        this.#handOver(commandLine);
        return false;
      }
      if (errcode === lockIsDamaged) {
        lock.close();
        rmSync(file);
        return this.take(commandLine);
      }
      // Some network drives know no locks: better two instances than none.
      console.error("[tavri] a second start cannot be told from the first:", error);
    }
    this.#lock = lock;
    for (const file of this.#waiting()) rmSync(file, { force: true });
    this.#watch();
    return true;
  }

  #watch(): void {
    try {
      const watcher = watch(this.#folder, () => this.#pickUp());
      watcher.unref();
      this.#stopWatching = () => watcher.close();
    } catch {
      // Linux gives each user only so many watchers, and other programs may have them all.
      const looking = setInterval(() => this.#pickUp(), 1000);
      looking.unref();
      this.#stopWatching = () => clearInterval(looking);
    }
  }

  release(): void {
    this.#stopWatching();
    this.#lock?.close();
    this.#lock = undefined;
  }

  #waiting(): string[] {
    return readdirSync(this.#folder)
      .filter(name => name.endsWith(".json"))
      .sort()
      .map(name => join(this.#folder, name));
  }

  #handOver(commandLine: readonly string[]): void {
    const file = join(this.#folder, `${Date.now()}-${process.pid}`);
    writeFileSync(file, JSON.stringify(commandLine), { mode: 0o600 });
    renameSync(file, `${file}.json`);
  }

  #heardBy(subscribe: () => Unsubscribe): Unsubscribe {
    const stop = subscribe();
    if (this.#lock) this.#pickUp();
    return stop;
  }

  #pickUp(): void {
    if (!this.#second.isHeard()) return;
    for (const file of this.#waiting()) {
      const commandLine = JSON.parse(readFileSync(file, "utf8"));
      rmSync(file, { force: true });
      this.#second.emit(commandLine);
    }
  }
}
