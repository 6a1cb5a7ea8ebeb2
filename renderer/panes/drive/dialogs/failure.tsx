/*
 * Shows the failure held in the drive state and offers at most one way on besides closing. Closing
 * goes through xoaLoi, which is also what the first button does.
 */
import { Button, Dialog } from "../../../../ui/index.ts";
import { useBusy, useText } from "../../common/index.ts";
import { useDrive } from "../state.tsx";
import type { DriveWriteError } from "../use-writes.ts";
import { failureTexts } from "./failure-texts.ts";

/** Tells why a write failed. A conflict can be written over, and a file that a colleague is working on can be read. */
export function FailureDialog({ failure }: { failure: DriveWriteError }) {
  const t = useText();
  const { xoaLoi, ghiDe, moTep } = useDrive();
  const [busy, run] = useBusy();
  const { loi, mucId, tep } = failure;
  // Relies on failureTexts putting the title first.
  const [title, ...lines] = failureTexts(failure, t);

  // Reading a locked file needs the item itself, so a 423 without tep offers no second button.
  // With no way on, the closing button becomes the primary one; otherwise the primary look goes to
  // the way on.
  const way =
    loi.ma === 409
      ? { label: t("drOverwriteNewVersion"), go: () => run(() => ghiDe(mucId)) }
      : loi.ma === 423 && tep
        ? { label: t("drOpenToRead"), go: () => run(() => moTep(tep, "read")) }
        : undefined;
  return (
    <Dialog
      title={title}
      actions={
        <>
          <Button data-autofocus look={way ? undefined : "primary"} onClick={xoaLoi}>
            {t(loi.ma === 409 ? "drCancel" : "drUnderstood")}
          </Button>
          {way && (
            <Button look="primary" aria-disabled={busy} onClick={way.go}>
              {way.label}
            </Button>
          )}
        </>
      }
      onClose={xoaLoi}
    >
      {lines.map(line => line && <p key={line}>{line}</p>)}
    </Dialog>
  );
}
