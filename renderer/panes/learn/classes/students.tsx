/*
 * Lists a class's pupils with a button to remove each, and adds a pupil in two steps. A removal
 * waits for the dialog's confirmation and then goes through runLearnWrite, which answers with a
 * failure text or undefined. Adding asks for a code for the typed phone first, then swaps phone
 * and code for a veXem and passes that to themHocSinh with the class id. Both steps share the
 * phone field, the busy state and a single outcome shown below them.
 */
import { useRef, useState } from "react";
import { errorMessage } from "../../../../main/common/loose-values.ts";
import { Button, Notice, Table, TextField } from "../../../../ui/index.ts";
import type { MessageKey } from "../../../i18n/index.ts";
import { Card, ConfirmDialog, Form, Problem, useBusy, useText } from "../../common/index.ts";
import type { LearnClass, LearnClassDetail, LearnStudent } from "../records.ts";
import { useLearn } from "../state.tsx";

/**
 * The cells of a row follow this order by hand, so a change here needs the same change there. The
 * head gets a fifth, empty entry for the column with the button.
 */
const columns = [
  "learnStudentName",
  "learnStudentGrade",
  "learnParentPhone",
  "learnConsent",
] as const;

export function LearnStudentTable({ chiTiet: { lop, hocSinh } }: { chiTiet: LearnClassDetail }) {
  const t = useText();
  const { runLearnWrite } = useLearn();
  // The pupil whose removal is being asked about; the dialog is there as long as this is set.
  const [leaving, setLeaving] = useState<LearnStudent>();
  const [failure, setFailure] = useState<string>();
  // Success gives undefined, which also takes away the text of an earlier failure.
  const remove = async ({ id }: LearnStudent) =>
    setFailure(await runLearnWrite(source => source.botHocSinh(lop.id, id)));
  return (
    <Card className="learn-stacked" title={t("learnStudents")}>
      <Problem text={failure} />
      {hocSinh.length === 0 ? (
        <p className="pane-note">{t("learnNoStudents")}</p>
      ) : (
        <Table label={t("learnStudents")} head={[...columns.map(key => t(key)), ""]}>
          {hocSinh.map(pupil => (
            <tr key={pupil.id}>
              <td className="learn-name">{pupil.ten}</td>
              <td data-title={t("learnStudentGrade")}>{pupil.lop ?? "—"}</td>
              <td>{pupil.soPhuHuynh}</td>
              <td
                data-title={t("learnConsent")}
                className={pupil.dongYConHan ? "pane-success" : "pane-danger"}
              >
                {t(pupil.dongYConHan ? "learnConsentOk" : "learnConsentExpired")}
              </td>
              <td className="learn-actions">
                <Button small onClick={() => setLeaving(pupil)}>
                  {t("learnRemove")}
                </Button>
              </td>
            </tr>
          ))}
        </Table>
      )}
      {leaving && (
        <ConfirmDialog
          title={leaving.ten}
          text={t("learnRemoveConfirm")}
          action={t("learnRemove")}
          onConfirm={() => remove(leaving)}
          onClose={() => setLeaving(undefined)}
        />
      )}
    </Card>
  );
}

/** A pupil joins by a code that is sent to the parent's phone, and that the parent reads to the teacher. */
export function LearnAddStudentForm({ lop }: { lop: LearnClass }) {
  const t = useText();
  const { source, runLearnWrite } = useLearn();
  const [phone, setPhone] = useState("");
  const [code, setCode] = useState("");
  const [outcome, setOutcome] = useState<{ done?: MessageKey; failure?: string }>({});
  const [busy, run] = useBusy();

  // Runs either form's work. A text from `work` counts as its failure, and undefined means that
  // `done` can be announced.
  const step = (done: MessageKey, work: () => Promise<string | undefined>) =>
    run(async () => {
      // Emptied before the work starts, so that the notice of the last step does not stand beside
      // a running one.
      setOutcome({});
      const failure = await work();
      setOutcome(failure === undefined ? { done } : { failure });
    });
  // A code counts once: what it was swapped for serves the next attempt, too.
  const swapped = useRef<{ typed: string; veXem: string }>(undefined);
  // Gives the veXem for what is typed now. If themHocSinh fails after the swap, pressing again
  // with the same phone and code skips xacNhanMa; another phone or code is swapped anew.
  async function ticket(): Promise<string> {
    const typed = `${phone.trim()} ${code.trim()}`;
    // When xacNhanMa rejects, nothing is assigned, so the next attempt asks again.
    if (swapped.current?.typed !== typed)
      swapped.current = { typed, veXem: await source.xacNhanMa(phone.trim(), code.trim()) };
    return swapped.current.veXem;
  }
  // Turns a rejection into its message, as `step` takes a returned text, not a thrown error, for a
  // failure.
  const askCode = () => source.xinMa(phone.trim(), lop.mon).then(() => undefined, errorMessage);
  const add = () =>
    runLearnWrite(async () => {
      await source.themHocSinh(lop.id, await ticket());
      // Reached only when themHocSinh has resolved: after a failure both fields keep their text
      // for another try.
      setPhone("");
      setCode("");
    });

  return (
    <Card title={t("learnAddStudent")}>
      <p className="pane-note">{t("learnAddStudentHint")}</p>
      <Form className="pane-fields learn-step" onSend={() => step("learnCodeSent", askCode)}>
        <TextField
          type="tel"
          label={t("learnParentPhoneInput")}
          value={phone}
          onChange={event => setPhone(event.target.value)}
        />
        <Button type="submit" disabled={!phone.trim()} aria-disabled={busy}>
          {t("learnAskCode")}
        </Button>
      </Form>
      <Form className="pane-fields learn-step" onSend={() => step("learnStudentAdded", add)}>
        <TextField
          inputMode="numeric"
          label={t("learnCode")}
          value={code}
          onChange={event => setCode(event.target.value)}
        />
        <Button type="submit" disabled={!phone.trim() || !code.trim()} aria-disabled={busy}>
          {t("learnConfirmAdd")}
        </Button>
      </Form>
      {outcome.done && <Notice tone="success">{t(outcome.done)}</Notice>}
      <Problem text={outcome.failure} />
    </Card>
  );
}
