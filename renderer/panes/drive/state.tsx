import {
  createContext,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useMemo,
  useState,
} from "react";
import type { DriveItem, DriveStatus } from "../../../bridge/records/work.ts";
import { checkSession } from "../../account/index.ts";
import { tavri } from "../../bridge.ts";
import { useAppStore } from "../../store/index.ts";
import { useRead } from "../common/index.ts";
import { rowsNamed, type Trail, trailTo } from "./rows.ts";
import type { DriveTab } from "./tabs.ts";
import { useUploads } from "./use-uploads.ts";
import { useWrites } from "./use-writes.ts";

export type NumberTask = "han-muc" | "so-ban" | "thung-rac" | "khoa-mem";

/** The dialog that is open. */
export type DriveDialogRequest =
  | { loai: "chia-se" | "lich-su"; mucId: string }
  | { loai: "thu-muc-moi" | "them-nguoi" | "lap-nhom" }
  | { loai: "hoi"; viec: "xoa-han"; mucId: string }
  | { loai: "hoi"; viec: "tat-link"; mucId: null }
  | { loai: "nhap-so"; viec: NumberTask; nhomId: string | null }
  | { loai: "chon-tep"; che: string; ten: string; soByte: number };

/** Where the user is. `visit` counts the choices of a tab: each begins with an empty screen. */
interface Place {
  tab: DriveTab;
  duong: Trail;
  tim: string;
  visit: number;
}

const auditDays = 7;
const unreachable: DriveStatus = { san: false, lyDo: "ve-loi", thongDiep: "" };

const readStatus = async () =>
  tavri()
    ?.drive.trangThai()
    .catch(() => unreachable);

async function readAdministration() {
  const drive = tavri()?.drive;
  if (!drive) return undefined;
  const [danhBa, luuTru, nhatKy] = await Promise.all([
    drive.danhBa(),
    drive.luuTru(),
    drive.nhatKy(auditDays),
  ]);
  return { danhBa, luuTru, nhatKy };
}

function useListing({ tab, duong, tim, visit }: Place, isReady: boolean) {
  const thuMucId = duong.at(-1)?.id ?? null;
  const ask = useCallback(async () => {
    const rows = (await tavri()?.drive.duyet({ tab, thuMucId, tim }))?.hang ?? [];
    // The site searches in stores only, and what it finds there may lie anywhere.
    if (tab === "kho" || tab === "nhom") return { visit, rows, above: tim.trim() ? [] : duong };
    return { visit, rows: rowsNamed(rows, tim), above: duong };
  }, [tab, duong, thuMucId, tim, visit]);
  const listing = useRead(isReady && tab !== "quan-tri" && tab !== "oskel" ? ask : undefined);
  return {
    ...listing,
    thuMucId,
    rows: listing.value?.visit === visit ? listing.value.rows : undefined,
  };
}

function useDriveState() {
  const [place, setPlace] = useState<Place>({ tab: "kho", duong: [], tim: "", visit: 0 });
  const [chosenId, setChosenId] = useState<string>();
  const [hopThoai, moHopThoai] = useState<DriveDialogRequest | null>(null);

  const status = useRead(readStatus);
  const ready = status.value?.san ? status.value : undefined;
  const { dispatch } = useAppStore();
  const isShutOut = status.value?.san === false && status.value.lyDo !== "demo";
  useEffect(() => {
    // The account's own session may have lapsed: only the page can ask to sign in again.
    if (isShutOut) void checkSession(dispatch);
  }, [isShutOut, dispatch]);
  const listing = useListing(place, !!ready);
  // Taken from the listing, so that it shows a new name and goes with a row that has left.
  const chon = useMemo(
    () => listing.rows?.find(({ id }) => id === chosenId),
    [listing.rows, chosenId],
  );
  const administration = useRead(
    ready && place.tab === "quan-tri" ? readAdministration : undefined,
  );

  async function napLai(): Promise<void> {
    await Promise.all([status, listing, administration].map(read => read.reload()));
  }
  const writes = useWrites(listing.thuMucId, napLai);
  const uploads = useUploads(listing.thuMucId, writes.showFailure, napLai);

  function begin(tab: DriveTab, tim = "") {
    setPlace(({ visit }) => ({ tab, duong: [], tim, visit: visit + 1 }));
    setChosenId(undefined);
  }

  return {
    trangThai: status.value,
    /** The status, once Drive is ready. */
    ready,
    tab: place.tab,
    duong: place.duong,
    tim: place.tim,
    /** The rows of the place; undefined until they have come. */
    hang: listing.rows,
    loiTrang: listing.error,
    dangTai: listing.loading,
    chon,
    ...administration.value,
    hopThoai,
    moHopThoai,
    napLai,
    datTab: (tab: DriveTab) => begin(tab),
    timTrongKho: (text: string) => begin("kho", text),
    datTim: (tim: string) => setPlace(old => ({ ...old, tim })),
    datChon: (item: DriveItem | null) => setChosenId(item?.id),
    moThuMuc(folder: Trail[number] | null) {
      // The rows on the screen may still be those of the place before.
      const isOnTrail = place.duong.some(({ id }) => id === folder?.id);
      const duong = trailTo(isOnTrail ? place.duong : (listing.value?.above ?? []), folder);
      setPlace(old => ({ ...old, duong }));
      setChosenId(undefined);
    },
    ...writes,
    ...uploads,
  };
}

const DriveContext = createContext<ReturnType<typeof useDriveState> | null>(null);

/** Holds all that the pane knows, for as long as it is shown. */
export function DriveProvider({ children }: { children: ReactNode }) {
  return <DriveContext value={useDriveState()}>{children}</DriveContext>;
}

export function useDrive() {
  const drive = useContext(DriveContext);
  if (!drive) throw new Error("useDrive");
  return drive;
}
