/** How a picture is drawn, and what it may cost. */
export interface MetafileOptions {
  /** Canvas pixels for each unit of the picture, from 1 to 4. */
  readonly dpiScale?: number;
  /** A larger picture is scaled down to these, in proportion. */
  readonly maxWidth?: number;
  readonly maxHeight?: number;
  readonly maxRecords?: number;
  readonly maxCanvasDimension?: number;
  /** Families to draw with in place of others, which are named in lower case. */
  readonly fontFamilyMap?: Readonly<Record<string, string>>;
}

export const defaultMaxCanvasDimension = 8192;
export const defaultMaxEmfRecords = 200_000;
export const defaultMaxEmfPlusRecords = 500_000;

/** A few thousand clips, each laid over all earlier ones, would take minutes. */
const longestReplayMs = 5_000;

/** Gives a check that throws once drawing has gone on for too long. */
export function startTimeLimit(): () => void {
  const deadline = performance.now() + longestReplayMs;
  return () => {
    if (performance.now() > deadline) throw new Error("The picture takes too long to draw.");
  };
}

/** Counts the records of one replay. */
export class RecordCount {
  readonly #format: string;
  readonly #limit: number;
  readonly #checkTime = startTimeLimit();
  #count = 0;

  constructor(format: string, limit: number) {
    this.#format = format;
    this.#limit = limit;
  }

  get isSpent(): boolean {
    return this.#count >= this.#limit;
  }

  /** Throws when the replay has gone on for too long. */
  add(): void {
    this.#count++;
    this.#checkTime();
    if (!this.isSpent) return;
    warn(`${this.#format} record limit reached (${this.#limit}). Output may be incomplete.`);
  }
}

/** Says what a picture is drawn without. */
export function warn(text: string, ...details: unknown[]): void {
  console.warn(`[vod-evedizoro] ${text}`, ...details);
}
