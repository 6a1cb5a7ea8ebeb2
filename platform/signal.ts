/** Ends one subscription. Calling it again does nothing. */
export type Unsubscribe = () => void;

/** Something that happens, to which any number of listeners can subscribe at any time. */
export interface Signal<T = void> {
  on(listener: (value: T) => void): Unsubscribe;
  /** Like `on`, for the next time only. */
  once(listener: (value: T) => void): Unsubscribe;
}

/** The owner's side of a signal. A listener that throws is logged and stops no other. */
export class Emitter<T = void> implements Signal<T> {
  #listeners = new Set<{ call: (value: T) => void }>();

  on(listener: (value: T) => void): Unsubscribe {
    const entry = { call: listener };
    this.#listeners.add(entry);
    return () => void this.#listeners.delete(entry);
  }

  once(listener: (value: T) => void): Unsubscribe {
    const stop = this.on(value => {
      stop();
      listener(value);
    });
    return stop;
  }

  emit(value: T): void {
    for (const entry of [...this.#listeners]) {
      if (!this.#listeners.has(entry)) continue;
      try {
        entry.call(value);
      } catch (error) {
        console.error("[tavri] a listener failed:", error);
      }
    }
  }
}

/** Handed to listeners that may stop what is about to happen. */
export interface Refusable {
  /** Only a call made before the listener returns counts. */
  refuse(): void;
}

/** Asks all listeners and tells whether one refused. */
export function refused<T extends object>(signal: Emitter<T & Refusable>, details: T): boolean {
  let answer = false;
  signal.emit({
    ...details,
    refuse: () => {
      answer = true;
    },
  });
  return answer;
}
