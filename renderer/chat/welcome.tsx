/*
 * Greets the user in a thread without messages and offers two chips that start a question. A chip
 * puts its text in the store's draft and moves the focus to the composer.
 */
import { Button } from "../../ui/index.ts";
import { useI18n } from "../i18n/index.ts";
import { useAppStore } from "../store/index.ts";
import { composerId } from "./composer.tsx";

/** Stands in an empty thread. */
export function Welcome() {
  const { t } = useI18n();
  return (
    <div className="welcome">
      <h1>{t("welcomeTitle")}</h1>
      <p>{t("welcomeSub")}</p>
      <WelcomeChips />
    </div>
  );
}

/** Beginnings of questions, for the user to complete. */
function WelcomeChips() {
  const { t } = useI18n();
  const { dispatch } = useAppStore();
  return (
    <div className="welcome-chips">
      {(["chipGoiY1", "chipGoiY2"] as const).map(key => (
        <Button
          key={key}
          onClick={() => {
            dispatch({ type: "draft", text: `${t(key)}: ` });
            // The composer belongs to another component, so it is reached by its element id; if it
            // is not on the page, the draft is still set.
            document.getElementById(composerId)?.focus();
          }}
        >
          {t(key)}
        </Button>
      ))}
    </div>
  );
}
