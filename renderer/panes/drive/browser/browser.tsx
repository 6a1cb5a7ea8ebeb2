/*
 * Shows the files and folders of the drive's present tab, with the tools, the details panel and
 * the upload queue around them. `DriveBrowser` sorts what the shared drive state holds and hands
 * it to `Rows`, which deals with selecting, opening, renaming and the menu of an item. The
 * selection lives in the shared state, so the list, the F2 key and the details panel mean the same
 * item; order, layout and open menus are local. Uploads are offered in the tab `kho` alone.
 */
import { type DragEvent, useEffect, useMemo, useState } from "react";
import type { DriveItem } from "../../../../bridge/records/work.ts";
import {
  Button,
  classNames,
  IconButton,
  Menu,
  MenuItem,
  type Point,
  RowList,
} from "../../../../ui/index.ts";
import { useText } from "../../common/index.ts";
import {
  Breadcrumb,
  DriveSearch,
  ItemCount,
  idOf,
  ListToCome,
  rowHeight,
  SortMenu,
} from "../pieces.tsx";
import { isFolder, mayRename, type SortOrder, sortRows } from "../rows.ts";
import { useDrive } from "../state.tsx";
import { driveTabs } from "../tabs.ts";
import { DriveDetailsPanel } from "./details.tsx";
import { DriveItemMenu } from "./item-menu.tsx";
import { NoRows } from "./no-rows.tsx";
import { RowCells } from "./row.tsx";
import { DriveUploadQueue } from "./upload-queue.tsx";

const orders = ["thoi-gian", "dung-luong", "ten"] as const;
const columns = ["drColName", "drColOwner", "drColModified", "drColSize", "drColVersions"] as const;
const tile = { width: 136, height: 128 };

/** The files and folders of a tab, as a list or as tiles, with what can be done to them. */
export function DriveBrowser() {
  const t = useText();
  const drive = useDrive();
  const [order, setOrder] = useState<SortOrder>("thoi-gian");
  const [isGrid, setGrid] = useState(false);
  const [menuAt, setMenuAt] = useState<Point>();
  const takesUploads = drive.tab === "kho";
  // In other tabs no taker is passed, so the area gets no drag handlers at all.
  const drop = useFileDrop(takesUploads ? drive.taiLenTepTha : undefined);
  // Missing rows stay missing and are not turned into an empty list, since the two are drawn
  // differently below.
  const rows = useMemo(() => drive.hang && sortRows(drive.hang, order), [drive.hang, order]);

  // An error comes before the rows: even if older ones are still there, the count gets none and
  // the body offers a retry. Without an error, missing rows mean that the list is still to come,
  // and an empty list gets `NoRows`.
  return (
    <>
      <header className="drive-top">
        <Breadcrumb top={t(driveTabs[drive.tab].label)} trail={drive.duong} onGo={drive.moThuMuc} />
        <DriveSearch />
      </header>
      <div className="drive-tools">
        {takesUploads && (
          <Button icon="upload" title={t("drPickFiles")} onClick={drive.chonTep}>
            {t("drUpload")}
          </Button>
        )}
        <SortMenu orders={orders} order={order} onChange={setOrder} />
        <fieldset aria-label={t("drView")}>
          <IconButton
            icon="grid"
            label={t("drViewGrid")}
            aria-pressed={isGrid}
            onClick={() => setGrid(true)}
          />
          <IconButton
            icon="list"
            label={t("drViewList")}
            aria-pressed={!isGrid}
            onClick={() => setGrid(false)}
          />
        </fieldset>
        <IconButton icon="refresh" label={t("drReload")} onClick={drive.napLai} />
        <ItemCount rows={drive.loiTrang === undefined ? rows : undefined} isBusy={drive.dangTai} />
      </div>
      <div className="drive-split">
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the upload button does the same */}
        <div
          className={classNames("drive-body", drop.isOver && "drive-body-drop")}
          {...drop.handlers}
          onContextMenu={event => {
            // The upload menu stays away where uploads are not taken, where a handler further in
            // has already claimed the event, and in an input, which keeps its usual menu.
            if (!takesUploads || event.defaultPrevented || event.target instanceof HTMLInputElement)
              return;
            event.preventDefault();
            setMenuAt({ x: event.clientX, y: event.clientY });
          }}
        >
          {!rows || drive.loiTrang !== undefined ? (
            <ListToCome error={drive.loiTrang} onRetry={drive.napLai} />
          ) : rows.length ? (
            <Rows rows={rows} order={order} isGrid={isGrid} />
          ) : (
            <NoRows />
          )}
        </div>
        {drive.chon && <DriveDetailsPanel item={drive.chon} />}
      </div>
      <DriveUploadQueue />
      {menuAt && (
        <Menu label={t("drUpload")} at={menuAt} onClose={() => setMenuAt(undefined)}>
          <MenuItem icon="upload" onClick={drive.chonTep}>
            {t("drUpload")}
          </MenuItem>
        </Menu>
      )}
    </>
  );
}

