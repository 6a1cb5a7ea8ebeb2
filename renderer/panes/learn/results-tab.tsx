/*
 * Shows one assignment's practice figures in a table, read through `useRecord` for the id that the
 * shared Learn state holds as chosen. Without a choice it sends the teacher to the assignments
 * tab; after that come failure, waiting and the table, tested in this order. It only reads, and
 * its one action is loading again.
 */
import { Empty, Notice, Table } from "../../../ui/index.ts";
import { Card, Loading, Problem, useText } from "../common/index.ts";
import { learnDateText, subjectLabel } from "./formats.ts";
import { ChooseFirst, LessonLine } from "./pieces.tsx";
import { useLearn, useRecord } from "./state.tsx";

/**
 * The order must match the cells below. A row without consent fills the last two columns with a
 * single cell.
 */
const columns = [
  "learnStudentName",
  "learnStudentGrade",
  "learnWrongCount",
  "learnLastPractice",
] as const;

/** What the pupils' devices report of their practice on the chosen assignment. */
export function LearnResultsTab() {
  const t = useText();
  const { source, baiDangChon } = useLearn();
  // The hook stands before the early returns, since hooks have to run in the same order on each
  // render, even with nothing chosen.
  const { current, error, reload } = useRecord(source.tienDo, baiDangChon);
  if (baiDangChon === undefined)
    return <ChooseFirst hint="learnPickAssignmentFirst" tab="bai-tap" />;
  // Tested before `current`, or a failed first load would look like one still under way.
  if (error !== undefined) {
    return (
      <>
        <Problem text={error} onRetry={reload} />
        <Empty icon="warning">{t("learnResultLoadFailed")}</Empty>
      </>
    );
  }
  if (!current) return <Loading />;

  const { baiGiao, lop, tuBaoCao, tienDo } = current;
  return (
    <Card title={`${baiGiao.tieuDe} — ${lop.ten} (${subjectLabel(lop.mon, t)})`}>
      <LessonLine baiGiao={baiGiao} />
      {!baiGiao.coTrongBe && <p className="pane-danger">{t("learnNotInPool")}</p>}
      <Notice tone="warning">
        {tuBaoCao && <p>{t("learnSelfReported")}</p>}
        <p>{t("learnNoGrading")}</p>
      </Notice>
      {tienDo.length === 0 ? (
        <p className="pane-note">{t("learnResultEmpty")}</p>
      ) : (
        <Table label={t("learnTabResults")} head={columns.map(key => t(key))}>
          {tienDo.map(row => (
            <tr key={row.hocSinhId}>
              <td>{row.ten}</td>
              <td>{row.lop ?? "—"}</td>
              {row.dongY ? (
                <>
                  <td>{row.soCauSai ?? 0}</td>
                  <td>{learnDateText(row.chamLanCuoi) || t("learnNever")}</td>
                </>
              ) : (
                <td colSpan={2} className="pane-danger">
                  {t("learnNoConsentRow")}
                </td>
              )}
            </tr>
          ))}
        </Table>
      )}
    </Card>
  );
}
