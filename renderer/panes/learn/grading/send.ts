import type { Translate } from "../../common/use-text.ts";
import type { LearnSubmissionDetail } from "../records.ts";
import type { LearnSource } from "../source.ts";
import { ChangedMeanwhile, type Marks } from "./drafts.ts";
import { learnMaxScore, scoreOf } from "./score.ts";

/** A submission's marks, as they stand in the fields. */
export const marksOf = ({ diem, nhanXet }: LearnSubmissionDetail): Marks => ({
  score: String(diem ?? ""),
  comment: nhanXet ?? "",
});

const isSame = {
  score: (a: string, b: string) => scoreOf(a) === scoreOf(b),
  comment: (a: string, b: string) => a.trim() === b.trim(),
};

/**
 * Takes typed marks to the server, and gives what that has then. What she has left as she saw it stays as the server
 * has it by now.
 */
export const sendingTo =
  (source: LearnSource, id: number, t: Translate) =>
  async (typed: Marks, seen: Marks): Promise<Marks> => {
    const now = marksOf(await source.moBaiNop(id));
    const merged = (field: keyof Marks) => {
      const same = isSame[field];
      if (same(typed[field], seen[field])) return now[field];
      if (same(now[field], seen[field]) || same(now[field], typed[field])) return typed[field];
      throw new ChangedMeanwhile(now);
    };
    const marks = { score: merged("score"), comment: merged("comment") };
    const diem = scoreOf(marks.score);
    if (diem === undefined) throw new Error(t("learnScoreInvalid", { n: learnMaxScore }));
    await source.chamBai(id, { diem, nhanXet: marks.comment.trim() || null });
    return marks;
  };
