/*
 * Holds the form for a leave request and the list of requests made so far. What is typed is kept
 * through useTyped under one name and cleared only once applyLeave reports success. The list comes
 * straight from the shared Rilla state, in the order it has there.
 */
import { Badge, Button, Labelled, Select } from "../../../../ui/index.ts";
import { Card, DateField, Form, useBusy, useText, useTyped } from "../../common/index.ts";
import { useRilla } from "../state.tsx";
import { dayText } from "../times.ts";

/**
 * The keys are the fields that applyLeave receives, and each must be filled before the form can be
 * sent.
 */
const blank = { leave_type: "", from_date: "", to_date: "", reason: "" };

export function LeaveForm() {
  const t = useText();
  const { leaveTypes, applyLeave } = useRilla();
  const [fields, change, clear] = useTyped("leave", blank);
  const [busy, run] = useBusy();
  // Until a type is chosen, the first one counts as chosen, both on show and when sent. With no
  // types at all it stays "", which keeps the button disabled.
  const form = { ...fields, leave_type: fields.leave_type || leaveTypes[0] || "" };
  // Spaces alone do not count: a reason of "  " trims to "" and the form is not whole.
  const isWhole = Object.values(form).every(value => value.trim());
  // Gives a date field its value and its handler together, so the two cannot end up on different
  // names.
  const field = (name: keyof typeof blank) => ({
    value: fields[name],
    onChange: (value: string) => change({ [name]: value }),
  });
  async function send() {
    // Clears with `fields` and not `form`, since `form` may hold the first leave type where the
    // user has chosen none, and so differ from what was typed.
    if (await applyLeave(form)) clear(fields);
  }
  return (
    <Card title={t("rillaLeaveTitle")}>
      <Form className="pane-stack" onSend={() => run(send)}>
        <Labelled label={t("rillaLeaveType")}>
          <Select
            label={t("rillaLeaveType")}
            value={form.leave_type}
            options={leaveTypes.map(name => ({ value: name, label: name }))}
            onChange={leave_type => change({ leave_type })}
          />
        </Labelled>
        <div className="pane-fields">
          <DateField label={t("rillaLeaveFrom")} {...field("from_date")} />
          <DateField label={t("rillaLeaveTo")} {...field("to_date")} />
        </div>
        <Labelled label={t("rillaLeaveReason")}>
          <textarea
            className="input"
            rows={2}
            placeholder={t("rillaLeaveReasonPlaceholder")}
            value={fields.reason}
            onChange={event => change({ reason: event.target.value })}
          />
        </Labelled>
        <Button type="submit" disabled={!isWhole} aria-disabled={busy}>
          {t("rillaLeaveSubmit")}
        </Button>
      </Form>
    </Card>
  );
}

/**
 * The text shown under each request is its `description`, while the form above sends it as
 * `reason`.
 */
export function LeaveHistory() {
  const t = useText();
  const { leaveApplications } = useRilla();
  return (
    <Card title={t("rillaLeaveHistory")}>
      {leaveApplications.length === 0 && <p className="pane-note">{t("rillaNoData")}</p>}
      {leaveApplications.map(({ name, leave_type, status, from_date, to_date, description }) => (
        <div key={name}>
          <p className="pane-row">
            <strong className="pane-grow">{leave_type}</strong>
            <Badge>{status}</Badge>
          </p>
          <p className="pane-note">
            {dayText(from_date)} → {dayText(to_date)}
          </p>
          <p>{description}</p>
        </div>
      ))}
    </Card>
  );
}
