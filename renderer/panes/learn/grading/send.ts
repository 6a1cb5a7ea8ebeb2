import type { Translate } from "../../common/use-text.ts";
import type { LearnSubmissionDetail } from "../records.ts";
import type { LearnSource } from "../source.ts";
import { ChangedMeanwhile, type Marks } from "./drafts.ts";
import { learnMaxScore, scoreOf, scoreText } from "./score.ts";

/** A submission's marks, as they stand in the fields. */
export const marksOf = ({ diem, nhanXet }: LearnSubmissionDetail): Marks => ({
  score: scoreText(diem),
  comment: nhanXet ?? "",
});

/** Whether two texts of a field mean the same. */
export const isSame = {
  score: (a: string, b: string) => scoreOf(a) === scoreOf(b),
  comment: (a: string, b: string) => a.trim() === b.trim(),
};

/**
 * Takes typed marks to the server, and gives what that has then. What she has left as she saw it stays as the server
 * has it by now. `sent`: what she has sent before; its answer may have been lost.
 */
export const sendingTo =
  (source: LearnSource, id: number, t: Translate) =>
  async (typed: Marks, before: Marks, attempt?: number, sent = before): Promise<Marks> => {
    const work = await source.moBaiNop(id);
    // Marks for one attempt say nothing of the next, which she has not read.
    if (attempt !== undefined && attempt !== work.lanNop) throw new Error(t("learnHandedInAgain"));
    const now = marksOf(work);
    const known = (field: keyof Marks) =>
      (isSame[field](now[field], sent[field]) ? now : before)[field];
    const seen = { score: known("score"), comment: known("comment") };
    const isLeft = (field: keyof Marks) => isSame[field](typed[field], seen[field]);
    const isContested = (field: keyof Marks) =>
      !isLeft(field) && ![seen, typed].some(known => isSame[field](now[field], known[field]));
    const marks = {
      score: (isLeft("score") ? now : typed).score,
      comment: (isLeft("comment") ? now : typed).comment,
    };
    if (isContested("score") || isContested("comment")) throw new ChangedMeanwhile(now, marks);
    const diem = scoreOf(marks.score);
    if (diem === undefined) throw new Error(t("learnScoreInvalid", { n: learnMaxScore }));
    await source.chamBai(id, { diem, nhanXet: marks.comment.trim() || null });
    return marks;
  };
