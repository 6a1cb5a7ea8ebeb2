/** Records of the work services: Drive, Rilla (notes and tasks) and Learn for teachers. */

export type DriveRight = "chi-xem" | "sua" | "toan-quyen";
/**
 * The nullable fields are still required keys: an item without, say, a size must carry `kichThuoc:
 * null`. Readers have to test for null before they add up or format such a value.
 */
export interface DriveItem {
  id: string;
  ten: string;
  loai: "thu-muc" | "tep";
  chuSoHuuId: string;
  chuSoHuu: string;
  suaLuc: number;
  kichThuoc: number | null;
  soBan: number | null;
  yeuThich: boolean;
  nhom: string | null;
  vaoThungLuc: number | null;
  khoaBoi: string | null;
  /** Null when it is not known: the site names an item's owner, and nobody else's right. */
  quyen: DriveRight | null;
  /** How far the site has read the file for summaries; null for folders. */
  tongHop: "pending" | "done" | "failed" | "skip" | null;
}
export interface DriveBrowseQuery {
  tab: string;
  thuMucId: string | null;
  tim: string;
}
export interface DriveListing {
  duong: { id: string; ten: string }[];
  hang: DriveItem[];
  tong: number;
}
/**
 * `quyen` is a list of entries here, while the item under `hang` has a single nullable value of
 * the same name, so the two cannot stand in for each other.
 */
export interface DriveDetails {
  hang: DriveItem;
  phienBan: { so: number; taoLuc: number; taoBoi: string; kichThuoc: number }[];
  quyen: { loai: "nguoi" | "nhom"; ten: string; nguon: "chu-so-huu" | "truc-tiep" | "ke-thua" }[];
  link: string | null;
  /**
   * The literal type 0 admits no other figure; the field of this name in `DriveStorageReport` is
   * an ordinary number.
   */
  banCuChiem: 0;
}

/**
 * `ma` tells the arms apart: comparing it with 409, 423 or 507 gives access to that arm's own
 * fields. What remains is 403, where `viSao` has to be read before the user is told that a right
 * is lacking.
 */
export type DriveFailure =
  | { ma: 409; nguoiGiuBan: string; banTrenMay: number; banTrongKho: number }
  | { ma: 423; nguoiGiu: string; giuTu: number; hetLuc: number }
  | { ma: 507; nhomId: string | null; canThem: number; conLai: number }
  /**
   * Every other failure. `viSao` is "mat-mang" without a reply, "da-roi-di" when the user has left before it was done, and
   * "loi-khac" when no right is lacking.
   */
  | { ma: 403; viSao: string; thongDiep?: string };
/**
 * `T` defaults to null, so a request with nothing to hand back still answers `{ ok: true, giaTri:
 * null }`. Test `ok` first, because `giaTri` belongs to success alone and `loi` to failure alone.
 */
export type DriveResult<T = null> =
  { ok: true; giaTri: T } | { ok: false; loi: DriveFailure; ten?: string };

export interface DriveUsage {
  tong: number;
  hienHanh: number;
  banCu: number;
  hanMuc: number;
}
/**
 * `san` decides the shape: the person, the usage and the policy can be read only once it is known
 * to be true.
 */
export type DriveStatus =
  | { san: false; thongDiep: string; lyDo: string }
  | {
      san: true;
      giaLap: false;
      truong: string;
      loai?: string;
      toi: { id: string; hoTen: string; vaiTro: DriveRole };
      dungLuong: DriveUsage;
      chinhSach: DrivePolicy;
    };
/**
 * The status carries a whole policy, but `drive:chinh-sach` takes a partial one, so a change such
 * as `{ quetMaDoc: true }` may leave the other four fields out.
 */
export interface DrivePolicy {
  soBanToiDa: number;
  thungRacGiuMs: number;
  khoaMemHetMs: number;
  choLinkCongKhai: boolean;
  quetMaDoc: boolean;
}

/**
 * `chi-xem` is also a `DriveRight`, so the compiler lets that one value pass between the types,
 * though a role belongs to a person and a right to an item.
 */
export type DriveRole = "quan-tri" | "thanh-vien" | "chi-xem";
export interface DrivePerson {
  id: string;
  hoTen: string;
  email: string;
  vaiTro: DriveRole;
  tenNhom: string[];
  trangThai: "hoat-dong" | "chua-xac-nhan-email" | "da-khoa";
}
export interface DriveGroup {
  id: string;
  ten: string;
  soNguoi: number;
  dungLuong: number;
  /**
   * Null is allowed here and in `drive:dat-han-muc`, whereas `DriveUsage.hanMuc` is a plain
   * number; test this one before calculating a share from it.
   */
  hanMuc: number | null;
  soTep: number;
}
export interface DriveStorageReport {
  dungLuong: DriveUsage;
  soTep: number;
  themMoi30Ngay: number;
  soNhomCoDuLieu: number;
  soNhom: number;
  chiemNhieu: {
    ten: string;
    chuSoHuu: string;
    nhom: string | null;
    kichThuoc: number;
    soBan: number;
    banCuChiem: number;
  }[];
}
export interface DriveAuditEntry {
  luc: number;
  nguoi: string;
  hanhDong: string;
  doiTuong: string;
  chiTiet: string;
}

