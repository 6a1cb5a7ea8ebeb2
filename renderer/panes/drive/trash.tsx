/*
 * Shows the trash tab's rows with the time each has left, and acts on the one chosen. Rows, choice
 * and search text come from the shared Drive state, while the retention time comes from the ready
 * status. Restoring starts at once; deleting for good first opens a question dialog with the
 * item's id.
 */
import { Button, Cell, Empty, RowList } from "../../../ui/index.ts";
import { useText } from "../common/index.ts";
import { formatDriveDate, formatDriveSize, formatDriveSpan, trashTimeLeft } from "./formats.ts";
import { DriveSearch, ItemPicture, idOf, ListToCome, NameCell, rowHeight } from "./pieces.tsx";
import { useDrive } from "./state.tsx";

/**
 * Must keep the order of the cells built for each row below.
 */
const columns = ["drColName", "drColOwner", "drColTrashedAt", "drColSize", "drColLeft"] as const;

/** What lies in the trash and for how much longer, to bring back or to delete for good. */
export function DriveTrashView() {
  const t = useText();
  const { hang, loiTrang, tim, chon, ready, datChon, khoiPhuc, moHopThoai, napLai } = useDrive();
  const retention = ready?.chinhSach.thungRacGiuMs ?? 0;
  // Shared by both buttons. `chon` is looked up in the current rows, so when a restored or purged
  // row leaves the list, they are disabled again and their title says to pick a row.
  const needsRow = { disabled: !chon, title: chon ? undefined : t("drPickRowFirst") };
  // The empty id is never sent, as both buttons are disabled without a choice.
  const mucId = chon?.id ?? "";

  // With a retention of 30 days, an item trashed 10 days ago shows 20 days left, and one trashed
  // 29.5 days ago shows 720 minutes. Past the retention the time stays at 0.
  return (
    <>
      <header className="drive-top">
        <h2>{t("drNavTrash")}</h2>
        <DriveSearch />
      </header>
      <div className="drive-tools">
        <Button icon="undo" {...needsRow} onClick={() => khoiPhuc(mucId)}>
          {t("drRestore")}
        </Button>
        <Button
          look="danger"
          icon="trash"
          {...needsRow}
          onClick={() => moHopThoai({ loai: "hoi", viec: "xoa-han", mucId })}
        >
          {t("drPurge")}
        </Button>
        <span className="pane-note">
          {t("drTrashPolicy", { khoang: formatDriveSpan(retention, t), n: hang?.length ?? 0 })}
        </span>
      </div>
      <div className="drive-body">
        {!hang || loiTrang !== undefined ? (
          <ListToCome error={loiTrang} onRetry={napLai} />
        ) : hang.length === 0 ? (
          <Empty icon="trash" title={t(tim ? "drNoMatchTitle" : "drTrashEmptyTitle")}>
            {t(tim ? "drNoMatchBody" : "drTrashEmptyBody")}
          </Empty>
        ) : (
          <RowList
            className="drive-rows drive-trash"
            label={t("drNavTrash")}
            items={hang}
            keyOf={idOf}
            rowHeight={rowHeight}
            head={columns.map(key => t(key))}
            selected={chon?.id}
            onSelect={datChon}
          >
            {item => (
              <>
                <NameCell picture={<ItemPicture item={item} />} name={item.ten} />
                <Cell>{item.chuSoHuu}</Cell>
                <Cell>
                  {item.vaoThungLuc === null ? "—" : formatDriveDate(item.vaoThungLuc, t)}
                </Cell>
                <Cell>{formatDriveSize(item.kichThuoc)}</Cell>
                <Cell>
                  {item.vaoThungLuc === null
                    ? "—"
                    : formatDriveSpan(trashTimeLeft(item.vaoThungLuc, retention), t)}
                </Cell>
              </>
            )}
          </RowList>
        )}
      </div>
    </>
  );
}
