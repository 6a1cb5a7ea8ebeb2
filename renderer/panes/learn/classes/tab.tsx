/*
 * Shows the classes as chips, a form that creates one, and the details of the class that is
 * chosen. The list, the choice and the loaded details all live in useLearn, so a chip only sets
 * the chosen id and ChosenClass draws whatever belongs to it. The details feed the overview, the
 * pupil table and the form for adding a pupil. Creating goes through addOnce, which gets the means
 * to recognise the class in a list as well as the call that sends it.
 */
import { useState } from "react";
import { Badge, Button, Empty, Labelled, Select, TextField } from "../../../../ui/index.ts";
import { Card, Form, Loading, Problem, useBusy, useText, useTyped } from "../../common/index.ts";
import { dotted, learnDateText, learnSubjects, subjectLabel } from "../formats.ts";
import type { LearnClass } from "../records.ts";
import { useLearn } from "../state.tsx";
import { LearnClassOverview } from "./overview.tsx";
import { LearnAddStudentForm, LearnStudentTable } from "./students.tsx";

/** The teacher's classes, a form for a new one, and the chosen one with its figures and pupils. */
export function LearnClassesTab() {
  const t = useText();
  const { lop } = useLearn();
  // Counts only while there are classes: without any, the form is shown whatever this says, since
  // the button that toggles it is missing then.
  const [isFormOpen, setFormOpen] = useState(true);
  const classes = lop.value;
  // Without a list and without a load under way this gives false, and React draws nothing.
  if (!classes) return lop.loading && <Loading text={t("learnBusy")} />;
  return (
    <>
      {classes.length === 0 ? (
        <Empty icon="people">{t("learnNoClasses")}</Empty>
      ) : (
        <div className="learn-chips">
          {classes.map(each => (
            <ClassChip key={each.id} lop={each} />
          ))}
          <button
            type="button"
            className="pane-item learn-chip learn-chip-new"
            aria-expanded={isFormOpen}
            onClick={() => setFormOpen(!isFormOpen)}
          >
            <strong>{t("learnNewClass")}</strong>
            <span className="pane-note">
              {t(isFormOpen ? "learnNewClassCollapse" : "learnNewClassExpand")}
            </span>
          </button>
        </div>
      )}
      <p className="pane-note">{t("learnNoCloseRename")}</p>
      {(isFormOpen || classes.length === 0) && <LearnNewClassForm />}
      {classes.length > 0 && <ChosenClass />}
    </>
  );
}

/**
 * One class as a toggle button: pressing the chosen one again clears the choice.
 */
function ClassChip({ lop }: { lop: LearnClass }) {
  const t = useText();
  const { lopDangChon, chonLop } = useLearn();
  const isChosen = lop.id === lopDangChon;
  // In the line of details, null leaves a part out while zero stays. A class with khoi 5,
  // soHocSinh 0 and soBaiGiao null shows its grade and "0" pupils, but nothing on assignments.
  return (
    <button
      type="button"
      className="pane-item learn-chip"
      aria-pressed={isChosen}
      onClick={() => chonLop(isChosen ? undefined : lop.id)}
    >
      <strong>
        {lop.ten} {isChosen && <Badge tone="accent">{t("learnChipSelected")}</Badge>}
      </strong>
      <span className="pane-note">
        {dotted(
          subjectLabel(lop.mon, t),
          lop.khoi !== null && `${t("learnGradeShort")} ${lop.khoi}`,
          lop.soHocSinh !== null && `${lop.soHocSinh} ${t("learnStudentsUnit")}`,
          lop.soBaiGiao !== null && `${lop.soBaiGiao} ${t("learnAssignmentsUnit")}`,
          lop.dongLuc && t("learnClosed"),
        )}
      </span>
    </button>
  );
}

/**
 * Checks in order: no choice, no details yet, details. As `loading` is looked at only when there
 * are no details, a reload that keeps the current ones does not replace the forms below with a
 * loading text, which would lose what is typed in them.
 */
function ChosenClass() {
  const t = useText();
  const { lopDangChon, chiTiet, showTab } = useLearn();
  const detail = chiTiet.current;
  if (lopDangChon === undefined) return <Empty icon="people">{t("learnPickClassHint")}</Empty>;
  if (!detail)
    return chiTiet.loading ? (
      <Loading text={t("learnBusy")} />
    ) : (
      <Empty icon="warning">{t("learnClassLoadFailed")}</Empty>
    );
  return (
    <>
      <LearnClassOverview chiTiet={detail} />
      <LearnStudentTable chiTiet={detail} />
      <LearnAddStudentForm lop={detail.lop} />
      <div className="pane-row">
        <p className="pane-note pane-grow">
          {t("learnClassCreatedAt")} {learnDateText(detail.lop.taoLuc)}
        </p>
        <Button onClick={() => showTab("bai-tap")}>{t("learnGoAssignments")}</Button>
      </div>
    </>
  );
}

/**
 * The subject needs a valid start, because the form checks only the name before it lets the
 * teacher send.
 */
const blank = { name: "", grade: "", mon: "toan" };

function LearnNewClassForm() {
  const t = useText();
  const { source, lop, addOnce } = useLearn();
  const [{ name, grade, mon }, change, clear] = useTyped("class", blank);
  const [failure, setFailure] = useState<string>();
  const [busy, run] = useBusy();
  // Builds the class from the fields. Name " 5A " and grade "5" become "5A" and 5; a blank grade
  // becomes null, where Number("") would have given 0.
  async function create() {
    const made = { ten: name.trim(), mon, khoi: grade.trim() ? Number(grade) : null };
    const refusal = await addOnce("class", {
      thing: JSON.stringify(made),
      known: lop.value,
      load: source.dsLop,
      // Tells whether a class in a list is the one being made. The comparison is strict, so `made`
      // has to hold the trimmed name and a number or null for the grade, as it does above.
      isIt: ({ ten, mon, khoi }) => ten === made.ten && mon === made.mon && khoi === made.khoi,
      send: () => source.taoLop(made),
      onFailure: setFailure,
    });
    // Undefined stands for success and removes an earlier failure from the form.
    setFailure(refusal);
    // Passes the name and grade as they were when the form was sent. After a refusal they stay in
    // the fields. The subject is not among them.
    if (refusal === undefined) clear({ name, grade });
  }
  return (
    <Card title={t("learnNewClass")}>
      <Form className="pane-fields" onSend={() => run(create)}>
        <TextField
          label={t("learnClassName")}
          maxLength={120}
          value={name}
          onChange={event => change({ name: event.target.value })}
        />
        <Labelled label={t("learnSubject")}>
          <Select
            label={t("learnSubject")}
            value={mon}
            options={learnSubjects.map(value => ({ value, label: subjectLabel(value, t) }))}
            onChange={mon => change({ mon })}
          />
        </Labelled>
        <TextField
          type="number"
          min={1}
          max={12}
          label={t("learnGrade")}
          value={grade}
          onChange={event => change({ grade: event.target.value })}
        />
        <Button type="submit" look="primary" disabled={!name.trim()} aria-disabled={busy}>
          {t(busy ? "learnBusy" : "learnCreate")}
        </Button>
      </Form>
      <Problem text={failure} />
    </Card>
  );
}
