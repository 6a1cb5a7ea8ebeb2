/*
 * Describes the stored data as one tree: classes hold their pupils and assignments, and
 * assignments hold the submissions, which point back to a pupil by `hocSinhId`. Only `subject`
 * exists at run time, where it checks requests.
 */
import { z } from "zod";

export const subject = z.enum(["toan", "ngoai-ngu"]);

/** A parent has agreed that a teacher of this subject sees the child's work. */
export interface Consent {
  phone: string;
  mon: z.infer<typeof subject>;
}

export interface Pupil {
  id: number;
  ten: string;
  lop: number | null;
  soPhuHuynh: string;
  themLuc: string;
  dongYConHan: boolean;
}

export interface Submission {
  id: number;
  hocSinhId: number;
  nopLuc: string;
  soCauDung: number;
  soCau: number;
  giayLam: number | null;
  lanNop: number;
  muonHan: boolean;
  chiTiet: { prompt: string; traLoi: string; dapAn: string; dung: boolean }[] | null;
  diem: number | null;
  nhanXet: string | null;
  chamLuc: string | null;
  chamBoi: { ten: string } | null;
}

export interface Assignment {
  id: number;
  khoaBai: string;
  tieuDe: string;
  hanLuc: string | null;
  taoLuc: string;
  baiNop: Submission[];
}

export interface SchoolClass {
  id: number;
  teacher: string;
  ten: string;
  mon: Consent["mon"];
  khoi: number | null;
  taoLuc: string;
  hocSinh: Pupil[];
  baiGiao: Assignment[];
}

export interface LearnData {
  /**
   * The last id given out. Classes, pupils, assignments and submissions draw from this one
   * counter, so raise it before each new record.
   */
  lastId: number;
  classes: SchoolClass[];
}
