import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  watch,
  writeFileSync,
} from "node:fs";
import { basename, join } from "node:path";
import { DatabaseSync } from "node:sqlite";

/** SQLite's numbers for what can go wrong. */
const lockIsTaken = 5;
const lockIsDamaged = 26;

/** In milliseconds: how long a later start waits to be heard, and when its words are those of a run long past. */
const patience = 10_000;
const staleAfter = 60_000;

/**
 * One running instance for each folder of user data. The lock is one of the operating system's, taken through
 * SQLite: it is free the moment its process is gone, however it ended. An instance that comes too late leaves
 * its command line as a file, and stays until the first one has picked that up, or has ended and left it its place.
 */
export class SingleInstance {
  #folder: string;
  #lock: DatabaseSync | undefined;
  #hear: ((commandLine: readonly string[]) => void) | undefined;
  #stopWatching = () => {};

  constructor(userData: string) {
    this.#folder = join(userData, "instances");
  }

  /** True when this instance is the one that runs; else the one that does gets the command line. */
  take(commandLine: readonly string[]): boolean {
    if (this.#lock) return true;
    mkdirSync(this.#folder, { recursive: true, mode: 0o700 });
    if (!this.#tryLock() && this.#handOver(commandLine)) return false;
    for (const file of this.#waiting()) {
      if (Date.now() - Number.parseInt(basename(file), 10) > staleAfter)
        rmSync(file, { force: true });
    }
    this.#watch();
    return true;
  }

  /** Names who hears the command lines of later starts; until then they wait. */
  listen(hear: (commandLine: readonly string[]) => void): void {
    this.#hear = hear;
    this.#pickUpSoon();
  }

  /** This instance is ending: whoever starts now will be the next. */
  takeNoMore(): void {
    this.#hear = undefined;
  }

  release(): void {
    this.#stopWatching();
    this.#lock?.close();
    this.#lock = undefined;
  }

  #tryLock(): boolean {
    const file = join(this.#folder, "lock");
    const lock = new DatabaseSync(file);
    try {
      lock.exec("BEGIN EXCLUSIVE");
    } catch (error) {
      const { errcode } = error as { errcode?: number };
      if (errcode === lockIsTaken || errcode === lockIsDamaged) lock.close();
      if (errcode === lockIsTaken) return false;
      if (errcode === lockIsDamaged) {
        rmSync(file);
        return this.#tryLock();
      }
      // Some network drives know no locks: better two instances than none.
      console.error("[tavri] a second start cannot be told from the first:", error);
    }
    this.#lock = lock;
    return true;
  }

  /** False when the first instance has ended without hearing it: the lock is then ours. */
  #handOver(commandLine: readonly string[]): boolean {
    const draft = join(this.#folder, `${Date.now()}-${process.pid}`);
    const file = `${draft}.json`;
    writeFileSync(draft, JSON.stringify(commandLine), { mode: 0o600 });
    renameSync(draft, file);
    const nothing = new Int32Array(new SharedArrayBuffer(4));
    for (const until = Date.now() + patience; existsSync(file) && Date.now() < until; ) {
      if (this.#tryLock()) {
        rmSync(file, { force: true });
        return false;
      }
      Atomics.wait(nothing, 0, 0, 20);
    }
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
    this.#pickUpSoon();
  }

  #waiting(): string[] {
    return readdirSync(this.#folder)
      .filter(name => name.endsWith(".json"))
      .sort()
      .map(name => join(this.#folder, name));
  }

  /** Not at once: the caller may have more listeners to add. */
  #pickUpSoon(): void {
    queueMicrotask(() => this.#pickUp());
  }

  #pickUp(): void {
    if (!this.#lock || !this.#hear) return;
    for (const file of this.#waiting()) {
      const commandLine = wordsIn(file);
      rmSync(file, { force: true });
      if (commandLine) this.#hear?.(commandLine);
    }
  }
}

/** Undefined for a file that a crash or a full disk has damaged. */
function wordsIn(file: string): string[] | undefined {
  try {
    return JSON.parse(readFileSync(file, "utf8")).map(String);
  } catch {
    return undefined;
  }
}
