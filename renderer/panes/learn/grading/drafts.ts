import { errorMessage } from "../../../../main/common/loose-values.ts";
import { KeptMap, keptFor } from "../../common/index.ts";

/** What is typed for a submission, as it is typed. */
export interface Marks {
  readonly score: string;
  readonly comment: string;
}

export interface Draft extends Marks {
  readonly pupil: string;
  /** Which of the pupil's attempts this is about. */
  readonly attempt?: number;
  /** What the server had when this was typed. */
  readonly seen: Marks;
  /** What the server has confirmed, or is being asked to. */
  readonly sent?: Marks;
  readonly state: "typed" | "sending" | "saved";
  readonly failure?: string;
  /** What somebody has put on the server since, in place of what was seen. */
  readonly meanwhile?: Marks;
}

/** Somebody else has changed what she has changed too: only she can say which counts. */
export class ChangedMeanwhile extends Error {
  readonly theirs: Marks;
  /** What she has typed, with theirs where she has typed nothing. */
  readonly own: Marks;

  constructor(theirs: Marks, own: Marks) {
    super("The server has other marks by now.");
    this.theirs = theirs;
    this.own = own;
  }
}

const none: Marks = { score: "", comment: "" };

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

  type(id: number, work: Pick<Draft, "pupil" | "attempt">, marks: Marks, seen: Marks): void {
    this.set(id, { state: "typed", seen, ...this.all().get(id), ...marks, ...work });
  }

  /** She knows what the server has by now: the next save replaces it. */
  see(id: number, seen: Marks): void {
    const draft = this.all().get(id);
    if (!draft) return;
    const { meanwhile, ...rest } = draft;
    this.set(id, { ...rest, seen });
  }

  drop(id: number): void {
    this.keepOnly((_, key) => key !== id);
  }

  /**
   * Sends what is typed with what was seen and sent before, and takes over what the server has then. Pressed meanwhile,
   * it follows with what is typed by then. Resolves when the server has all.
   */
  async save(
    id: number,
    send: (typed: Marks, seen: Marks, attempt?: number, sent?: Marks) => Promise<Marks>,
  ): Promise<void> {
    this.#wanted.add(id);
    if (this.all().get(id)?.state === "sending") return;
    for (let draft = this.all().get(id); draft && this.#wanted.delete(id); ) {
      const { score, comment, pupil, attempt, seen = none, sent } = draft;
      const typed = { score, comment };
      const sending = { ...typed, pupil, attempt, seen, sent: typed, state: "sending" } as const;
      this.set(id, sending);
      const afterwards = await send(typed, seen, attempt, sent).then(savedAs, failedWith);
      draft = afterwards(this.all().get(id) ?? sending, typed);
      this.set(id, draft);
    }
  }

  /** Forgets what the server has by now. */
  tidy(): void {
    this.keepOnly(draft => !isSaved(draft));
  }
}

type Afterwards = (now: Draft, typed: Marks) => Draft;

/** What she has typed on meanwhile stays; a field that was left alone shows what the server has. */
const shown = (now: Draft, typed: Marks, known: Marks): Marks => ({
  score: now.score === typed.score ? known.score : now.score,
  comment: now.comment === typed.comment ? known.comment : now.comment,
});

const savedAs =
  (sent: Marks): Afterwards =>
  (now, typed) => ({
    ...{ pupil: now.pupil, attempt: now.attempt, ...shown(now, typed, sent) },
    ...{ seen: sent, sent, state: "saved" },
  });

const failedWith =
  (error: unknown): Afterwards =>
  (now, typed) => ({
    ...now,
    ...{ state: "typed", failure: errorMessage(error) },
    ...(error instanceof ChangedMeanwhile && {
      ...shown(now, typed, error.own),
      meanwhile: error.theirs,
    }),
  });

/** Those of the signed-in teacher. */
export const draftsOf = keptFor(
  "marks",
  () => new Drafts(),
  draft => (isSaved(draft) ? undefined : { ...draft, state: "typed" as const }),
);
