import { errorMessage } from "../../../../main/common/loose-values.ts";
import { KeptMap, keptFor } from "../../common/index.ts";

/** What is typed for a submission, as it is typed. */
export interface Marks {
  readonly score: string;
  readonly comment: string;
}

export interface Draft extends Marks {
  readonly pupil: string;
  /** What the server has confirmed, or is being asked to. */
  readonly sent?: Marks;
  readonly state: "typed" | "sending" | "saved";
  readonly failure?: string;
}

/** Whether the server has just what is typed. */
export const isSaved = ({ state, sent, score, comment }: Draft): boolean =>
  state === "saved" && sent?.score === score && sent.comment === comment;

/**
 * The marks that are typed and not yet confirmed, by submission. They outlive the panel in which they were typed, and
 * so does the failure of a save whose reply comes late.
 */
export class Drafts extends KeptMap<number, Draft> {
  /** Submissions for which a save was pressed and has not begun. */
  readonly #wanted = new Set<number>();

  type(id: number, pupil: string, marks: Marks): void {
    this.set(id, { state: "typed", ...this.all().get(id), ...marks, pupil });
  }

  /** Sends what is typed. Pressed meanwhile, it follows with what is typed by then. Resolves when the server has all. */
  async save(id: number, send: (marks: Marks) => Promise<unknown>): Promise<void> {
    this.#wanted.add(id);
    if (this.all().get(id)?.state === "sending") return;
    for (let draft = this.all().get(id); draft && this.#wanted.delete(id); ) {
      const { score, comment, pupil } = draft;
      const sent = { score, comment };
      const sending = { ...sent, pupil, sent, state: "sending" } as const;
      this.set(id, sending);
      const failure = await send(sent).then(() => undefined, errorMessage);
      const now = this.all().get(id) ?? sending;
      draft =
        failure === undefined ? { ...now, state: "saved" } : { ...now, state: "typed", failure };
      this.set(id, draft);
    }
  }

  /** Forgets what the server has by now. */
  tidy(): void {
    this.keepOnly(draft => !isSaved(draft));
  }
}

/** Those of the signed-in teacher. */
export const draftsOf = keptFor(
  "marks",
  () => new Drafts(),
  draft => (isSaved(draft) ? undefined : { ...draft, state: "typed" as const }),
);
