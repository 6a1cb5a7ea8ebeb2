/*
 * Shows who has handed in the chosen assignment and opens one submission at a time for grading.
 * The list loads by the assignment's id and the open work by openId, each as a record with its own
 * loading state, error and reload. Drafts are shared with the panel, so a row can mark typed
 * scores that are not saved. Once a draft is saved, both records are loaded again, so that the
 * rows and the panel take on the server's marks.
 */
import { useEffect, useRef, useState } from "react";
import { Button, Notice, Table } from "../../../../ui/index.ts";
import { Card, Loading, Problem, useText } from "../../common/index.ts";
import { dotted, learnDateText, subjectLabel } from "../formats.ts";
import { ChooseFirst, LessonLine } from "../pieces.tsx";
import type { LearnSubmission } from "../records.ts";
import { useDrafts, useLearn, useRecord } from "../state.tsx";
import { type Draft, isSaved } from "./drafts.ts";
import { LearnGradingPanel } from "./panel.tsx";
import { scoreText } from "./score.ts";

/**
 * With the empty head for the button this makes eight columns: name and grade, then the six that
 * SubmissionCells fills or one cell spans.
 */
const columns = [
  "learnStudentName",
  "learnStudentGrade",
  "learnSubmitStatus",
  "learnCorrectOfTotal",
  "learnSubmittedAt",
  "learnAttempt",
  "learnScore",
] as const;

/** The class's submissions to the chosen assignment, and the one that is open for grading. */
export function LearnGradingTab() {
  const t = useText();
  const { source, baiDangChon, drafts } = useLearn();
  const list = useRecord(source.taiDsNop, baiDangChon);
  const [openId, setOpenId] = useState<number>();
  // The button that opened the panel, kept so that closing can return the focus to it.
  const opener = useRef<HTMLElement>(null);
  const opened = useRecord(source.moBaiNop, openId);
  const typed = useDrafts();
  // Saved here, or by the notice that says what had failed.
  const saved = Array.from(typed, ([id, draft]) => (isSaved(draft) ? id : "")).join("");
  // Taken out so that the effect depends on the two functions alone and not on the records around
  // them.
  const [reloadList, reloadWork] = [list.reload, opened.reload];
  useEffect(() => {
    if (saved) void Promise.all([reloadList(), reloadWork()]);
  }, [saved, reloadList, reloadWork]);
  // Has to stay below the hooks, which React needs in the same order on each render.
  if (baiDangChon === undefined)
    return <ChooseFirst hint="learnPickAssignmentFirstGrading" tab="bai-tap" />;
  // Used in two places: alone when no list has ever come, and above the old list when a later
  // reload fails.
  const failure = (
    <Problem
      text={list.error && `${t("learnSubmissionsLoadFailed")} ${list.error}`}
      onRetry={list.reload}
    />
  );
  if (!list.current) return list.loading ? <Loading text={t("learnBusy")} /> : failure;

  const { baiGiao, lop, tuBaoCao, tomTat, danhSach } = list.current;
  const work = opened.current;
  // The open submission can belong to another assignment than the chosen one. Then a message takes
  // the place of the panel, so no marks are typed for work outside this list.
  const isForeign = work && work.baiGiaoId !== baiDangChon;
  function open(id: number, button: HTMLElement) {
    opener.current = button;
    // Drops the drafts that are saved, so that the panel starts from the server's marks. Unsaved
    // ones stay and show again.
    drafts.tidy();
    // Setting the same id would change no state and so load nothing; the reload fetches the work
    // anew.
    if (id === openId) void opened.reload();
    else setOpenId(id);
  }
  // In a long roll the teacher goes on with the pupil after this one.
  function close() {
    // As in `open`, only confirmed drafts go: closing the panel loses nothing that is still
    // unsaved.
    drafts.tidy();
    setOpenId(undefined);
    opener.current?.focus();
  }
  return (
    <>
      <Card
        className="learn-roll"
        title={`${t("learnSubmissions")} — ${baiGiao.tieuDe} (${subjectLabel(lop.mon, t)})`}
      >
        <LessonLine baiGiao={baiGiao} />
        <strong>
          {dotted(
            `${t("learnClassSizeUnit")} ${tomTat.siSo}`,
            `${tomTat.daNop} ${t("learnSubmittedUnit")}`,
            `${tomTat.daCham} ${t("learnGradedUnit")}`,
          )}
        </strong>
        <Notice tone="warning">
          <p>{t("learnSubmissionIsReal")}</p>
          {tuBaoCao && <p>{t("learnSubmissionNumbersSelfReported")}</p>}
        </Notice>
        <p className="pane-note">{t("learnGradingVsResults")}</p>
        {failure}
        {danhSach.length === 0 ? (
          <p>{t("learnSubmissionsEmpty")}</p>
        ) : (
          <Table label={t("learnSubmissions")} head={[...columns.map(key => t(key)), ""]}>
            {danhSach.map(({ hocSinhId, ten, lop, dongY, baiNop }) => (
              <tr key={hocSinhId} aria-current={work && baiNop?.id === work.id}>
                <td className="learn-name">{ten}</td>
                <td>{lop ?? "—"}</td>
                {baiNop ? (
                  <SubmissionCells
                    baiNop={baiNop}
                    draft={typed.get(baiNop.id)}
                    isOpening={baiNop.id === openId && opened.loading && !work}
                    onOpen={button => open(baiNop.id, button)}
                  />
                ) : (
                  <td colSpan={6} className="pane-danger">
                    {t(dongY ? "learnNotSubmitted" : "learnNoConsentRow")}
                  </td>
                )}
              </tr>
            ))}
          </Table>
        )}
        <Problem text={isForeign ? t("learnSubmissionMismatch") : opened.error} />
      </Card>
      {work && !isForeign && <LearnGradingPanel key={work.id} work={work} onClose={close} />}
    </>
  );
}

/**
 * The last six cells of a row, in the order of the head. Another cell here also changes the
 * colSpan for pupils without a submission.
 */
function SubmissionCells({
  baiNop,
  draft,
  isOpening,
  onOpen,
}: {
  baiNop: LearnSubmission;
  draft: Draft | undefined;
  isOpening: boolean;
  onOpen: (button: HTMLElement) => void;
}) {
  const t = useText();
  // Graded work without a score, only a comment, shows a dash, while a score of 0 shows as "0"
  // because scoreText gives a text. The mark for typed marks comes after either and goes once the
  // draft is saved.
  return (
    <>
      <td>
        <span className="pane-success">{t("learnSubmittedState")}</span>
        {baiNop.muonHan && ` · ${t("learnLate")}`}
      </td>
      <td>
        {baiNop.soCauDung} / {baiNop.soCau}
      </td>
      <td>{learnDateText(baiNop.nopLuc)}</td>
      <td>{baiNop.lanNop}</td>
      <td>
        {baiNop.daCham ? (
          <strong className="pane-success">{scoreText(baiNop.diem) || "—"}</strong>
        ) : (
          t("learnNotGradedYet")
        )}
        {draft && !isSaved(draft) && <span className="pane-danger"> · {t("learnGradeTyped")}</span>}
      </td>
      <td className="learn-actions">
        <Button small aria-disabled={isOpening} onClick={event => onOpen(event.currentTarget)}>
          {t(isOpening ? "learnGradingOpening" : "learnOpenAndGrade")}
        </Button>
      </td>
    </>
  );
}