export type NotesStatus =
  | {
      connected: true;
      siteUrl: string;
      siteName: string;
      user: string;
      nguon: "mat-khau" | "phien-korvo";
    }
  | { connected: false };
export interface NotesCall {
  method: string;
  args?: Record<string, unknown>;
  http?: "GET" | "POST";
}
/**
 * `data` is unknown unless `T` is named, and none of the channels below names it, so callers must
 * narrow the value before use.
 */
export type ServiceReply<T = unknown> =
  { ok: true; data: T } | { ok: false; error: string; status?: number };

export interface LearnCall {
  method: string;
  duong: string;
  than?: unknown;
}
/**
 * Both steps carry `phone`, so the sender has to keep it from the first step to the second, which
 * adds `code` and drops `mon`.
 */
export type LearnTicketStep =
  | { buoc: "xin-ma"; phone: string; mon: string }
  | { buoc: "xac-nhan"; phone: string; code: string };

/**
 * Declaration merging adds these channels to the `Requests` of `define.ts`. Declaring one of the
 * names again elsewhere with a different type breaks compilation.
 */
declare module "../define.ts" {
  interface Requests {
    "rilla:status": () => NotesStatus;
    "rilla:connect": (site: {
      siteUrl: string;
      siteName: string;
      usr: string;
      pwd: string;
    }) => NotesStatus | { ok: false; error: string };
    "rilla:vao-bang-phien": () => NotesStatus | { ok: false; error: string };
    "rilla:disconnect": () => { connected: false };
    "rilla:call": (call: NotesCall) => ServiceReply;
    "learn:status": () =>
      | { noiDuoc: true; user: string; fullName: string }
      | { noiDuoc: false; lyDo: string };
    "learn:goi": (call: LearnCall) => ServiceReply;
    "learn:ve": (step: LearnTicketStep) => ServiceReply;
    "drive:trang-thai": () => DriveStatus;
    "drive:duyet": (query: DriveBrowseQuery) => DriveListing;
    "drive:chi-tiet": (id: string) => DriveDetails | null;
    "drive:tao-thu-muc": (folder: {
      ten: string;
      chaId: string | null;
    }) => DriveResult<{ id: string | null }>;
    "drive:doi-ten": (change: { mucId: string; ten: string }) => DriveResult;
    "drive:nhan-khoa": (id: string) => DriveResult;
    "drive:nho-khoa": (id: string) => DriveResult;
    "drive:mo-tep": (
      id: string,
      intent: "read" | "write",
    ) => DriveResult<{ path: string; fileModified: string | null }>;
    "drive:ghi-ban": (version: {
      mucId: string;
      duongDan?: string;
      /**
       * `drive:mo-tep` gives `fileModified` as a string or null, but this field is a string or
       * absent, so a null must be left out and not passed on.
       */
      expectedModified?: string;
    }) => DriveResult;
    "drive:vao-thung-rac": (id: string) => DriveResult;
    "drive:khoi-phuc": (id: string) => DriveResult;
    "drive:xoa-han": (id: string) => DriveResult;
    "drive:tai-xuong": (id: string) => DriveResult<string | null>;
    "drive:tai-len": (upload: {
      /**
       * An entry from `drive:chon-tep` already has `ten` and `duongDan`; only the parent has to be
       * added, and null is accepted for it.
       */
      chaId: string | null;
      ten: string;
      duongDan: string;
    }) => DriveResult;
    "drive:chon-tep": () => { ten: string; soByte: number; duongDan: string }[] | null;
    "drive:khoi-phuc-ban": (version: { mucId: string; so: number }) => DriveResult;
    "drive:them-nguoi": (person: Record<string, unknown>) => DriveResult;
    "drive:lap-nhom": (team: { ten: string }) => DriveResult;
    "drive:yeu-thich": (mark: { mucId: string; bat: boolean }) => { ok: boolean };
    "drive:chia-se": (share: {
      mucId: string;
      loai: "nguoi" | "nhom";
      id: string;
      muc: DriveRight;
    }) => DriveResult;
    "drive:link": (link: { mucId: string; bat: boolean; hetHan?: unknown }) => { ok: boolean };
    "drive:danh-ba": () => { nguoi: DrivePerson[]; nhom: DriveGroup[] };
    "drive:luu-tru": () => DriveStorageReport;
    "drive:chinh-sach": (policy: Partial<DrivePolicy>) => { ok: boolean };
    "drive:dat-han-muc": (limit: { nhomId: string; hanMuc: number | null }) => DriveResult;
    "drive:nhat-ky": (days: number) => DriveAuditEntry[];
    "drive:gieo-lai": () => { ok: false };
    "ve-drive:xin": () =>
      | { status: "ok"; ve: ""; hanGiay: 60 }
      | { status: "error"; code: string; message: string };
  }
}
