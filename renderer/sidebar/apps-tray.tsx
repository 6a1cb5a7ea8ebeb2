import { screenOf } from "../../main/common/file-types.ts";
import { Icon } from "../../ui/index.ts";
import { AppLogo, appTitle, trayApps } from "../apps/index.ts";
import { tavri } from "../bridge.ts";
import { openZundaTab } from "../documents/index.ts";
import { type Language, useI18n } from "../i18n/index.ts";
import { type AppStore, useAppStore, useAppValue } from "../store/index.ts";
import { activePaneApp, trayClickMode } from "./active-pane-app.ts";

/** Where each app leads. */
const openers: Record<string, (dispatch: AppStore["dispatch"], lang: Language) => void> = {
  telvo(dispatch) {
    dispatch({ type: "route", route: { name: "telvo" } });
    void turnToDocuments();
  },
  zunda(dispatch) {
    dispatch({ type: "route", route: { name: "zunda" } });
    void openZundaTab();
  },
  drive: dispatch => dispatch({ type: "route", route: { name: "drive", tab: "kho" } }),
  rilla: dispatch => dispatch({ type: "route", route: { name: "rilla", tab: "tong-quan" } }),
  learn: dispatch => dispatch({ type: "route", route: { name: "learn", tab: "lop" } }),
  parlo: (_, lang) => void tavri()?.parlo.mo(lang),
};

/** The document in front gets the keyboard. A 3D view has no place there: the home tab takes its own. */
async function turnToDocuments() {
  const docTabs = tavri()?.docTabs;
  const active = (await docTabs?.list())?.find(tab => tab.active);
  if (active) await docTabs?.activate(screenOf(active.kind) === "telvo" ? active.id : "home");
}

/** The apps the user has chosen, and the way to choose them. */
export function AppsTray() {
  const { t, lang } = useI18n();
  const { dispatch } = useAppStore();
  const visible = useAppValue(state => state.appsVisible);
  const active = useAppValue(activePaneApp);
  return (
    <div className="tray">
      {trayApps()
        .filter(({ appId }) => visible[appId])
        .map(app => (
          <button
            key={app.appId}
            type="button"
            className="tray-app"
            aria-label={appTitle(app, lang)}
            title={appTitle(app, lang)}
            aria-current={app.appId === active ? "page" : undefined}
            onClick={() => {
              if (trayClickMode(app.appId, active) === "mo") openers[app.appId]?.(dispatch, lang);
              else dispatch({ type: "veTrangChu" });
            }}
          >
            <AppLogo app={app} size={32} />
          </button>
        ))}
      <button
        type="button"
        className="tray-app tray-manage"
        aria-label={t("manageApps")}
        title={t("manageApps")}
        onMouseDown={event => event.preventDefault()}
        onClick={() => dispatch({ type: "manageApps", open: true })}
      >
        <Icon name="plus" size={16} />
      </button>
    </div>
  );
}
