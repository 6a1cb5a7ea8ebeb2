/*
 * Shows the drive's log as a table, with one row for each entry of `nhatKy` from the shared drive
 * state. A loading sign stands in its place until the log is there, and an empty log gets a note
 * instead of a table. The code of an action is turned into a text through a map and the time is
 * formatted; the other cells show the entry's values as they come.
 */
import { lookup } from "../../../../main/common/values.ts";
import { Table } from "../../../../ui/index.ts";
import type { MessageKey } from "../../../i18n/index.ts";
import { Card, Loading, useText } from "../../common/index.ts";
import { formatDriveDate } from "../formats.ts";
import { useDrive } from "../state.tsx";

const columns = ["drColWhen", "drColWho", "drColAction", "drColTarget", "drColDetail"] as const;
const actionLabels: Record<string, MessageKey> = {
  "tai-len": "drActUpload",
  "ghi-de": "drActOverwrite",
  "nhan-khoa": "drActLock",
  "chia-se": "drActShare",
  "vao-thung-rac": "drActTrash",
  "dat-han-muc": "drActQuota",
  "khoi-phuc": "drActRestore",
  "xoa-han": "drActPurge",
  "doi-ten": "drActRename",
  "tao-thu-muc": "drActNewFolder",
  "them-nguoi": "drActAddPerson",
  "lap-nhom": "drActNewGroup",
};

export function DriveAdminAudit() {
  const t = useText();
  const { nhatKy } = useDrive();
  if (!nhatKy) return <Loading />;
  return (
    <Card title={t("drAdmAudit")} tools={<span className="pane-note">{t("drAuditFilter")}</span>}>
      {nhatKy.length === 0 ? (
        <p className="pane-note">{t("drAuditEmpty")}</p>
      ) : (
        <Table label={t("drAdmAudit")} head={columns.map(key => t(key))}>
          {nhatKy.map(entry => {
            // An action without an entry in the map gives no label, and the cell then shows its
            // raw code.
            const label = lookup(actionLabels, entry.hanhDong);
            return (
              <tr key={Object.values(entry).join()}>
                <td>
                  <strong>{formatDriveDate(entry.luc, t)}</strong>
                </td>
                <td>{entry.nguoi}</td>
                <td>{label ? t(label) : entry.hanhDong}</td>
                <td>{entry.doiTuong}</td>
                <td>{entry.chiTiet}</td>
              </tr>
            );
          })}
        </Table>
      )}
    </Card>
  );
}
