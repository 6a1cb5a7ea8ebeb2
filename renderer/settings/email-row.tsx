/*
 * Changes the e-mail address in two steps through one form: the first submit sends the address,
 * the second sends it again with the code. `sent` tells which step is on and `address` whether the
 * form is open, so `submit` moves the form on by changing these two.
 */
import { useState } from "react";
import { Button } from "../../ui/index.ts";
import { tavri } from "../bridge.ts";
import { useI18n } from "../i18n/index.ts";
import { focusOnMount } from "./focus-on-mount.ts";
import { SettingForm } from "./setting-form.tsx";
import { SettingRow } from "./setting-row.tsx";

/** The e-mail address for a forgotten password, changed by a code that is sent to the new one. */
export function EmailRow({ email }: { email: string | null }) {
  const { t } = useI18n();
  /** What is being typed; none while the form is closed. */
  const [address, setAddress] = useState<string>();
  const [code, setCode] = useState("");
  const [sent, setSent] = useState(false);
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState("");
  // Once set, it stands in the note in place of `email`, a prop that this component cannot change
  // itself.
  const [done, setDone] = useState(false);
  // Only a rough check before the request: "a@b" passes and "ab" does not, and a code of nothing
  // but spaces counts as empty.
  const ready = !busy && (sent ? code.trim() !== "" : !!address?.includes("@"));

  const submit = async () => {
    const auth = tavri()?.auth;
    if (!auth || !address || !ready) return;
    setBusy(true);
    // Clearing the error first lets the same message count as a change when it comes again, and
    // `SettingForm` returns the focus only on a change.
    setError("");
    const reply = await (sent
      ? auth.emailVerify(address.trim(), code.trim())
      : auth.emailStart(address.trim())
    ).catch(() => undefined);
    setBusy(false);
    if (reply?.status === "error") setError(reply.message);
    // Any other end keeps the step and what was typed, so the user can try again.
    if (reply?.status !== "ok") return;
    setCode("");
    // Goes from false to true after the address, and back to false after the code, ready for
    // another change.
    setSent(!sent);
    // Still the value from when the submit began; the setter above does not alter it in this run.
    if (sent) {
      setDone(true);
      setAddress(undefined);
    }
  };

  return (
    <SettingRow
      title={t("emailTitle")}
      note={<span role="status">{done ? t("emailDone") : (email ?? t("emailNone"))}</span>}
      below={
        address !== undefined && (
          <SettingForm
            submitText={t(busy ? "emailSending" : sent ? "emailConfirm" : "emailAdd")}
            ready={ready}
            onSubmit={submit}
            error={error}
          >
            <input
              ref={focusOnMount}
              className="input"
              type="email"
              autoComplete="email"
              placeholder="ten@truong.example"
              aria-label={t("emailTitle")}
              value={address}
              disabled={busy || sent}
              onChange={event => setAddress(event.target.value)}
            />
            {sent && (
              <input
                ref={focusOnMount}
                className="input"
                inputMode="numeric"
                autoComplete="one-time-code"
                placeholder={t("emailCode")}
                aria-label={t("emailCode")}
                value={code}
                disabled={busy}
                onChange={event => setCode(event.target.value)}
              />
            )}
          </SettingForm>
        )
      }
    >
      {address === undefined && <Button onClick={() => setAddress("")}>{t("emailAdd")}</Button>}
    </SettingRow>
  );
}
