/*
 * Shows what the chosen class has been given and a form to give it another lesson. Both parts draw
 * on the class detail in the shared learn state; without one, the tab shows a loading text or a
 * hint to choose a class. In the form, the lesson picker and a text field write the same key, so
 * the last one used wins. Sending goes through `addOnce`, which gets the current list and a way to
 * read it again.
 */
import { type ChangeEvent, useState } from "react";
import { Button, Table, TextField } from "../../../../ui/index.ts";
import {
  Card,
  DateField,
  Form,
  Loading,
  Problem,
  useBusy,
  useText,
  useTyped,
} from "../../common/index.ts";
import { dotted, learnDateText, localDueToIso, subjectLabel } from "../formats.ts";
import { ChooseFirst } from "../pieces.tsx";
import type { LearnAssignment, LearnClass } from "../records.ts";
import { useLearn } from "../state.tsx";
import { LearnLessonPicker } from "./lesson-picker.tsx";

/**
 * The order must match the cells in AssignmentRow. The table adds an empty heading for the
 * buttons.
 */
const columns = [
  "learnAssignTitle",
  "learnLessonKeyShort",
  "learnDueLabel",
  "learnPoolLabel",
] as const;

/** What the chosen class has been given, and the form that gives it more. */
export function LearnAssignmentsTab() {
  const t = useText();
  const { chiTiet } = useLearn();
  // Loading counts only while there is no detail at all; during a reload the present one stays on
  // screen.
  if (!chiTiet.current)
    return chiTiet.loading ? (
      <Loading text={t("learnBusy")} />
    ) : (
      <ChooseFirst hint="learnPickClassFirst" tab="lop" />
    );
  const { lop, baiGiao } = chiTiet.current;
  // The key on the form makes React build a new one for another class, so a failure text or lesson
  // filter does not carry over.
  return (
    <>
      <Card
        className="learn-stacked"
        title={`${t("learnAssignments")} — ${lop.ten} (${subjectLabel(lop.mon, t)})`}
      >
        {baiGiao.length === 0 ? (
          <p>{t("learnNoAssignments")}</p>
        ) : (
          <Table label={t("learnAssignments")} head={[...columns.map(key => t(key)), ""]}>
            {baiGiao.map(each => (
              <AssignmentRow key={each.id} baiGiao={each} />
            ))}
          </Table>
        )}
        <p className="pane-note">{t("learnNoCancelAssignment")}</p>
      </Card>
      <LearnAssignForm key={lop.id} lop={lop} baiGiao={baiGiao} />
    </>
  );
}

function AssignmentRow({
  baiGiao: { id, tieuDe, khoaBai, hanLuc, huyLuc, coTrongBe },
}: {
  baiGiao: LearnAssignment;
}) {
  const t = useText();
  const { chonBai, showTab } = useLearn();
  // Both calls are needed: `showTab` alone would leave the earlier choice of assignment in place.
  function show(tab: "cham-bai" | "ket-qua") {
    chonBai(id);
    showTab(tab);
  }
  // A cancelled assignment keeps its row, dimmed and marked beside its title.
  return (
    <tr className={huyLuc ? "pane-note" : undefined}>
      <td className="learn-name">{dotted(tieuDe, huyLuc && t("learnCancelled"))}</td>
      <td>
        <code>{khoaBai}</code>
      </td>
      <td data-title={t("learnDueLabel")}>{hanLuc ? learnDateText(hanLuc) : t("learnNoDue")}</td>
      <td className={coTrongBe ? "pane-success" : "pane-danger"}>
        {t(coTrongBe ? "learnInPool" : "learnNotInPool")}
      </td>
      <td className="learn-actions">
        <Button small onClick={() => show("cham-bai")}>
          {t("learnGoGrading")}
        </Button>
        <Button small onClick={() => show("ket-qua")}>
          {t("learnViewResults")}
        </Button>
      </td>
    </tr>
  );
}

const blank = { key: "", title: "", due: "" };

function LearnAssignForm({ lop, baiGiao }: { lop: LearnClass; baiGiao: LearnAssignment[] }) {
  const t = useText();
  const { source, addOnce } = useLearn();
  // Holds the class id, so typed text and sending are kept apart by class: id 7 gives "assign 7".
  const form = `assign ${lop.id}`;
  const [fields, change, clear] = useTyped(form, blank);
  const [failure, setFailure] = useState<string>();
  const [busy, run] = useBusy();
  // Trimmed copies for sending and for the button's check; the fields keep what was typed. A title
  // of spaces alone therefore leaves the button disabled.
  const work = {
    khoaBai: fields.key.trim(),
    tieuDe: fields.title.trim(),
    hanLuc: localDueToIso(fields.due),
  };
  const field = (name: keyof typeof blank) => ({
    value: fields[name],
    // The computed name changes one field and leaves the other two out of the change.
    onChange: (event: ChangeEvent<HTMLInputElement>) => change({ [name]: event.target.value }),
  });
  async function assign() {
    const refusal = await addOnce(form, {
      thing: JSON.stringify(work),
      known: baiGiao,
      // Reads the list anew from the source, while `known` is the list as this render has it.
      load: async () => (await source.chiTiet(lop.id)).baiGiao,
      // Compares key and title only, so an assignment with another due time still counts as the
      // same one.
      isIt: ({ khoaBai, tieuDe }) => khoaBai === work.khoaBai && tieuDe === work.tieuDe,
      send: () => source.giaoBai(lop.id, work),
      onFailure: setFailure,
    });
    // No refusal means success: `undefined` also takes away an earlier failure text. After a
    // refusal the fields stay filled for another try.
    setFailure(refusal);
    if (refusal === undefined) clear(fields);
  }
  // The picker has a form of its own, so it stands beside this one, as HTML forms cannot be
  // nested. Picking a lesson fills in the key but not the title.
  return (
    <Card title={t("learnAssign")}>
      <LearnLessonPicker lop={lop} value={fields.key} onChange={key => change({ key })} />
      <Form className="pane-stack" onSend={() => run(assign)}>
        <div className="pane-fields learn-assign">
          <TextField label={t("learnAssignTitle")} maxLength={200} {...field("title")} />
          <TextField label={t("learnLessonManual")} maxLength={120} {...field("key")} />
          <DateField
            withTime
            label={t("learnDue")}
            value={fields.due}
            onChange={due => change({ due })}
          />
        </div>
        <div className="pane-row">
          <p className="pane-grow">
            {t("learnLessonChosen")}:{" "}
            {work.khoaBai ? <code>{work.khoaBai}</code> : t("learnLessonNotChosen")}
          </p>
          <Button
            type="submit"
            look="primary"
            disabled={!work.khoaBai || !work.tieuDe}
            aria-disabled={busy}
          >
            {t(busy ? "learnBusy" : "learnAssign")}
          </Button>
        </div>
      </Form>
      <Problem text={failure} />
      <p className="pane-note">{t("learnLessonKeyHint")}</p>
    </Card>
  );
}
