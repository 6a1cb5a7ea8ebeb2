/*
 * Lists the versions of a file from details read afresh for this dialog, and restores an older one
 * through the drive state. Loading, failing and having no versions are three separate views, so an
 * empty list is not reported while the answer is still on its way or has failed.
 */
import { Badge, Button } from "../../../../ui/index.ts";
import { Loading, Problem, useBusy, useText } from "../../common/index.ts";
import { formatDriveDate, formatDriveSize } from "../formats.ts";
import { useDrive } from "../state.tsx";
import { DriveDialog } from "./frame.tsx";
import { useDetails } from "./use-details.ts";

/** A file's versions, the current one first; any other can be made the current one again. */
export function DriveVersionsDialog({ mucId }: { mucId: string }) {
  const t = useText();
  const { chon, khoiPhucBan } = useDrive();
  const chiTiet = useDetails(mucId);
  // One flag for all the restore buttons: while one version is being restored, the others show as
  // disabled too.
  const [busy, run] = useBusy();
  // Nothing is sorted here. The first entry gets the badge instead of a button, so the answer has
  // to arrive with the current version first.
  const versions = chiTiet.current?.phienBan ?? [];
  // A restore changes which version is current, so the list is read again. After a refusal it
  // stays as it is.
  const restore = async (so: number) => (await khoiPhucBan(mucId, so)) && chiTiet.reload();
  return (
    <DriveDialog
      className="drive-wide-dialog"
      title={`${t("drVersionHistory")}  ·  ${chon?.ten ?? ""}`}
    >
      <Problem text={chiTiet.error} onRetry={chiTiet.reload} />
      {versions.length > 0 ? (
        <ol className="pane-list drive-versions">
          {versions.map(({ so, taoBoi, taoLuc, kichThuoc }, index) => (
            <li key={so}>
              <strong>{t("drVersionNo", { n: so })}</strong>
              <span className="pane-pair">
                <span className="pane-line">{taoBoi}</span>
                <span className="pane-note">{formatDriveDate(taoLuc, t)}</span>
              </span>
              <span className="pane-note">{formatDriveSize(kichThuoc)}</span>
              {index === 0 ? (
                <Badge tone="success">{t("drCurrentVersion")}</Badge>
              ) : (
                <Button small aria-disabled={busy} onClick={() => run(() => restore(so))}>
                  {t("drRestoreVersion")}
                </Button>
              )}
            </li>
          ))}
        </ol>
      ) : chiTiet.loading ? (
        <Loading />
      ) : (
        !chiTiet.error && <p className="pane-note">{t("drNoVersions")}</p>
      )}
    </DriveDialog>
  );
}
