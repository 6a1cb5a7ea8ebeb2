/*
 * Shows how the drive's storage is used: four figures, a notice and a table of the files that take
 * much room. It all comes from `luuTru` of the shared drive state, with a loading sign until that
 * is there. Only the share of the old versions is worked out here; the files keep the order in
 * which they came, as nothing here sorts them.
 */
import { Notice, Table } from "../../../../ui/index.ts";
import { Card, Loading, Stat, useText } from "../../common/index.ts";
import { formatDriveCount, formatDriveSize } from "../formats.ts";
import { useDrive } from "../state.tsx";

/**
 * These stand in the order of the cells in each row below, so the two have to change together.
 */
const columns = [
  "drColFile",
  "drColOwner",
  "drColGroup",
  "drColSize",
  "drColVersions",
  "drColVersionsTake",
] as const;

export function DriveAdminStorage() {
  const t = useText();
  const { luuTru } = useDrive();
  if (!luuTru) return <Loading />;
  const { tong, hienHanh, banCu } = luuTru.dungLuong;
  // A total of 0 gives 0 percent, as 0 divided by 0 would show NaN. Otherwise the share is
  // rounded: 30 of 120 taken by old versions gives 25. In the table, old versions that take 0 are
  // passed to the formatter as null.
  return (
    <>
      <div className="pane-stats">
        <Stat
          label={t("drStorage")}
          value={formatDriveSize(tong)}
          note={t("drCurrentTake", { co: formatDriveSize(hienHanh) })}
        />
        <Stat
          label={t("drVersionStorage")}
          value={formatDriveSize(banCu)}
          note={t("drVersionPct", { pt: tong ? Math.round((banCu / tong) * 100) : 0 })}
        />
        <Stat
          label={t("drColFile")}
          value={formatDriveCount(luuTru.soTep)}
          note={t("drNew30d", { n: luuTru.themMoi30Ngay })}
        />
        <Stat
          label={t("drGroupsWithData")}
          value={luuTru.soNhomCoDuLieu}
          note={t("drOfTotalGroups", { n: luuTru.soNhom })}
        />
      </div>
      <Notice tone="warning">
        <strong>{t("drQuotaWarnTitle")}</strong>
        <br />
        {t("drQuotaWarnBody")}
      </Notice>
      <Card
        title={t("drBiggestFiles")}
        tools={<span className="pane-note">{t("drSortedBySize")}</span>}
      >
        <Table label={t("drBiggestFiles")} head={columns.map(key => t(key))}>
          {luuTru.chiemNhieu.map(file => (
            <tr key={Object.values(file).join()}>
              <td>
                <strong>{file.ten}</strong>
              </td>
              <td>{file.chuSoHuu}</td>
              <td>{file.nhom ?? "—"}</td>
              <td>{formatDriveSize(file.kichThuoc)}</td>
              <td>{file.soBan}</td>
              <td>{formatDriveSize(file.banCuChiem || null)}</td>
            </tr>
          ))}
        </Table>
      </Card>
    </>
  );
}
