import type { DriveDetails, DriveStatus } from "../../../bridge/records/work.ts";
import { readSession } from "../../shell/session.ts";
import { browseDrive, parseServerTime } from "./browse.ts";
import type { DriveClient } from "./client/index.ts";
import { ensureDriveSession, withDrive } from "./session.ts";

export const noUsage = { tong: 0, hienHanh: 0, banCu: 0, hanMuc: 0 };

/** Whether Drive is ready, for whom, and how full it is. Never fails. */
export async function readStatus(): Promise<DriveStatus> {
  const session = await ensureDriveSession();
  if (!session.san) return { san: false, thongDiep: session.thongDiep, lyDo: session.lyDo };
  const account = readSession();
  const home = await withDrive(client => client.home()).catch(() => undefined);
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

/** A file or folder at the top of the user's own store with its versions; null for any other. */
export async function readDetails(client: DriveClient, id: string): Promise<DriveDetails | null> {
  const { hang } = await browseDrive(client, { tab: "kho", thuMucId: null, tim: "" });
  const item = hang.find(row => row.id === id);
  if (!item) return null;
  const found = await client.versions(id).catch(() => undefined);
  return {
    hang: item,
    phienBan: (found?.versions ?? []).map(version => ({
      so: version.version_no,
      taoLuc: parseServerTime(version.creation),
      taoBoi: version.created_by_name || version.created_by || "",
      kichThuoc: version.file_size ?? 0,
    })),
    quyen: [],
    link: null,
    banCuChiem: 0,
  };
}