function Rows({ rows, order, isGrid }: { rows: DriveItem[]; order: SortOrder; isGrid: boolean }) {
  const t = useText();
  const { tab, duong, tim, chon, datChon, moThuMuc, moTep } = useDrive();
  const [menu, setMenu] = useState<{ item: DriveItem; at: Point }>();
  // Holds an id and not the item, so that it still matches when the rows are read again as new
  // objects.
  const [renaming, setRenaming] = useState<string>();

  useEffect(() => {
    // The key is listened for only while an item that may be renamed is selected. A new selection
    // replaces the listener, so F2 never means the item before.
    if (!chon || !mayRename(chon)) return;
    const onKeyDown = (event: KeyboardEvent) => {
      // An open dialog lies over the list, and F2 must not start a rename behind it.
      if (event.key !== "F2" || document.querySelector("dialog[open]")) return;
      event.preventDefault();
      setRenaming(chon.id);
    };
    window.addEventListener("keydown", onKeyDown);
    return () => window.removeEventListener("keydown", onKeyDown);
  }, [chon]);

  // `subject` joins the folder, the search, the order and the layout into one text that changes
  // with them. In the top folder, without a search, sorted by `ten` and as a list, it is
  // ",,ten,false".
  return (
    <>
      <RowList
        className={isGrid ? "drive-tiles" : "drive-rows"}
        label={t(driveTabs[tab].label)}
        subject={[duong.at(-1)?.id, tim, order, isGrid].join()}
        items={rows}
        keyOf={idOf}
        rowHeight={isGrid ? tile.height : rowHeight}
        tileWidth={isGrid ? tile.width : undefined}
        head={isGrid ? undefined : columns.map(key => t(key))}
        selected={chon?.id}
        onSelect={datChon}
        onOpen={item => (isFolder(item) ? moThuMuc(item) : moTep(item))}
        onMenu={(item, at) => {
          // A folder in the tab `nhom` has no menu, and asking for one does not select it either.
          if (tab === "nhom" && isFolder(item)) return;
          // Selecting the item as well makes the details panel and F2 refer to the one whose menu
          // is open.
          datChon(item);
          setMenu({ item, at });
        }}
      >
        {item => (
          <RowCells
            item={item}
            isRenaming={item.id === renaming}
            onRenamed={() => setRenaming(undefined)}
          />
        )}
      </RowList>
      {menu && (
        <DriveItemMenu
          {...menu}
          onRename={() => setRenaming(menu.item.id)}
          onClose={() => setMenu(undefined)}
        />
      )}
    </>
  );
}

/** Takes files that are dragged in from outside, while there is somebody to give them to. */
function useFileDrop(take: ((files: File[]) => unknown) | undefined) {
  const [isOver, setOver] = useState(false);
  function welcome(event: DragEvent) {
    // Dragged text or links carry no "Files" type and are left to the default.
    if (!event.dataTransfer.types.includes("Files")) return;
    // An element takes a drop only when the default of these events is cancelled; without this,
    // `onDrop` would not be called.
    event.preventDefault();
    setOver(true);
  }
  // Without a taker this is undefined, and spreading that onto the element adds nothing.
  const handlers = take && {
    // Files that are let go as soon as they are here have no other event to be welcome by.
    onDragEnter: welcome,
    onDragOver: welcome,
    onDragLeave(event: DragEvent) {
      // Leave events of the children bubble up to here too, so the mark goes only when the pointer
      // moves to something outside the area. With no known target, `contains(null)` is false and
      // the mark goes as well.
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setOver(false);
    },
    onDrop(event: DragEvent) {
      // Otherwise the browser would handle the dropped file itself, for instance by opening it in
      // place of the page.
      event.preventDefault();
      setOver(false);
      // The files are copied into an array right away, because the data of a drag can be read only
      // during its event.
      take([...event.dataTransfer.files]);
    },
  };
  return { isOver, handlers };
}
