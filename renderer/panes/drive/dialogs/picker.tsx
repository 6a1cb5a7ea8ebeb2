/*
 * Lets the user walk through the folders of the "kho" tab and choose a file there. The folder path
 * and the search text decide what is read; the chosen item and the typed name decide what is sent.
 * When opening, the chosen item counts; when saving, the name does. FormDialog runs open() or
 * save() and closes when the answer is true.
 */
import { useCallback, useState } from "react";
import type { DriveItem } from "../../../../bridge/records/work.ts";
import { Empty, Icon, SearchField, TextField } from "../../../../ui/index.ts";
import { tavri } from "../../../bridge.ts";
import { useRead, useText } from "../../common/index.ts";
import { formatDriveDate, formatDriveSize } from "../formats.ts";
import { Breadcrumb, ItemPicture, ListToCome } from "../pieces.tsx";
import { isFolder, type Trail, trailTo } from "../rows.ts";
import { useDrive } from "../state.tsx";
import { FormDialog } from "./frame.tsx";

/** Picks a file of the user's own store: to open it, or to save its open copy over it. */
export function DrivePickDialog({ isSaving, firstName }: { isSaving: boolean; firstName: string }) {
  const t = useText();
  const { duong, moTep, ghiDe, moHopThoai, showFailure } = useDrive();
  // Starts in the folder that the pane shows. From then on the path is the dialog's own, so
  // browsing here does not move the pane.
  const [trail, setTrail] = useState(duong);
  const [tim, setTim] = useState("");
  const [chosen, setChosen] = useState<DriveItem>();
  const [name, setName] = useState(firstName);
  const thuMucId = trail.at(-1)?.id ?? null;
  // The reader is a new function only when the folder or the search text changes, so typing a file
  // name does not hand useRead another one. Without a bridge the list is empty.
  const listing = useRead(
    useCallback(
      async () => (await tavri()?.drive.duyet({ tab: "kho", thuMucId, tim }))?.hang ?? [],
      [thuMucId, tim],
    ),
  );

  // Null stands for the top. The choice is dropped because its row belongs to the folder being
  // left, and the search because it would filter the new one. The typed name stays, so one can
  // look for the right folder after entering it.
  function enter(folder: Trail[number] | null) {
    setTrail(trailTo(trail, folder));
    setChosen(undefined);
    setTim("");
  }
  // A folder is entered and not chosen, so chosen holds files only. Choosing a file also puts its
  // name into the field used for saving.
  function choose(item: DriveItem) {
    if (isFolder(item)) return enter(item);
    setChosen(item);
    setName(item.ten);
  }
  // Closes the picker before the file is opened, so it does not stand in the way of what follows.
  // The answer is true even when no item was given or moTep did not succeed, as there is no form
  // left to keep open. A double click gets here without FormDialog.
  async function open(item: DriveItem | undefined) {
    moHopThoai(null);
    if (item) await moTep(item);
    return true;
  }
  async function save() {
    // Looks for the typed name and not for the chosen row, as the name may have been edited since.
    // The match is exact but for outer spaces, and covers the listed rows only: while a search
    // hides a file, it is not found.
    const file = listing.current?.find(item => !isFolder(item) && item.ten === name.trim());
    if (file) return ghiDe(file.id);
    // There is no content to make a new file of, and closing would look as if there had been.
    showFailure({ ok: false });
    // False keeps the dialog open, so the user can correct the name or go to another folder.
    return false;
  }

  return (
    <FormDialog
      className="drive-wide-dialog"
      title={t(isSaving ? "drPickSaveTitle" : "drPickOpenTitle")}
      lead={t("drPickNote")}
      action={t(isSaving ? "drSave" : "drPickOpen")}
      isValid={isSaving ? !!name.trim() : !!chosen}
      onSend={isSaving ? save : () => open(chosen)}
    >
      <SearchField
        data-autofocus={!isSaving || undefined}
        label={t("drPickSearch")}
        value={tim}
        onChange={event => setTim(event.target.value)}
      />
      <Breadcrumb top={t("drNavMine")} trail={trail} onGo={enter} />
      <div className="drive-picker pane-pair scroll">
        {!listing.value && <ListToCome error={listing.error} onRetry={listing.reload} />}
        {listing.value?.length === 0 && (
          <Empty title={t(tim ? "drNoMatchTitle" : "drEmptyTitle")} />
        )}
        {listing.value?.map(item => (
          <button
            key={item.id}
            type="button"
            className="pane-item"
            aria-pressed={item.id === chosen?.id}
            onClick={() => choose(item)}
            onDoubleClick={() => !isSaving && !isFolder(item) && open(item)}
          >
            <ItemPicture item={item} />
            <span className="pane-grow pane-line">{item.ten}</span>
            {!isFolder(item) && (
              <span className="pane-note">
                {formatDriveDate(item.suaLuc, t)} · {formatDriveSize(item.kichThuoc)}
              </span>
            )}
            {item.id === chosen?.id && <Icon name="check" size={16} />}
          </button>
        ))}
      </div>
      {isSaving && (
        <TextField
          data-autofocus
          label={t("drPickName")}
          value={name}
          onChange={event => setName(event.target.value)}
        />
      )}
    </FormDialog>
  );
}
