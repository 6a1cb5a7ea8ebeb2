/** Several times what the largest real decks hold, and far less than fills the memory. */
import { Failure } from "../../common/failures.ts";

const mostNodes = 3_000_000;
/** Enough for charts that take whole columns of a sheet. */
export const mostPointsInAll = 32 * 1_048_576;
/** Far more than the largest real deck takes on a slow computer, in milliseconds. */
const longestReading = 40_000;

const slash = 47;

/** The deck asks for more than any real one. */
export class DeckTooLargeError extends Failure {
  constructor(message: string) {
    super("TOO_HEAVY", message);
  }
}

/**
 * What one reading of a deck may use up. A few bytes of a file can claim millions of points, unpack to millions of
 * paragraphs or name one part ten thousand times, so each is paid for before it is read.
 */
export class ReadingBudget {
  #nodes = mostNodes;
  #points = mostPointsInAll;
  readonly #deadline = performance.now() + longestReading;

  /** Pays for the elements of an XML text that is about to be parsed. */
  spendOnXml(xml: string | null | undefined): void {
    if (!xml) return;
    let count = 0;
    for (
      let at = xml.indexOf("<");
      at !== -1 && count <= this.#nodes;
      at = xml.indexOf("<", at + 1)
    )
      if (xml.charCodeAt(at + 1) !== slash) count++;
    this.spendNodes(count);
  }

  spendNodes(count: number): void {
    this.#nodes -= count;
    if (this.#nodes < 0) throw new DeckTooLargeError("pptx: the deck holds too much to be read");
    this.keepToTime();
  }

  spendPoints(count: number): void {
    this.#points -= count;
    if (this.#points < 0) throw new DeckTooLargeError("pptx: the charts have too many points");
  }

  keepToTime(): void {
    if (performance.now() > this.#deadline)
      throw new DeckTooLargeError("pptx: the deck takes too long to read");
  }
}
