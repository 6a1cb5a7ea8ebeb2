/*
 * Draws two tables from one directory, `danhBa` of the shared drive state: the people and the
 * groups. Each shows a loading sign until the directory is there, counts its rows in the card's
 * head and offers its buttons to an administrator alone. The buttons change nothing themselves;
 * they open a dialog through `moHopThoai`, and that does the sending.
 */
import type { DriveGroup } from "../../../../bridge/records/work.ts";
import { Badge, Button, Notice, Table } from "../../../../ui/index.ts";
import { Card, Loading, useText } from "../../common/index.ts";
import { formatDriveCount, formatDriveSize } from "../formats.ts";
import { useDrive } from "../state.tsx";

/**
 * The dialog for a new person builds its choices from these entries, in this order, so a role
 * added here can be chosen there as well.
 */
export const roleLabels = {
  "thanh-vien": "drRoleMember",
  "chi-xem": "drRoleViewer",
  "quan-tri": "drRoleAdmin",
} as const;
/**
 * Looked up below without a fallback, so each state a person can be in needs an entry here; a
 * missing one would make the whole table fail when `tone` is read.
 */
const states = {
  "hoat-dong": { label: "drStateActive", tone: "success" },
  "chua-xac-nhan-email": { label: "drStateUnverified", tone: "warning" },
  "da-khoa": { label: "drStateLocked", tone: "danger" },
} as const;
const peopleColumns = [
  "drColFullName",
  "drColEmail",
  "drColRole",
  "drColGroups",
  "drColStatus",
] as const;
const groupColumns = [
  "drColGroupName",
  "drColMembers",
  "drColUsed",
  "drColQuota",
  "drColFiles",
] as const;
/**
 * The share of its quota at which a group gets the warning badge.
 */
const almostFull = 0.8;

export function DriveAdminUsers({ isAdmin }: { isAdmin: boolean }) {
  const t = useText();
  const { danhBa, moHopThoai } = useDrive();
  if (!danhBa) return <Loading />;
  const tools = (
    <>
      <span className="pane-note">{t("drPeopleCount", { n: danhBa.nguoi.length })}</span>
      {isAdmin && (
        <Button small onClick={() => moHopThoai({ loai: "them-nguoi" })}>
          {t("drAddPerson")}
        </Button>
      )}
    </>
  );
  // A person in no group gives an empty text when the names are joined, and that falls through to
  // the dash.
  return (
    <>
      <Notice tone="warning">
        <strong>{t("drAdminWhyTitle")}</strong>
        <br />
        {t("drAdminWhyBody")}
      </Notice>
      <Card title={t("drAdmUsers")} tools={tools}>
        <Table label={t("drAdmUsers")} head={peopleColumns.map(key => t(key))}>
          {danhBa.nguoi.map(({ id, hoTen, email, vaiTro, tenNhom, trangThai }) => (
            <tr key={id}>
              <td>
                <strong>{hoTen}</strong>
              </td>
              <td>{email}</td>
              <td>
                {vaiTro === "quan-tri" ? (
                  <Badge tone="accent">{t("drRoleAdmin")}</Badge>
                ) : (
                  t(roleLabels[vaiTro])
                )}
              </td>
              <td>{tenNhom.join(", ") || "—"}</td>
              <td>
                <Badge tone={states[trangThai].tone}>{t(states[trangThai].label)}</Badge>
              </td>
            </tr>
          ))}
        </Table>
      </Card>
    </>
  );
}

export function DriveAdminGroups({ isAdmin }: { isAdmin: boolean }) {
  const t = useText();
  const { danhBa, moHopThoai } = useDrive();
  if (!danhBa) return <Loading />;
  const tools = (
    <>
      <span className="pane-note">{t("drGroupCount", { n: danhBa.nhom.length })}</span>
      {isAdmin && (
        <Button small onClick={() => moHopThoai({ loai: "lap-nhom" })}>
          {t("drNewGroup")}
        </Button>
      )}
    </>
  );
  // The edit button sends the group's id along with the task, because the policy screen opens the
  // same kind of dialog with a null id.
  return (
    <Card title={t("drGroupsTitle")} tools={tools}>
      <Table label={t("drGroupsTitle")} head={groupColumns.map(key => t(key))}>
        {danhBa.nhom.map(group => (
          <tr key={group.id}>
            <td>
              <strong>{group.ten}</strong>
            </td>
            <td>{t("drPeopleCount", { n: group.soNguoi })}</td>
            <td>{formatDriveSize(group.dungLuong)}</td>
            <td>
              <Quota group={group} />
              {isAdmin && (
                <Button
                  small
                  look="quiet"
                  onClick={() => moHopThoai({ loai: "nhap-so", viec: "han-muc", nhomId: group.id })}
                >
                  {t("drEdit")}
                </Button>
              )}
            </td>
            <td>{formatDriveCount(group.soTep)}</td>
          </tr>
        ))}
      </Table>
    </Card>
  );
}

/**
 * Shows the limit itself, not how much of it is used, which has a column of its own.
 */
function Quota({ group: { dungLuong, hanMuc } }: { group: DriveGroup }) {
  const t = useText();
  // The missing quota is tested first, so that nothing is divided by null or 0. With a quota of 10
  // units, 7 used give 0.7 and the plain size, while 8 give 0.8 and the badge.
  if (!hanMuc || dungLuong / hanMuc < almostFull) return formatDriveSize(hanMuc);
  return (
    <Badge tone="warning">
      {formatDriveSize(hanMuc)} — {t("drAlmostFull")}
    </Badge>
  );
}
