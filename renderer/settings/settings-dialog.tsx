import { useState } from "react";
import { Button, Segments, Select } from "../../ui/index.ts";
import { appVersion } from "../app-version.ts";
import { brandConfig } from "../apps/index.ts";
import { tavri } from "../bridge.ts";
import { putConversationAway } from "../chat/index.ts";
import { CoveringDialog, useDocTabs } from "../documents/index.ts";
import { useI18n } from "../i18n/index.ts";
import { useAppStore, useAppValue } from "../store/index.ts";
import { AccountRow } from "./account-row.tsx";
import { useAppearance } from "./appearance.ts";
import { AvatarRow } from "./avatar-row.tsx";
import { EmailRow } from "./email-row.tsx";
import { SettingRow } from "./setting-row.tsx";
import "./settings-dialog.css";
import { UpdateRow } from "./update-row.tsx";

/** Everything the user can set. Each change holds at once. */
export function SettingsDialog() {
  const { t, lang, setLang } = useI18n();
  const store = useAppStore();
  const { dispatch } = store;
  const auth = useAppValue(state => state.auth);
  const model = useAppValue(state => state.model);
  const appearance = useAppearance(auth?.user ?? "");
  const [leaving, setLeaving] = useState(false);
  const hasDocuments = useDocTabs().some(tab => tab.closable);
  // Documents with unsaved work ask before they close, and must be seen for that.
  if (!auth || (leaving && hasDocuments)) return null;

  const hasAccount = auth.kind === "korvo-session";
  const close = () => dispatch({ type: "settingsOpen", open: false });
  const signOut = async () => {
    setLeaving(true);
    const session = await tavri()
      ?.auth.logout()
      .catch(() => undefined);
    if (session && !session.loggedIn) putConversationAway(store);
    if (session) {
      dispatch({ type: "ready", auth: session });
      close();
    }
    setLeaving(false);
  };

  return (
    <CoveringDialog
      className="settings"
      title={`${t("settings")} ${brandConfig.productName}`}
      lead={t("settingsHint")}
      onClose={close}
      actions={
        <>
          <span className="settings-foot">
            {brandConfig.productName} {appVersion} · {t("tagline")}
          </span>
          <Button look="danger" icon="logOut" disabled={leaving} onClick={signOut}>
            {t("logout")}
          </Button>
          <Button look="primary" onClick={close}>
            {t("close")}
          </Button>
        </>
      }
    >
      <AccountRow auth={auth} hasAccount={hasAccount} />
      {hasAccount && <EmailRow email={auth.email} />}
      <SettingRow title={t("models")}>
        <Select
          label={t("models")}
          value={model}
          options={[
            { value: "pirro", label: t("modelPirro") },
            { value: "pirro-pro", label: t("modelPro") },
          ]}
          onChange={value => dispatch({ type: "model", model: value })}
        />
      </SettingRow>
      <SettingRow title={t("language")}>
        <Select
          label={t("language")}
          value={lang}
          options={[
            { value: "vi", label: "Tiếng Việt" },
            { value: "en", label: "English" },
          ]}
          onChange={setLang}
        />
      </SettingRow>
      <SettingRow title={t("themeTitle")}>
        <Segments
          label={t("themeTitle")}
          value={appearance.theme}
          options={[
            { value: "light", label: t("themeLight") },
            { value: "dark", label: t("themeDark") },
            { value: "system", label: t("themeSystem") },
          ]}
          onChange={appearance.chooseTheme}
        />
      </SettingRow>
      <AvatarRow
        fullName={auth.fullName}
        avatar={appearance.avatar}
        onChange={appearance.chooseAvatar}
      />
      <UpdateRow />
    </CoveringDialog>
  );
}
