/*
 * Shows who is signed in and, for a user with an account, the buttons that renew the key and
 * change the password. Both actions report through the one `outcome`, and the place below the row
 * holds either the password form or that outcome, never both.
 */
import { useState } from "react";
import type { PublicSession } from "../../bridge/records/index.ts";
import { Button } from "../../ui/index.ts";
import { roleLabelFor } from "../account/index.ts";
import { tavri } from "../bridge.ts";
import { useI18n } from "../i18n/index.ts";
import { type Outcome, PasswordForm } from "./password-form.tsx";
import { SettingRow } from "./setting-row.tsx";

export function AccountRow({ auth, hasAccount }: { auth: PublicSession; hasAccount: boolean }) {
  const { t } = useI18n();
  const [formOpen, setFormOpen] = useState(false);
  const [outcome, setOutcome] = useState<Outcome>();
  const [askingKey, setAskingKey] = useState(false);

  const renewKey = async () => {
    setAskingKey(true);
    // Takes away the result of an earlier action, which would otherwise read as the answer to this
    // one.
    setOutcome(undefined);
    const reply = await tavri()
      ?.auth.mintKey()
      .catch(() => undefined);
    setAskingKey(false);
    // An "ok" shows the page's own text for "saved"; any other status shows the message of the
    // reply.
    if (reply) setOutcome(reply.status === "ok" ? "saved" : { said: reply.message });
  };

  return (
    <SettingRow
      title={t("account")}
      note={[auth.user, roleLabelFor(auth)].filter(Boolean).join(" · ")}
      below={
        hasAccount &&
        (formOpen ? (
          <PasswordForm
            onDone={changed => {
              // The form has to close for the outcome to be seen.
              setFormOpen(false);
              setOutcome(changed);
            }}
          />
        ) : (
          outcome && <p role="status">{typeof outcome === "string" ? t(outcome) : outcome.said}</p>
        ))
      }
    >
      {hasAccount && (
        <>
          <Button disabled={askingKey} onClick={renewKey}>
            {t("renewKey")}
          </Button>
          <Button aria-expanded={formOpen} onClick={() => setFormOpen(!formOpen)}>
            {t("changePassword")}
          </Button>
        </>
      )}
    </SettingRow>
  );
}
