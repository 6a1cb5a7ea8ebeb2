import { useState } from "react";
import { errorMessage } from "../../../../main/common/loose-values.ts";
import { Button, Labelled, Notice, Table, TextField } from "../../../../ui/index.ts";
import { Card, Form, Problem, useBusy, useText } from "../../common/index.ts";
import { dotted, learnDateText } from "../formats.ts";
import type { LearnSubmissionDetail } from "../records.ts";
import { useLearn } from "../state.tsx";
import { learnMaxScore, scoreOf } from "./score.ts";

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
  onSaved,
}: {
  work: LearnSubmissionDetail;
  onClose: () => void;
  onSaved: () => Promise<unknown>;
}) {
  const t = useText();
  const { source } = useLearn();
  const [score, setScore] = useState(String(work.diem ?? ""));
  const [comment, setComment] = useState(work.nhanXet ?? "");
  const [outcome, setOutcome] = useState<{ isSaved?: true; failure?: string }>({});
  const [busy, run] = useBusy();
  const diem = scoreOf(score);
  const nhanXet = comment.trim() || null;
  const isEmpty = diem === null && nhanXet === null;

  async function save() {
    if (diem === undefined) return;
    setOutcome({});
    try {
      await source.chamBai(work.id, { diem, nhanXet });
      setOutcome({ isSaved: true });
      await onSaved();
    } catch (error) {
      setOutcome({ failure: errorMessage(error) });
    }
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
      {/* "Saved" no longer holds once something is typed. */}
      <Form className="pane-stack" onSend={() => run(save)} onChange={() => setOutcome({})}>
        <div className="learn-grade">
          <TextField
            autoFocus
            inputMode="decimal"
            label={t("learnScoreInput")}
            error={diem === undefined ? t("learnScoreInvalid", { n: learnMaxScore }) : undefined}
            value={score}
            onChange={event => setScore(event.target.value)}
          />
          <Labelled label={t("learnCommentInput")}>
            <textarea
              className="input"
              rows={3}
              maxLength={4000}
              value={comment}
              onChange={event => setComment(event.target.value)}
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
            {outcome.isSaved && t("learnGradeSaved")}
          </p>
        </div>
      </Form>
      <Problem text={outcome.failure} />
      <Notice tone="warning">{t("learnRegradeWarning")}</Notice>
    </Card>
  );
}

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
  if (!answers?.length)
    return (
      <Notice tone="warning">{t(answers ? "learnEmptyAnswerCopy" : "learnNoAnswerCopy")}</Notice>
    );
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
