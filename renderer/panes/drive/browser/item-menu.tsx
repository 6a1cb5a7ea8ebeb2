/*
 * Builds the menu for one drive item from three things: whether it is a folder, the user's right
 * to it, and the tab that is open. Most entries act through the shared drive state, either by
 * calling an action with the item or its id, or by asking for a dialog about it. Renaming is
 * handed back to the caller through onRename, since the field for it stands in the row and not in
 * the menu.
 */
import type { DriveItem } from "../../../../bridge/records/work.ts";
import { kindOfFile } from "../../../../main/common/file-types.ts";
import { Menu, MenuItem, type Point } from "../../../../ui/index.ts";
import { useText } from "../../common/index.ts";
import { isFolder, mayRename } from "../rows.ts";
import { useDrive } from "../state.tsx";

/** What can be done to one item. The organisation's documents can only be downloaded. */
export function DriveItemMenu({
  item,
  at,
  onRename,
  onClose,
}: {
  item: DriveItem;
  at: Point;
  onRename: () => void;
  onClose: () => void;
}) {
  const t = useText();
  const drive = useDrive();
  const mucId = item.id;
  const isFile = !isFolder(item);
  // Any right other than "toan-quyen", a missing one included, greys out sharing and trashing.
  // Starring and the version history do not depend on it.
  const isOwn = item.quyen === "toan-quyen";
  // Kept in a constant because both menus below show it. It is greyed out when soBan is missing or
  // 0.
  const download = (
    <MenuItem icon="download" disabled={!item.soBan} onClick={() => drive.taiXuong(mucId)}>
      {t("drDownload")}
    </MenuItem>
  );
  // Returning here keeps every changing entry out of the "nhom" tab, so the entries below need no
  // check of the tab.
  if (drive.tab === "nhom")
    return (
      <Menu label={item.ten} at={at} onClose={onClose}>
        {download}
      </Menu>
    );
  return (
    <Menu label={item.ten} at={at} onClose={onClose}>
      {isFile && (
        <>
          <MenuItem
            icon="external"
            disabled={!kindOfFile(item.ten)}
            onClick={() => drive.moTep(item)}
          >
            {t("drOpenInOffice")}
          </MenuItem>
          {download}
          <hr className="menu-separator" />
        </>
      )}
      <MenuItem
        icon="share"
        disabled={!isOwn}
        onClick={() => drive.moHopThoai({ loai: "chia-se", mucId })}
      >
        {t("drShareEllipsis")}
      </MenuItem>
      {isFile && (
        <MenuItem
          icon="clock"
          note={t("drVersionCount", { n: item.soBan ?? 0 })}
          onClick={() => drive.moHopThoai({ loai: "lich-su", mucId })}
        >
          {t("drVersionHistory")}
        </MenuItem>
      )}
      <MenuItem icon="pencil" note="F2" disabled={!mayRename(item)} onClick={onRename}>
        {t("drRename")}
      </MenuItem>
      <MenuItem icon="star" onClick={() => drive.yeuThich(mucId, !item.yeuThich)}>
        {t(item.yeuThich ? "drUnstar" : "drStar")}
      </MenuItem>
      <hr className="menu-separator" />
      <MenuItem
        icon="trash"
        className="pane-danger"
        disabled={!isOwn}
        onClick={() => drive.vaoThungRac(mucId)}
      >
        {t("drToTrash")}
      </MenuItem>
    </Menu>
  );
}
