import { Button, Dialog } from "../../../../ui/index.ts";
import { useBusy, useText } from "../../common/index.ts";
import { useDrive } from "../state.tsx";
import type { DriveWriteError } from "../use-writes.ts";
import { failureTexts } from "./failure-texts.ts";

/** Tells why a write failed. A conflict can be written over. */
export function FailureDialog({ failure }: { failure: DriveWriteError }) {
  const t = useText();
  const { xoaLoi, ghiDe } = useDrive();
  const [busy, run] = useBusy();
  const [title, ...lines] = failureTexts(failure, t);
  const actions =
    failure.loi.ma === 409 ? (
      <>
        <Button data-autofocus onClick={xoaLoi}>
          {t("drCancel")}
        </Button>
        <Button look="primary" aria-disabled={busy} onClick={() => run(() => ghiDe(failure.mucId))}>
          {t("drOverwriteNewVersion")}
        </Button>
      </>
    ) : (
      <Button data-autofocus look="primary" onClick={xoaLoi}>
        {t("drUnderstood")}
      </Button>
    );
  return (
    <Dialog title={title} actions={actions} onClose={xoaLoi}>
      {lines.map(line => line && <p key={line}>{line}</p>)}
    </Dialog>
  );
}
