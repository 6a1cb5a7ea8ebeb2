/*
 * Asks for the present and the new password, sends both to the main process and hands the result
 * to `onDone`. The form does not close itself: after a success the caller has to take it away, and
 * after an error it stays open with the message and the typed passwords.
 */
import { useState } from "react";
import { tavri } from "../bridge.ts";
import { type MessageKey, useI18n } from "../i18n/index.ts";
import { shortestPassword } from "../sign-in/steps.ts";
import { focusOnMount } from "./focus-on-mount.ts";
import { SettingForm } from "./setting-form.tsx";

/** How a request has ended: a text of the page, or the server's own words. */
export type Outcome = MessageKey | { readonly said: string };

/** Takes the old and a new password; `onDone` gets what to tell the user when it has been changed. */
export function PasswordForm({ onDone }: { onDone: (changed: Outcome) => void }) {
  const { t } = useI18n();
  const [current, setCurrent] = useState("");
  const [next, setNext] = useState("");
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState("");
  // Neither password is trimmed, so spaces count towards the length. The present one need only be
  // filled in, as an older password may be shorter than the limit.
  const ready = !busy && current !== "" && next.length >= shortestPassword;

  const change = async () => {
    if (!ready) return;
    setBusy(true);
    setError("");
    const reply = await tavri()
      ?.auth.changePassword(current, next)
      .catch(() => undefined);
    // Set together with the error, so that the fields are enabled again by the time `SettingForm`
    // puts the focus back into one.
    setBusy(false);
    // On success the words of the reply go before the page's own text, which serves when the reply
    // has none.
    if (reply?.status === "error") setError(reply.message);
    else if (reply) onDone(reply.message ? { said: reply.message } : "passwordChanged");
  };

  return (
    <SettingForm
      submitText={t(busy ? "emailSending" : "emailConfirm")}
      ready={ready}
      onSubmit={change}
      error={error}
    >
      <input
        ref={focusOnMount}
        className="input"
        type="password"
        autoComplete="current-password"
        placeholder={t("passwordCurrent")}
        aria-label={t("passwordCurrent")}
        value={current}
        disabled={busy}
        onChange={event => setCurrent(event.target.value)}
      />
      <input
        className="input"
        type="password"
        autoComplete="new-password"
        placeholder={t("forgotNewPassword")}
        aria-label={t("forgotNewPassword")}
        value={next}
        disabled={busy}
        onChange={event => setNext(event.target.value)}
      />
    </SettingForm>
  );
}
