/*
 * Draws the panel beside the list for the selected item: its picture and name, a list of facts,
 * and buttons to open, download or attach it. The item is handed in, while most actions go through
 * the shared drive state; closing the panel is clearing the selection there. Attaching is sent to
 * the app's store instead, with the item's id and name.
 */
import type { ReactNode } from "react";
import type { DriveItem } from "../../../../bridge/records/work.ts";
import { kindOfFile } from "../../../../main/common/file-types.ts";
import { Button, IconButton, Notice } from "../../../../ui/index.ts";
import type { MessageKey } from "../../../i18n/index.ts";
import { useAppStore } from "../../../store/index.ts";
import { useText } from "../../common/index.ts";
import { formatDriveDate, formatDriveSize } from "../formats.ts";
import { ItemPicture } from "../pieces.tsx";
import { isFolder } from "../rows.ts";
import { useDrive } from "../state.tsx";

/** The selected item at a closer look. */
export function DriveDetailsPanel({ item }: { item: DriveItem }) {
  const t = useText();
  const drive = useDrive();
  const { dispatch } = useAppStore();
  const { id, ten, soBan } = item;
  // With a null `soBan` this is false, and the facts below show a dash instead. A count of 0 still
  // gives the link to the history.
  const versions = soBan !== null && (
    <button
      type="button"
      className="drive-link"
      onClick={() => drive.moHopThoai({ loai: "lich-su", mucId: id })}
    >
      {t("drVersionCountLong", { n: soBan })}
    </button>
  );
  const facts: [MessageKey, ReactNode][] = [
    ["drColOwner", item.chuSoHuu],
    ["drColModified", formatDriveDate(item.suaLuc, t)],
    ["drColSize", formatDriveSize(item.kichThuoc)],
    ["drColVersions", versions || "—"],
    ["drColGroup", item.nhom ?? "—"],
  ];
  // The value becomes part of the text's key, so each value `tongHop` can have needs a text of its
  // own under `drTongHop_`.
  if (item.tongHop) facts.push(["drColStatus", t(`drTongHop_${item.tongHop}`)]);

  // Opening is offered only for a file whose name gives a known kind, and downloading only when
  // there is at least one version. The double negation matters there: a bare 0 before `&&` would
  // be drawn as the digit.
  return (
    <aside className="drive-details scroll" aria-label={t("drPreview")}>
      <header>
        <span className="pane-note">{t("drPreview")}</span>
        <IconButton small icon="close" label={t("close")} onClick={() => drive.datChon(null)} />
      </header>
      <h2>
        <ItemPicture item={item} />
        {ten}
      </h2>
      <dl>
        {facts.map(([term, value]) => (
          <div key={term}>
            <dt>{t(term)}</dt>
            <dd className="pane-line">{value}</dd>
          </div>
        ))}
      </dl>
      {item.khoaBoi && <Notice tone="warning">{t("drLockedBy", { ten: item.khoaBoi })}</Notice>}
      <footer>
        {!isFolder(item) && kindOfFile(ten) && (
          <Button look="primary" onClick={() => drive.moTep(item)}>
            {t("drOpenInOffice")}
          </Button>
        )}
        {!!soBan && <Button onClick={() => drive.taiXuong(id)}>{t("drDownload")}</Button>}
        <Button
          onClick={() =>
            dispatch({ type: "attach", item: { type: "drive_entity", id, title: ten } })
          }
        >
          {t("drAttachPirro")}
        </Button>
      </footer>
    </aside>
  );
}
