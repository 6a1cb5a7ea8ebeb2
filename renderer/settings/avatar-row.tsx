/*
 * Shows the picture, or the initials of the full name while there is none, and a button that asks
 * the caller for another. It keeps no state: a new picture arrives through `avatar`. Screen
 * readers skip either form.
 */
import { Button } from "../../ui/index.ts";
import { initialsOf } from "../account/index.ts";
import { useI18n } from "../i18n/index.ts";
import { SettingRow } from "./setting-row.tsx";

export function AvatarRow({
  fullName,
  avatar,
  onChange,
}: {
  fullName: string;
  avatar: string | undefined;
  onChange: () => void;
}) {
  const { t } = useI18n();
  return (
    <SettingRow
      title={t("avatarTitle")}
      note={t("avatarHint")}
      picture={
        avatar ? (
          <img className="setting-avatar" src={avatar} alt="" />
        ) : (
          <span className="setting-avatar" aria-hidden="true">
            {initialsOf(fullName)}
          </span>
        )
      }
    >
      <Button onClick={onChange}>{t("avatarChange")}</Button>
    </SettingRow>
  );
}
