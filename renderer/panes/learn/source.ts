import type {
  LearnCatalogPage,
  LearnClass,
  LearnClassDetail,
  LearnProgress,
  LearnSubmissionDetail,
  LearnSubmissionList,
} from "./records.ts";

export interface LessonFilter {
  khoi: string;
  mon: string;
  /** The class's subject. */
  monLop: string;
  q: string;
}

/** Where the pane's classes come from: the server, or samples in memory. Each call fails with a text for the user. */
export interface LearnSource {
  dsLop(): Promise<LearnClass[]>;
  chiTiet(classId: number): Promise<LearnClassDetail>;
  tienDo(assignmentId: number): Promise<LearnProgress>;
  taiDsNop(assignmentId: number): Promise<LearnSubmissionList>;
  moBaiNop(submissionId: number): Promise<LearnSubmissionDetail>;
  taiKhoaBai(filter: LessonFilter, offset: number): Promise<LearnCatalogPage>;

  taoLop(lop: Pick<LearnClass, "ten" | "mon" | "khoi">): Promise<unknown>;
  botHocSinh(classId: number, studentId: number): Promise<unknown>;
  giaoBai(
    classId: number,
    work: { khoaBai: string; tieuDe: string; hanLuc: string | null },
  ): Promise<unknown>;
  chamBai(
    submissionId: number,
    grade: { diem: number | null; nhanXet: string | null },
  ): Promise<unknown>;

  /** Has a code sent to a parent's phone. */
  xinMa(phone: string, mon: string): Promise<unknown>;
  /** Swaps the code for a ticket to see the child's work. */
  xacNhanMa(phone: string, code: string): Promise<string>;
  themHocSinh(classId: number, veXem: string): Promise<unknown>;
}
