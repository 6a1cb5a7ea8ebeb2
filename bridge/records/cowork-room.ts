/**
 * What a co-work room says to its members, one JSON text a frame. The room orders edits and never reads them: a
 * version is the number of steps accepted so far, and documents and steps are the pages' own values. What members
 * may say stands in `main/work/cowork/room/protocol.ts`.
 */

/** Blocks of the document, both ends included. */
export interface BlockRange {
  tu: number;
  den: number;
}

/** The edits that one person made at once. */
export interface RoomCommit {
  /** The version after them. */
  v: number;
  /** Empty for the room's own: the text of its base has taken the place of what all others have. */
  cid: string;
  steps: unknown[];
  nguoi?: string;
  ghiChu?: string;
  /** When it was stored. */
  luc?: number;
}

/** A whole document as it was at a version. */
export interface RoomSnapshot {
  tai: number;
  doc: unknown;
  luc: number;
}

export interface RoomHistory {
  snap: RoomSnapshot | null;
  log: RoomCommit[];
}

export interface RoomChatMessage {
  id: string;
  nguoi: string;
  noiDung: string;
  luc: number;
  /** A person, a command to the assistant, the assistant's answer, or a notice. */
  vai: "nguoi" | "lenh" | "pirro" | "he-thong";
}

/** One thread of an assistant's work. */
export interface TurnRecord {
  id: string;
  cid: string;
  chu: string;
  noiDung: string;
  /** Null until it first asks for the turn. */
  khoi: BlockRange[] | null;
  /** New or waiting, holding the turn, done, or held by an issue. */
  trangThai: "moi" | "dang-chay" | "xong" | "hoa-giai";
  luc: number;
  tomTat?: string;
}

/** A disagreement that waits for all its parties. */
export interface RoomIssue {
  id: string;
  luongId: string;
  cidChu: string;
  chu: string;
  /** What each party wants, by name. */
  canhTranh: Record<string, string>;
  deXuat: string;
  /** Null for the whole document. */
  khoi: BlockRange[] | null;
  luc: number;
}

/** Granted, wait, refused. */
export type TurnAnswer = "cap" | "cho" | "tu-choi";

/** All that a joiner lacks. Commits that reached it before this are part of it. */
export interface RoomInit {
  t: "init";
  version: number;
  vai: "chu" | "khach";
  /** Null: the joiner's own document goes on. */
  base: unknown;
  baseTai: number;
  log: RoomCommit[];
  /** The joiner held a version that the room never had, and drops it. */
  datLai?: boolean;
  troLy: boolean;
  soLuong: TurnRecord[];
  vanDeMo: RoomIssue | null;
  chatLichSu: RoomChatMessage[];
}

export type RoomServerMessage =
  | RoomInit
  | ({ t: "commit" } & RoomCommit)
  | { t: "nack"; hienTai: number }
  | { t: "can-base" }
  | { t: "vai"; vai: "chu" }
  | { t: "chat"; tin: RoomChatMessage }
  | { t: "luot"; id: string; ketQua: TurnAnswer }
  | { t: "so-luong"; so: TurnRecord[] }
  | { t: "van-de"; vanDe: RoomIssue | null }
  | { t: "van-de-du"; id: string }
  | { t: "tro-ly"; bat: boolean }
  | { t: "hien-dien"; ten: string; selection: BlockRange | null }
  | { t: "nhanh-ok" | "nhanh-moi"; ten: string; gocTai: number }
  | { t: "commit-nhanh"; ten: string; v: number; cid: string; steps: unknown[] }
  | { t: "nack-nhanh"; ten: string; hienTai: number }
  | { t: "nhanh-merge"; ten: string }
  | { t: "dong-phong" }
  | { t: "loi"; msg: string };
