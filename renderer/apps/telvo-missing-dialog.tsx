/*
 * Draws a dialog that keeps no state of its own: its onClose and its first button dispatch the
 * same telvoMissing action to the store. The download button hands the address in brandConfig to
 * the main process and dispatches nothing; outside the application that click has no effect.
 */
import { Button } from "../../ui/index.ts";
import { tavri } from "../bridge.ts";
import { CoveringDialog } from "../documents/index.ts";
import { useI18n } from "../i18n/index.ts";
import { useAppStore } from "../store/index.ts";
import { brandConfig } from "./catalogue.ts";

/** Offers the Telvo office app to a user who wanted to open something in it. */
export function TelvoMissingDialog() {
  const { t } = useI18n();
  const { dispatch } = useAppStore();
  const close = () => dispatch({ type: "telvoMissing", open: false });
  return (
    <CoveringDialog
      title={t("telvoMissingTitle")}
      lead={t("telvoMissing")}
      onClose={close}
      actions={
        <>
          <Button onClick={close}>{t("close")}</Button>
          <Button
            look="primary"
            icon="download"
            onClick={() => tavri()?.openExternal(brandConfig.telvoDownloadUrl)}
          >
            {t("download")}
          </Button>
        </>
      }
    />
  );
}
