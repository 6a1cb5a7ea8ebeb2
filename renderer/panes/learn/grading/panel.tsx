/*
 * Shows one submission with its answers and edits the score and comment for it. The fields hold no
 * state of their own: they show the draft kept under the submission's id, or the server's marks if
 * there is none. Each change writes to the shared drafts, which redraws the panel through
 * useDrafts. Saving leaves the sending to Drafts.save, with sendingTo as the way to the server,
 * and the outcome comes back as the draft's state.
 */
import { Button, Labelled, Notice, Table, TextField } from "../../../../ui/index.ts";
import { Card, Form, useText } from "../../common/index.ts";
import { dotted, learnDateText } from "../formats.ts";
import type { LearnSubmissionDetail } from "../records.ts";
import { useDrafts, useLearn } from "../state.tsx";
import { isSaved, type Marks } from "./drafts.ts";
import { learnMaxScore, scoreOf } from "./score.ts";
import { marksOf, sendingTo } from "./send.ts";

/**
 * Same order as the cells in Answers: question, given answer, right answer, verdict.
 */
const columns = [
  "learnAnswerQuestion",
  "learnAnswerGiven",
  "learnAnswerKey",
  "learnAnswerVerdict",
] as const;

/** One pupil's answers, and the score and comment for them. */
export function LearnGradingPanel({
  work,
  onClose,
}: {
  work: LearnSubmissionDetail;
  onClose: () => void;
}) {
  const t = useText();
  const { source, drafts } = useLearn();
  const draft = useDrafts().get(work.id);
  // What the server had when this work was loaded, in the form of field texts, so that it can be
  // compared with what is typed.
  const seen = marksOf(work);
  // A draft holds both texts, so it replaces the server's marks as a whole, even where only one
  // field was touched.
  const { score, comment } = draft ?? seen;
  const busy = draft?.state === "sending";
  // Three outcomes: "8,5" gives 8.5, a blank field gives null, and "101" or a word gives
  // undefined, which shows the error and blocks saving.
  const diem = scoreOf(score);
  // A comment alone or a score alone is enough to save. A score of 0 counts as a score, and an
  // invalid one is not empty.
  const isEmpty = diem === null && !comment.trim();
  // Lays the changed field over both shown texts. `seen` takes effect only for a new draft: an
  // existing one keeps the marks it was begun from, which a later save compares with the server's.
  // The attempt is always taken from the work on display.
  const type = (typed: Partial<Marks>) =>
    drafts.type(
      work.id,
      { pupil: work.ten, attempt: work.lanNop },
      { score, comment, ...typed },
      seen,
    );

  function save() {
    if (diem === undefined || isEmpty) return;
    // Makes a draft of the shown marks if nothing has been typed; without one, Drafts.save would
    // find nothing to send.
    type({});
    // Not awaited, since a failed send is written into the draft instead of being thrown. Pressed
    // during a send, it makes another one follow with the text typed by then.
    void drafts.save(work.id, sendingTo(source, work.id, t));
  }

  return (
    <Card
      title={t("learnGradingOne")}
      tools={
        <Button small onClick={onClose}>
          {t("learnCloseSubmission")}
        </Button>
      }
    >
      <About work={work} />
      <Answers answers={work.chiTiet} />
      {work.daCham && (
        <p className="pane-note">
          {dotted(
            `${t("learnGradedAt")} ${learnDateText(work.chamLuc)}`,
            work.chamBoi && `${t("learnGradedBy")} ${work.chamBoi}`,
          )}
        </p>
      )}
      <Form className="pane-stack" onSend={save}>
        <div className="learn-grade">
          <TextField
            autoFocus
            inputMode="decimal"
            label={t("learnScoreInput")}
            error={diem === undefined ? t("learnScoreInvalid", { n: learnMaxScore }) : undefined}
            value={score}
            onChange={event => type({ score: event.target.value })}
          />
          <Labelled label={t("learnCommentInput")}>
            <textarea
              className="input"
              rows={3}
              maxLength={4000}
              value={comment}
              onChange={event => type({ comment: event.target.value })}
            />
          </Labelled>
        </div>
        <div className="pane-row">
          <Button
            type="submit"
            look="primary"
            disabled={isEmpty || diem === undefined}
            aria-disabled={busy}
          >
            {t(busy ? "learnBusy" : "learnSaveGrade")}
          </Button>
          {isEmpty && <p className="pane-note pane-grow">{t("learnGradeNeedsSomething")}</p>}
          <p role="status" className="pane-success">
            {draft && isSaved(draft) && t("learnGradeSaved")}
          </p>
        </div>
      </Form>
      <Notice tone="warning">{t("learnRegradeWarning")}</Notice>
    </Card>
  );
}

/**
 * The facts about the submission. Parts that are null are left out, but a time of 0 seconds is
 * shown.
 */
function About({ work }: { work: LearnSubmissionDetail }) {
  const t = useText();
  return (
    <div>
      <strong>{work.ten}</strong>
      <p className="pane-note">
        {dotted(
          work.lop !== null && `${t("learnStudentGrade")} ${work.lop}`,
          `${t("learnAttempt")} ${work.lanNop}`,
          `${t("learnSubmittedAt")} ${learnDateText(work.nopLuc)}`,
          work.muonHan && t("learnLate"),
          work.giayLam !== null &&
            `${t("learnTimeSpent")} ${work.giayLam} ${t("learnSecondsUnit")}`,
        )}
      </p>
      <p>
        {t("learnCorrectOfTotal")}: {work.soCauDung} / {work.soCau}
      </p>
    </div>
  );
}

function Answers({ answers }: { answers: LearnSubmissionDetail["chiTiet"] }) {
  const t = useText();
  // A missing list and an empty one get different texts: null means there is no copy of the
  // answers, [] a copy with nothing in it.
  if (!answers?.length)
    return (
      <Notice tone="warning">{t(answers ? "learnEmptyAnswerCopy" : "learnNoAnswerCopy")}</Notice>
    );
  // A verdict of null is shown as unknown, without a colour, so it has to be told apart from false
  // before the colour is chosen.
  return (
    <Table label={t("learnAnswerGiven")} head={columns.map(key => t(key))}>
      {answers.map(({ prompt, traLoi, dapAn, dung }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: an answer has only its place
        <tr key={index}>
          <td>{prompt ?? "—"}</td>
          <td>{traLoi ?? "—"}</td>
          <td>{dapAn ?? "—"}</td>
          {dung === null ? (
            <td>{t("learnAnswerUnknown")}</td>
          ) : (
            <td className={dung ? "pane-success" : "pane-danger"}>
              {t(dung ? "learnAnswerRight" : "learnAnswerWrong")}
            </td>
          )}
        </tr>
      ))}
    </Table>
  );
}
