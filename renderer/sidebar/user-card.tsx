import { initialsOf, roleLabelFor, useAvatar } from "../account/index.ts";
import { useI18n } from "../i18n/index.ts";
import { useAppStore, useAppValue } from "../store/index.ts";

/** Who is signed in; opens the settings. */
export function UserCard() {
  const { t } = useI18n();
  const { dispatch } = useAppStore();
  const auth = useAppValue(state => state.auth);
  const avatar = useAvatar(auth?.user ?? "");
  if (!auth) return null;
  const role = roleLabelFor(auth);
  return (
    <button
      type="button"
      className="user-card"
      title={[auth.fullName, role, t("settings")].filter(Boolean).join("\n")}
      onMouseDown={event => event.preventDefault()}
      onClick={() => dispatch({ type: "settingsOpen", open: true })}
    >
      {avatar ? (
        <img className="avatar" src={avatar} alt="" />
      ) : (
        <span className="avatar" aria-hidden="true">
          {initialsOf(auth.fullName)}
        </span>
      )}
      <span className="user-name">{auth.fullName}</span>
      {role && <span className="user-role">{role}</span>}
    </button>
  );
}
