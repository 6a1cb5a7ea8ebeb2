import { join } from "node:path";
import * as z from "zod";
import { JsonRecord } from "../../common/json-file.ts";

/** The topics that were renamed, closed or rearranged here without the gateway knowing. Outlives the run. */
export class UnsentChanges {
  readonly #file: JsonRecord<string[]>;
  readonly #topics: Set<string>;
  /** The moment at which each topic was last changed or sent. */
  readonly #touched = new Map<string, number>();
  #moment = 0;

  constructor(folder: string) {
    this.#file = new JsonRecord(
      () => join(folder, "chua-gui.json"),
      value => z.array(z.string()).safeParse(value).data ?? [],
    );
    this.#topics = new Set(this.#file.read());
  }

  get topics(): ReadonlySet<string> {
    return this.#topics;
  }

  /** To be noted when a request to the gateway begins. */
  get moment(): number {
    return this.#moment;
  }

  add(topicId: string): void {
    this.#topics.add(topicId);
    this.#touch(topicId);
  }

  /** The gateway has the topic as it was at this moment. */
  sent(topicId: string, moment: number): void {
    if (!this.#touchedSince(topicId, moment) && this.#topics.delete(topicId)) this.#touch(topicId);
  }

  /** Whether what the gateway was asked for at this moment may lack a change of the topic. */
  isAhead(topicId: string, moment: number): boolean {
    return this.#topics.has(topicId) || this.#touchedSince(topicId, moment);
  }

  #touchedSince(topicId: string, moment: number): boolean {
    return (this.#touched.get(topicId) ?? 0) > moment;
  }

  #touch(topicId: string): void {
    this.#touched.set(topicId, ++this.#moment);
    try {
      this.#file.write([...this.#topics]);
    } catch (error) {
      console.warn("[chu-de] unsent changes are known to this run only:", error);
    }
  }
}
