/*
 * Shows up to two warnings that follow from the session in the store: one for a downgraded mode,
 * one for a signed-in account without an e-mail address. Each banner keeps its own dismissal, so
 * closing one leaves the other.
 */
import { useState } from "react";
import { Button, Notice } from "../../ui/index.ts";
import { type MessageKey, useI18n } from "../i18n/index.ts";
import { useAppValue } from "../store/index.ts";

/** What the account lacks, told once per sign-in. */
export function Banners() {
  const auth = useAppValue(state => state.auth);
  return (
    <div className="banners">
      {auth?.modeDowngraded && <Banner text="modeOrgUnavailable" />}
      {auth?.loggedIn && !auth.email && <Banner text="emailWarnBanner" />}
    </div>
  );
}

function Banner({ text }: { text: MessageKey }) {
  const { t } = useI18n();
  // Lasts as long as the banner is mounted: when its condition ends and holds again, the warning
  // is back.
  const [dismissed, setDismissed] = useState(false);
  if (dismissed) return null;
  return (
    <Notice
      tone="warning"
      action={
        <Button small onClick={() => setDismissed(true)}>
          {t("dismiss")}
        </Button>
      }
    >
      {t(text)}
    </Notice>
  );
}
