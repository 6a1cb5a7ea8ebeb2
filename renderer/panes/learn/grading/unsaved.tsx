/*
 * Turns each entry of `useDrafts()` into a failure line or a conflict notice. An entry without
 * `meanwhile` can only be sent again, while one with it lets the teacher drop her draft or write
 * it over the other marks. Both ways of writing end in `drafts.save` with a sender built for that
 * entry.
 */
import { Button, Notice } from "../../../../ui/index.ts";
import { Problem, useText } from "../../common/index.ts";
import { dotted } from "../formats.ts";
import { useDrafts, useLearn } from "../state.tsx";
import type { Marks } from "./drafts.ts";
import { isSame, sendingTo } from "./send.ts";

/** The marks that the server did not take, whichever screen shows by now. */
export function UnsavedGrades() {
  const t = useText();
  const { source, drafts } = useLearn();
  return Array.from(useDrafts(), ([id, { pupil, failure, meanwhile, ...typed }]) => {
    const save = () => drafts.save(id, sendingTo(source, id, t));
    if (!meanwhile) {
      const text = failure && `${t("learnGradeFailed", { ten: pupil })} ${failure}`;
      return <Problem key={id} text={text} onRetry={save} />;
    }
    // `see` has to come before `save`: the sender compares with the marks she last saw, so
    // otherwise the same conflict would come back.
    const replace = () => {
      drafts.see(id, meanwhile);
      void save();
    };
    const choice = (
      <>
        <Button small onClick={() => drafts.drop(id)}>
          {t("learnGradeKeepTheirs")}
        </Button>
        <Button small onClick={replace}>
          {t("learnGradeWriteMine")}
        </Button>
      </>
    );
    return (
      <Notice key={id} tone="warning" action={choice}>
        {t("learnGradeChanged", {
          ten: pupil,
          kia: unlike(meanwhile, typed),
          day: unlike(typed, meanwhile),
        })}
      </Notice>
    );
  });
}

/** What the first has otherwise than the second. */
const unlike = (one: Marks, other: Marks) =>
  dotted(
    !isSame.score(one.score, other.score) && one.score,
    !isSame.comment(one.comment, other.comment) && one.comment.trim(),
  ) || "—";
