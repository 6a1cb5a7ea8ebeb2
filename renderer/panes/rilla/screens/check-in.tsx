/*
 * Shows today's shift, sends the next punch and lists the day's logs, the work places and the
 * leave requests. The status from the site picks a row of one table, and that row gives the badge,
 * the button's text and the kind of punch to send. Where a photo is needed, the screen holds it
 * and keeps the card's button waiting until it is there. The worked minutes are the site's figure
 * plus the time since it was read, counted on the window's own clock.
 */
import { type ReactNode, useEffect, useState } from "react";
import { lookup } from "../../../../main/common/values.ts";
import { Badge, Button, Spinner, Table } from "../../../../ui/index.ts";
import { Card, ConfirmDialog, Stat, useBusy, useText } from "../../common/index.ts";
import type { Checkin } from "../records.ts";
import { useRilla } from "../state.tsx";
import { timeOfDay, workedText } from "../times.ts";
import { LeaveForm, LeaveHistory } from "./leave.tsx";

/**
 * The keys are the site's status values. A row without `next` has no punch to send, and its button
 * is disabled.
 */
const statuses = {
  not_in: { label: "rillaStatusNotIn", tone: "warning", next: "IN", action: "rillaPunchIn" },
  working: { label: "rillaStatusWorking", tone: "success", next: "OUT", action: "rillaPunchOut" },
  out: { label: "rillaStatusOut", tone: undefined, next: undefined, action: "rillaPunchDone" },
} as const;
type Status = (typeof statuses)[keyof typeof statuses];

/** So long the end of a shift is more likely a slip than meant. */
const justBegunMinutes = 5;

/** Today's shift with its punches, and the requests for leave. */
export function CheckinScreen() {
  const t = useText();
  const { checkin, settings, needsPhoto } = useRilla();
  // The photo is a data URL held above both card and field, since the field sets it and the card
  // sends it with the punch.
  const [photo, setPhoto] = useState<string>();
  return (
    <div className="pane-columns">
      <CheckinCard photo={photo} isWaiting={needsPhoto && !photo}>
        {needsPhoto && <PhotoField photo={photo} onChange={setPhoto} />}
      </CheckinCard>
      <Card title={t("rillaCheckinHistory")}>
        {checkin.logs.length === 0 ? (
          <p className="pane-note">{t("rillaNoData")}</p>
        ) : (
          <Table
            label={t("rillaCheckinHistory")}
            head={[t("rillaLogTime"), t("rillaLogType"), t("rillaLogDevice")]}
          >
            {checkin.logs.map(({ name, time, log_type, device_id }) => (
              <tr key={name}>
                <td>{timeOfDay(time)}</td>
                <td>{t(log_type === "IN" ? "rillaPunchIn" : "rillaPunchOut")}</td>
                <td>{device_id}</td>
              </tr>
            ))}
          </Table>
        )}
        <h3>{t("rillaLocations")}</h3>
        {settings.locations.map(({ location_name, radius_m }) => (
          <p key={location_name} className="pane-row">
            <span className="pane-grow">{location_name}</span>
            <span className="pane-note">{radius_m} m</span>
          </p>
        ))}
      </Card>
      <LeaveForm />
      <LeaveHistory />
    </div>
  );
}

/** How the day stands, and the button for its next punch. */
export function CheckinCard({
  photo,
  isWaiting,
  children,
}: {
  photo?: string | undefined;
  /**
   * Set while something the punch needs is still missing; it disables the button but leaves the
   * rest of the card as it is.
   */
  isWaiting?: boolean;
  children?: ReactNode;
}) {
  const t = useText();
  const { connected, checkin, punch } = useRilla();
  const worked = useWorkedMinutes(checkin);
  const [busy, run] = useBusy();
  const [isAsking, setAsking] = useState(false);
  // A status the table does not know is treated as `out`, so the button is disabled instead of
  // sending a punch of the wrong kind.
  const { label, tone, next, action } = lookup<Status>(statuses, checkin.status) ?? statuses.out;
  // Takes the first "IN" in the order the logs came; with none, the card shows a dash.
  const firstIn = checkin.logs.find(({ log_type }) => log_type === "IN");
  // Serves both the direct press and the dialog's confirmation. Without a next punch it does
  // nothing.
  const send = () => next && run(() => punch(next, photo));
  // The button for the way out stands where the one for the way in was pressed, perhaps more than once.
  const press = () => {
    // Only the way out is asked about: at 4 worked minutes the dialog opens, at 5 the punch goes
    // straight off.
    if (next === "OUT" && worked < justBegunMinutes) setAsking(true);
    else send();
  };
  return (
    <Card title={t("rillaOverviewCheckinTitle")} tools={<Badge tone={tone}>{t(label)}</Badge>}>
      <div className="pane-stats rilla-shift">
        <Stat label={t("rillaFirstIn")} value={firstIn ? timeOfDay(firstIn.time) : "—"} />
        <Stat label={t("rillaWorkedMinutes")} value={workedText(worked)} />
        {checkin.late_minutes > 0 && (
          <Stat tone="warning" label={t("rillaLateMinutes")} value={`${checkin.late_minutes}m`} />
        )}
      </div>
      {children}
      <Button
        look="primary"
        disabled={!connected || !next || isWaiting}
        aria-disabled={busy}
        onClick={press}
      >
        {busy && <Spinner label={t("rillaConnectBusy")} />}
        {t(action)}
      </Button>
      {isAsking && (
        <ConfirmDialog
          title={t("rillaPunchOut")}
          text={t("rillaPunchOutEarly")}
          action={t("rillaPunchOut")}
          onConfirm={send}
          onClose={() => setAsking(false)}
        />
      )}
    </Card>
  );
}

/** The minutes go on while the shift does. */
function useWorkedMinutes({ status, worked_minutes, readAt }: Checkin): number {
  // Only moves once a minute, so it can be older than a check-in that has just been read.
  const [now, setNow] = useState(() => performance.now());
  useEffect(() => {
    // Runs in every status, but the ticks only add minutes while the status is "working".
    const timer = setInterval(() => setNow(performance.now()), 60_000);
    return () => clearInterval(timer);
  }, []);
  // A punch brings a fresh readAt that may lie after the last tick. Without the lower bound of 0
  // the difference would be negative and take a minute off the site's figure.
  const since = status === "working" ? Math.max(0, now - readAt) : 0;
  // With 125 minutes from the site, readAt at 10,000 and now at 190,000, 180,000 ms have passed,
  // which makes 3 whole minutes and 128 in all.
  return worked_minutes + Math.floor(since / 60_000);
}

function PhotoField({
  photo,
  onChange,
}: {
  photo: string | undefined;
  onChange: (photo: string | undefined) => void;
}) {
  const t = useText();
  function read(file: File | undefined) {
    // The old photo goes first, so it cannot be sent while the new one is still being read. If no
    // file was chosen, or the read fails, there is no photo and the button keeps waiting.
    onChange(undefined);
    if (!file) return;
    const reader = new FileReader();
    // readAsDataURL gives text that serves both as the preview's source and as the photo sent with
    // the punch.
    reader.onload = () => onChange(String(reader.result));
    reader.readAsDataURL(file);
  }
  return (
    <>
      <label className="button rilla-photo-button">
        {t("rillaSelfieLabel")}
        <input
          type="file"
          accept="image/*"
          capture="user"
          onChange={event => read(event.target.files?.[0])}
        />
      </label>
      {photo ? (
        <img className="rilla-photo" src={photo} alt={t("rillaSelfieLabel")} />
      ) : (
        <p className="pane-note">{t("rillaSelfieRequired")}</p>
      )}
    </>
  );
}
