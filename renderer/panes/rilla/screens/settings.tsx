/*
 * Draws the connection section and, once data has loaded, the settings form. Edits are held as a
 * partial overlay on the loaded settings, and the rows show the two merged. Submitting sends the
 * merged whole through `saveSettings`, and the overlay is dropped when that succeeds. Users who
 * may not edit get the same rows with plain values in place of controls, and no save button.
 */
import { type ReactNode, useState } from "react";
import { Badge, Button, Notice, Segments, Switch, Table } from "../../../../ui/index.ts";
import type { MessageKey } from "../../../i18n/index.ts";
import { Card, Form, useBusy, useText } from "../../common/index.ts";
import type { RillaSettings } from "../records.ts";
import { useRilla } from "../state.tsx";
import { RillaConnectSection } from "./connection.tsx";

/**
 * The keys are the stored values of `checkin_mode`, not display text. "GPS + Selfie" is also
 * compared literally in the pane's state to decide whether a photo is needed, so the two must
 * change together.
 */
const modeLabels = {
  GPS: "rillaSettingsModeGps",
  "GPS + Selfie": "rillaSettingsModeGpsSelfie",
  Any: "rillaSettingsModeAny",
} as const;

/**
 * The names of the settings whose value fits T: the others map to `never`, which vanishes from the
 * union. `NameOf<boolean>` thus takes "agent_enabled" but rejects "max_gps_accuracy_m" at compile
 * time.
 */
type NameOf<T> = {
  [K in keyof RillaSettings]: RillaSettings[K] extends T ? K : never;
}[keyof RillaSettings];

/** The connection, and the organisation's settings, which only an administrator changes. */
export function RillaSettingsScreen() {
  // Until the first load, `settings` holds only the defaults of `noData`. The form waits for real
  // data, so that those defaults can't be edited and saved over the site's settings.
  const { isLoaded } = useRilla();
  return (
    <>
      <RillaConnectSection />
      {isLoaded && <SettingsForm />}
    </>
  );
}

function SettingsForm() {
  const t = useText();
  const { settings, canEditSettings: mayEdit, saveSettings } = useRilla();
  // Holds only the fields touched since the last successful save; the save button is disabled
  // while it has no keys. Setting a field back to its old value leaves its key here, so the button
  // stays enabled.
  const [changes, setChanges] = useState<Partial<RillaSettings>>({});
  const [busy, run] = useBusy();
  // The edits must be spread last to win. With `agent_enabled` loaded as false and changed to
  // true, this gives true, while untouched fields follow whatever a reload brings.
  const shown = { ...settings, ...changes };
  const change = (part: Partial<RillaSettings>) => setChanges({ ...changes, ...part });
  const modes = Object.entries(modeLabels).map(([value, label]) => ({ value, label: t(label) }));
  // `saveSettings` resolves after it has also tried to reload, so the overlay is dropped only then
  // and the old values don't flash up in between. When it gives false, the edits stay for another
  // try.
  async function save() {
    if (await saveSettings(shown)) setChanges({});
  }

  // Callers pass both forms of the setting, and the right to edit picks one. The label here is
  // plain text, not tied to the control, which is why the controls carry a label of their own.
  const row = (label: MessageKey, control: ReactNode, value: ReactNode) => (
    <div className="pane-row rilla-setting">
      <span className="pane-grow">{t(label)}</span>
      {mayEdit ? control : value}
    </div>
  );
  const flagRow = (label: MessageKey, name: NameOf<boolean>) =>
    row(
      label,
      <Switch
        aria-label={t(label)}
        checked={shown[name]}
        onChange={event => change({ [name]: event.target.checked })}
      />,
      <OnOffBadge isOn={shown[name]} />,
    );
  // The input is uncontrolled: clearing it records 0 in `changes`, yet the field stays empty for
  // typing instead of jumping to "0". Text that is no number also counts as 0, so NaN never gets
  // into the settings. The unit appears only in the read-only form, as in "50 m".
  const numberRow = (label: MessageKey, name: NameOf<number>, unit = "") =>
    row(
      label,
      <input
        type="number"
        min={0}
        className="input"
        aria-label={t(label)}
        defaultValue={shown[name]}
        onChange={event => change({ [name]: Number(event.target.value) || 0 })}
      />,
      `${shown[name]}${unit}`,
    );

  return (
    <Form className="pane-stack" onSend={() => run(save)}>
      {!mayEdit && <Notice>{t("rillaSettingsReadonly")}</Notice>}
      <Card title={t("rillaSettingsCheckinGroup")}>
        {flagRow("rillaSettingsGeofenceRequired", "geofence_required")}
        {numberRow("rillaSettingsMaxAccuracy", "max_gps_accuracy_m", " m")}
        {row(
          "rillaSettingsCheckinMode",
          <Segments
            label={t("rillaSettingsCheckinMode")}
            value={shown.checkin_mode}
            options={modes}
            onChange={checkin_mode => change({ checkin_mode })}
          />,
          modes.find(({ value }) => value === shown.checkin_mode)?.label,
        )}
        <p className="pane-note">
          <strong>{t("rillaSettingsModeGpsSelfie")}</strong>:{" "}
          {t("rillaSettingsCheckinModeSelfieHint")}
        </p>
      </Card>
      <Locations locations={settings.locations} />
      <Card title={t("rillaSettingsAgentGroup")}>
        {flagRow("rillaSettingsAgentEnabled", "agent_enabled")}
        {flagRow("rillaSettingsAgentConfirm", "agent_write_requires_confirmation")}
        {row(
          "rillaSettingsAgentModel",
          <input
            className="input"
            aria-label={t("rillaSettingsAgentModel")}
            value={shown.agent_model}
            onChange={event => change({ agent_model: event.target.value })}
          />,
          shown.agent_model,
        )}
        {numberRow("rillaSettingsAgentBudget", "agent_daily_token_budget_per_user")}
      </Card>
      {mayEdit && (
        <div>
          <Button
            type="submit"
            look="primary"
            disabled={Object.keys(changes).length === 0}
            aria-disabled={busy}
          >
            {t("rillaSettingsSave")}
          </Button>
        </div>
      )}
    </Form>
  );
}

/**
 * Stands in for the switch when the user may only read.
 */
function OnOffBadge({ isOn }: { isOn: boolean }) {
  const t = useText();
  return (
    <Badge tone={isOn ? "success" : undefined}>
      {t(isOn ? "rillaSettingsOn" : "rillaSettingsOff")}
    </Badge>
  );
}

/**
 * Takes the loaded locations rather than the merged settings, since nothing in this form edits
 * them. Rows are keyed by `location_name`, so names must differ within the list.
 */
function Locations({ locations }: Pick<RillaSettings, "locations">) {
  const t = useText();
  const head = [
    t("rillaSettingsLocationName"),
    t("rillaSettingsLocationCoords"),
    t("rillaSettingsLocationRadius"),
  ];
  return (
    <Card title={t("rillaSettingsLocationsGroup")}>
      {locations.length === 0 ? (
        <p className="pane-note">{t("rillaNoData")}</p>
      ) : (
        <Table label={t("rillaSettingsLocationsGroup")} head={head}>
          {locations.map(({ location_name, latitude, longitude, radius_m }) => (
            <tr key={location_name}>
              <td>{location_name}</td>
              <td>
                {latitude}, {longitude}
              </td>
              <td>{radius_m} m</td>
            </tr>
          ))}
        </Table>
      )}
    </Card>
  );
}
