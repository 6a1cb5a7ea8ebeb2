/*
 * Turns what the Drive site says into two records for the bridge: the state of the whole Drive,
 * and one entry with its versions. The status enters the site by itself and gives an answer even
 * when that fails. The details work with a client that the caller already holds, and let a failure
 * to read the entry through unless it is a 404.
 */
import type { DriveDetails, DriveStatus } from "../../../bridge/records/work.ts";
import { isRecord } from "../../common/loose-values.ts";
import { readSession } from "../../common/session.ts";
import { parseServerTime, toDriveItem } from "./browse.ts";
import type { DriveClient } from "./client/index.ts";
import { ensureDriveSession, withDrive } from "./session.ts";

export const noUsage = { tong: 0, hienHanh: 0, banCu: 0, hanMuc: 0 };

/** Whether Drive is ready, for whom, and how full it is. Never fails. */
export async function readStatus(): Promise<DriveStatus> {
  const session = await ensureDriveSession();
  if (!session.san) return { san: false, thongDiep: session.thongDiep, lyDo: session.lyDo };
  const account = readSession();
  // A failure here costs only the usage figures: the quota stays undefined, noUsage takes its
  // place, and the status is still ready.
  const home = await withDrive(client => client.home()).catch(() => undefined);
  // Only the first team counts. A team figure of 0 gives way to the user's below: team_used 0 with
  // user_used 500 makes tong 500.
  const quota = home?.teams[0]?.quota;
  return {
    san: true,
    giaLap: false,
    truong: account?.school ?? "",
    ...(account?.loai ? { loai: account.loai } : {}),
    toi: { id: session.user, hoTen: account?.fullName || session.user, vaiTro: "thanh-vien" },
    dungLuong: quota
      ? {
          tong: quota.team_used || quota.user_used,
          hienHanh: quota.user_used,
          banCu: 0,
          hanMuc: quota.team_limit || quota.user_limit,
        }
      : noUsage,
    chinhSach: {
      soBanToiDa: 20,
      thungRacGiuMs: 30 * 86_400_000,
      khoaMemHetMs: 15 * 60_000,
      choLinkCongKhai: true,
      quetMaDoc: false,
    },
  };
}

/** A file or folder with its versions, wherever it lies; null when the site has none of that id. */
export async function readDetails(
  client: DriveClient,
  id: string,
  user: string,
): Promise<DriveDetails | null> {
  // Both are asked at once. Without the versions the entry is still shown, with an empty list.
  const [row, found] = await Promise.all([
    client.drive.entityWithPermissions(id).catch(error => {
      // A 404 leaves row undefined, which becomes null below.
      if (error.status !== 404) throw error;
    }),
    client.versions(id).catch(() => undefined),
  ]);
  if (!isRecord(row)) return null;
  const item = toDriveItem(row, user);
  return {
    hang: item,
    phienBan: (found?.versions ?? []).map(version => ({
      so: version.version_no,
      taoLuc: parseServerTime(version.creation),
      taoBoi: version.created_by_name || version.created_by || "",
      kichThuoc: version.file_size ?? 0,
    })),
    quyen: item.chuSoHuu ? [{ loai: "nguoi", ten: item.chuSoHuu, nguon: "chu-so-huu" }] : [],
    link: null,
    banCuChiem: 0,
  };
}
