import { useRef, useState } from "react";
import type { MainBridge } from "../../../bridge/main.ts";
import type {
  DriveFailure,
  DriveItem,
  DrivePerson,
  DrivePolicy,
  DriveRight,
} from "../../../bridge/records/work.ts";
import { kindOfFile, screenOf } from "../../../main/common/file-types.ts";
import { errorMessage } from "../../../main/common/loose-values.ts";
import { tavri } from "../../bridge.ts";
import { useAppStore } from "../../store/index.ts";

/** A write that failed; `mucId` is "" when it was not about one item. */
export interface DriveWriteError {
  loi: DriveFailure;
  ten?: string | undefined;
  mucId: string;
  /** The file that was to be opened. */
  tep?: DriveFile | undefined;
}

type DriveFile = Pick<DriveItem, "id" | "ten">;

export interface Reply {
  ok: boolean;
  loi?: DriveFailure;
  ten?: string;
}
type Call<R> = (drive: MainBridge["drive"]) => Promise<R>;

const unexplained = { ma: 403, viSao: "loi-khac" } as const;

/** Calls the main process. A call that breaks down answers like one that was refused. */
export async function askDrive<R extends Reply>(
  call: Call<R>,
): Promise<R | (Reply & { ok: false })> {
  const drive = tavri()?.drive;
  if (!drive) return { ok: false };
  return call(drive).catch(error => ({
    ok: false,
    loi: { ...unexplained, thongDiep: errorMessage(error) },
  }));
}

/** What the user can do to Drive. A failure opens its dialog; a form is told whether its write worked. */
export function useWrites(chaId: string | null, reload: () => Promise<void>) {
  const { dispatch } = useAppStore();
  const [loi, setLoi] = useState<DriveWriteError | null>(null);

  const [running, setRunning] = useState(0);

  async function ask<R extends Reply>(call: Call<R>) {
    setRunning(count => count + 1);
    const reply = await askDrive(call);
    setRunning(count => count - 1);
    return reply;
  }

  const showFailure = (reply: Reply, mucId = "", tep?: DriveFile) =>
    setLoi({ loi: reply.loi ?? unexplained, ten: reply.ten, mucId, tep });

  async function runDriveWrite(mucId: string, call: Call<Reply>): Promise<boolean> {
    const reply = await ask(call);
    if (reply.ok) setLoi(null);
    else showFailure(reply, mucId);
    // What Drive refuses may be there already, from another computer or from a call whose answer was lost.
    const isAway = reply.loi?.ma === 403 && reply.loi.viSao === "mat-mang";
    if (!isAway) await reload();
    return reply.ok;
  }

  // The site knows one call for both ways: a second one, sent before the row has left, would undo the first.
  const moving = useRef(new Set<string>());
  async function moveOnce(id: string, call: Call<Reply>): Promise<void> {
    if (moving.current.has(id)) return;
    moving.current.add(id);
    await runDriveWrite(id, call);
    moving.current.delete(id);
  }

  async function moTep({ id, ten }: DriveFile, wanted: "read" | "write" = "write") {
    // A lock ends with its tab: a file that gets none must not be locked.
    const intent = kindOfFile(ten) ? wanted : "read";
    const reply = await ask(drive => drive.moTep(id, intent));
    if (!reply.ok) return showFailure(reply, id, { id, ten });
    setLoi(null);
    const { path } = reply.giaTri;
    const kind = kindOfFile(path);
    const tab =
      kind &&
      (await tavri()
        ?.docTabs.open(kind, path)
        .catch(() => null));
    if (!tab && intent === "write") await askDrive(drive => drive.nhoKhoa(id));
    if (kind) dispatch({ type: "route", route: { name: screenOf(kind) } });
  }

  async function taiXuong(id: string) {
    const reply = await ask(drive => drive.taiXuong(id));
    if (!reply.ok) showFailure(reply, id);
  }

  return {
    loi,
    /** A file is being fetched, or a change is on its way. */
    isWorking: running > 0,
    xoaLoi: () => setLoi(null),
    showFailure,
    moTep,
    taiXuong,
    taoThuMuc: (ten: string) => runDriveWrite("", drive => drive.taoThuMuc({ ten, chaId })),
    doiTen: (mucId: string, ten: string) =>
      runDriveWrite(mucId, drive => drive.doiTen({ mucId, ten })),
    vaoThungRac: (id: string) => moveOnce(id, drive => drive.vaoThungRac(id)),
    khoiPhuc: (id: string) => moveOnce(id, drive => drive.khoiPhuc(id)),
    xoaHan: (id: string) => runDriveWrite(id, drive => drive.xoaHan(id)),
    yeuThich: (mucId: string, bat: boolean) =>
      runDriveWrite(mucId, drive => drive.yeuThich({ mucId, bat })),
    chiaSe: (mucId: string, loai: "nguoi" | "nhom", id: string, muc: DriveRight) =>
      runDriveWrite(mucId, drive => drive.chiaSe({ mucId, loai, id, muc })),
    datLink: (mucId: string, bat: boolean) =>
      runDriveWrite(mucId, drive => drive.link({ mucId, bat, hetHan: null })),
    khoiPhucBan: (mucId: string, so: number) =>
      runDriveWrite(mucId, drive => drive.khoiPhucBan({ mucId, so })),
    ghiDe: (mucId: string) => runDriveWrite(mucId, drive => drive.ghiBan({ mucId })),
    themNguoi: (person: Pick<DrivePerson, "hoTen" | "email" | "vaiTro">) =>
      runDriveWrite("", drive => drive.themNguoi(person)),
    lapNhom: (ten: string) => runDriveWrite("", drive => drive.lapNhom({ ten })),
    datHanMuc: (nhomId: string, hanMuc: number | null) =>
      runDriveWrite("", drive => drive.datHanMuc({ nhomId, hanMuc })),
    datChinhSach: (policy: Partial<DrivePolicy>) =>
      runDriveWrite("", drive => drive.chinhSach(policy)),
  };
}
