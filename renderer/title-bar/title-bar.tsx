import { IconButton } from "../../ui/index.ts";
import { brandConfig, Logo } from "../apps/index.ts";
import { tavri } from "../bridge.ts";
import { useDocTabs } from "../documents/index.ts";
import { useI18n } from "../i18n/index.ts";
import { useAppStore, useAppValue } from "../store/index.ts";
import "./title-bar.css";
import { UpdateBadge } from "./update-badge.tsx";
import { UploadBadge } from "./upload-badge.tsx";

/** The window's upper edge, by which it is dragged. */
export function TitleBar() {
  const { t } = useI18n();
  const { dispatch } = useAppStore();
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press leaves the keyboard where it is, for the menu's commands too
    <header className="title-bar" onMouseDown={event => event.preventDefault()}>
      <Logo name="tavri" size={24} />
      <span className="title-name">{brandConfig.productName}</span>
      <span className="title-tagline">{t("tagline")}</span>
      <span className="title-space" />
      <UploadBadge />
      <UpdateBadge />
      <SavedMark />
      <IconButton
        small
        icon="gear"
        label={t("settings")}
        onClick={() => dispatch({ type: "settingsOpen", open: true })}
      />
      <MenuButton />
      <WindowButtons />
    </header>
  );
}

/** Speaks of the conversation. A document in front, notes and marks say by themselves whether they are saved. */
function SavedMark() {
  const { t } = useI18n();
  const place = useAppValue(({ route }) => route.name);
  const unsaved = useAppValue(state => state.unsaved);
  const hasActive = useDocTabs().some(({ active, kind }) => active && kind !== "home");
  if (["telvo", "zunda"].includes(place) && hasActive) return null;
  if (["rilla", "learn"].includes(place)) return null;
  return (
    <span role="status" className="title-saved" data-unsaved={unsaved || undefined}>
      <span className="title-dot" />
      {t(unsaved ? "notSavedYet" : "saved")}
    </span>
  );
}

/** The window has no menu bar. */
function MenuButton() {
  const { t } = useI18n();
  return (
    <IconButton
      small
      icon="menu"
      label={t("applicationMenu")}
      aria-haspopup="menu"
      onClick={({ currentTarget }) => {
        const { right, bottom } = currentTarget.getBoundingClientRect();
        void tavri()?.window.menu(right, bottom);
      }}
    />
  );
}

const windowButtons = [
  { action: "minimize", drawing: "M0 5.5h10" },
  { action: "maximize", drawing: "M.5.5h9v9h-9z" },
  { action: "close", drawing: "M.5.5l9 9M9.5.5l-9 9" },
] as const;

/** Where the system draws a frame around the window, that one has them. */
function WindowButtons() {
  const { t } = useI18n();
  if (new URLSearchParams(location.search).get("frame") === "system") return null;
  return (
    <fieldset className="window-buttons" aria-label={t("windowControls")}>
      {windowButtons.map(({ action, drawing }) => (
        <button
          key={action}
          type="button"
          data-action={action}
          aria-label={t(action)}
          onClick={() => tavri()?.window[action]()}
        >
          <svg aria-hidden="true" width="10" height="10" viewBox="0 0 10 10">
            <path d={drawing} />
          </svg>
        </button>
      ))}
    </fieldset>
  );
}
