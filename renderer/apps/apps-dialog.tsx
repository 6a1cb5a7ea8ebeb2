/*
 * Lists the apps that the tray can show, in the tray's order, each with a switch. The switches
 * read their position from the store and dispatch each change to it, so the dialog holds no state
 * of its own. An app without an entry in `appsVisible` counts as off.
 */
import { Button, Switch } from "../../ui/index.ts";
import { CoveringDialog } from "../documents/index.ts";
import { useI18n } from "../i18n/index.ts";
import { useApp } from "../store/index.ts";
import { AppLogo } from "./app-logo.tsx";
import { appTitle, trayApps } from "./catalogue.ts";

/** Chooses which apps the tray shows. */
export function AppsDialog() {
  const { t, lang } = useI18n();
  const { state, dispatch } = useApp();
  // Closing has nothing to save or undo, since each switch has already taken effect.
  const close = () => dispatch({ type: "manageApps", open: false });
  return (
    <CoveringDialog
      title={t("manageApps")}
      lead={t("trayHint")}
      onClose={close}
      actions={<Button onClick={close}>{t("close")}</Button>}
    >
      <ul className="apps-list">
        {trayApps().map(app => (
          <li key={app.appId}>
            {/* biome-ignore lint/a11y/noLabelWithoutControl: the switch is its control */}
            <label className="apps-row">
              <AppLogo app={app} size={32} />
              <span className="apps-row-title">{appTitle(app, lang)}</span>
              <Switch
                checked={state.appsVisible[app.appId] ?? false}
                onChange={() => dispatch({ type: "toggleApp", id: app.appId })}
              />
            </label>
          </li>
        ))}
      </ul>
    </CoveringDialog>
  );
}
