import { Problem, useText } from "../../common/index.ts";
import type { LearnSource } from "../source.ts";
import { useDrafts, useLearn } from "../state.tsx";
import type { Marks } from "./drafts.ts";
import { scoreOf } from "./score.ts";

/** Takes typed marks to the server. */
export const sendingTo =
  (source: LearnSource, id: number) =>
  ({ score, comment }: Marks) =>
    source.chamBai(id, { diem: scoreOf(score) ?? null, nhanXet: comment.trim() || null });

/** The marks that the server did not take, whichever screen shows by now. */
export function UnsavedGrades() {
  const t = useText();
  const { source, drafts } = useLearn();
  return Array.from(useDrafts(), ([id, { pupil, failure }]) => (
    <Problem
      key={id}
      text={failure && `${t("learnGradeFailed", { ten: pupil })} ${failure}`}
      onRetry={() => drafts.save(id, sendingTo(source, id))}
    />
  ));
}
