/*
 * Answers teachers' requests from the stored tree of classes. Lookups start from the classes of
 * the signed-in teacher and go down to assignments and submissions, so an id from elsewhere ends
 * in the same 404 as one that does not exist. Changes are made in place on the shared data and
 * then saved, and most replies pass through small functions that reshape the records.
 */
import { z } from "zod";
import { type JsonRequest, Refusal, type Route, valid } from "../json-server.ts";
import { cataloguePage, isInPool } from "./catalogue.ts";
import {
  type Assignment,
  type Consent,
  type LearnData,
  type Pupil,
  type SchoolClass,
  subject,
} from "./records.ts";

export type SignedIn = (request: JsonRequest) => { user: string; displayName: string };

/**
 * Trimmed before it is measured, so a text of blanks is refused.
 */
const words = (most: number) => z.string().trim().min(1).max(most);
/**
 * Fields that the form does not name are dropped, so a body cannot bring its own `teacher` or
 * `id`.
 */
const classForm = z.object({
  ten: words(120),
  mon: subject,
  khoi: z.int().min(1).max(12).nullable().default(null),
});
const assignmentForm = z.object({
  khoaBai: words(120),
  tieuDe: words(200),
  hanLuc: z.iso.datetime().nullable().default(null),
});
/**
 * Either field may be missing and becomes null; the grading route refuses a body where both are.
 */
const gradeForm = z.object({
  diem: z.number().min(0).max(100).nullable().default(null),
  nhanXet: words(4000).nullable().default(null),
});

const now = () => new Date().toISOString();

/** What a teacher reads and does. Another teacher's class does not exist, and no work shows without consent. */
export function teacherRoutes(
  { data, save }: { data: LearnData; save(): Promise<void> },
  signedIn: SignedIn,
  redeem: (ticket: string) => Consent,
): Record<string, Route> {
  // The array is new but the classes in it are the stored ones, so changing them changes `data`.
  function classesOf(request: JsonRequest): SchoolClass[] {
    const { user } = signedIn(request);
    return data.classes.filter(({ teacher }) => teacher === user);
  }
  // The id is lifted to the top so that `withId` can search these pairs and still hand back the
  // class.
  const assignmentsOf = (request: JsonRequest) =>
    classesOf(request).flatMap(lop =>
      lop.baiGiao.map(baiGiao => ({ id: baiGiao.id, lop, baiGiao })),
    );
  // Goes through the class's pupils, not the submissions. Work of a pupil who was removed or lacks
  // consent is therefore not found, and cannot be graded either.
  const submissionsOf = (request: JsonRequest) =>
    assignmentsOf(request).flatMap(({ lop, baiGiao }) =>
      lop.hocSinh.flatMap(pupil => {
        const baiNop = submissionOf(pupil, baiGiao);
        return baiNop ? [{ id: baiNop.id, lop, baiGiao, pupil, baiNop }] : [];
      }),
    );
  const classOf = (request: JsonRequest) => withId(classesOf(request), request.ids[0]);

  return {
    "GET /v1/learn-lop": request => ({ lop: classesOf(request).map(shownClass) }),
    "POST /v1/learn-lop": request => {
      const teacher = signedIn(request).user;
      // New classes go first. The body is checked before the counter moves, so a refused one uses
      // up no id.
      data.classes.unshift({
        ...valid(classForm, request.body),
        id: ++data.lastId,
        teacher,
        taoLuc: now(),
        hocSinh: [],
        baiGiao: [],
      });
      // The server awaits this promise, so the reply, an empty record, leaves after the save has
      // finished.
      return save();
    },
    "GET /v1/learn-lop/#": request => {
      const lop = classOf(request);
      return { lop: shownClass(lop), hocSinh: lop.hocSinh, baiGiao: shownAssignments(lop) };
    },

    "POST /v1/learn-lop/#/hoc-sinh": request => {
      // Looked up before the ticket is redeemed, so a wrong class id does not spend it.
      const lop = classOf(request);
      const { phone, mon } = redeem(String(request.body.veXem));
      if (mon !== lop.mon) throw new Refusal(403, "sai_mon", "Mã này được cấp cho môn khác.");
      // The phone number identifies the pupil within a class. A known one keeps id, name and
      // submissions and has the consent renewed; a new one is named after the last four digits.
      const known = lop.hocSinh.find(pupil => pupil.soPhuHuynh === phone);
      if (known) known.dongYConHan = true;
      else
        lop.hocSinh.push({
          id: ++data.lastId,
          ten: `Học sinh ${phone.slice(-4)}`,
          lop: lop.khoi,
          soPhuHuynh: phone,
          themLuc: now(),
          dongYConHan: true,
        });
      return save();
    },
    "DELETE /v1/learn-lop/#/hoc-sinh/#": request => {
      const { hocSinh } = classOf(request);
      // `withId` throws for an unknown pupil before `splice` runs; an index of -1 would remove the
      // last pupil instead.
      hocSinh.splice(hocSinh.indexOf(withId(hocSinh, request.ids[1])), 1);
      return save();
    },

    "GET /v1/learn-khoa-bai": request => signedIn(request) && cataloguePage(request.query),
    "GET /v1/learn-lop/#/bai-giao": request => ({ baiGiao: shownAssignments(classOf(request)) }),
    "POST /v1/learn-lop/#/bai-giao": request => {
      classOf(request).baiGiao.unshift({
        ...valid(assignmentForm, request.body),
        id: ++data.lastId,
        taoLuc: now(),
        baiNop: [],
      });
      return save();
    },
    "GET /v1/learn-bai-giao/#/tien-do": request => {
      const { lop, baiGiao } = withId(assignmentsOf(request), request.ids[0]);
      const tienDo = lop.hocSinh.map(pupil => {
        // Null without work or consent, and both fields below are then null, not 0. With 7 right
        // of 10, `soCauSai` is 3.
        const work = submissionOf(pupil, baiGiao);
        return {
          ...shownPupil(pupil),
          soCauSai: work && work.soCau - work.soCauDung,
          chamLanCuoi: work && Date.parse(work.nopLuc),
        };
      });
      return { ...heading(lop, baiGiao), tienDo };
    },
    "GET /v1/learn-bai-giao/#/bai-nop": request => {
      const { lop, baiGiao } = withId(assignmentsOf(request), request.ids[0]);
      const danhSach = lop.hocSinh.map(pupil => ({
        ...shownPupil(pupil),
        baiNop: submissionOf(pupil, baiGiao),
      }));
      return { ...heading(lop, baiGiao), danhSach };
    },

    "GET /v1/learn-bai-nop/#": request => {
      const { lop, baiGiao, pupil, baiNop } = withId(submissionsOf(request), request.ids[0]);
      // `shownPupil` calls its id `hocSinhId`, so the spread leaves the submission's own `id`
      // intact.
      return {
        ...heading(lop, baiGiao),
        baiNop: { ...baiNop, ...shownPupil(pupil), baiGiaoId: baiGiao.id },
      };
    },
    "POST /v1/learn-bai-nop/#/cham": request => {
      const { baiNop } = withId(submissionsOf(request), request.ids[0]);
      const grade = valid(gradeForm, request.body);
      if (grade.diem === null && grade.nhanXet === null)
        throw new Refusal(422, "cham_rong", "Cần có điểm hoặc nhận xét.");
      // Both fields are replaced together: a body with a remark alone sets an earlier `diem` back
      // to null.
      Object.assign(baiNop, grade, {
        chamLuc: now(),
        chamBoi: { ten: signedIn(request).displayName },
      });
      return save();
    },
  };
}

/**
 * An `id` that is undefined matches nothing and gives the 404 too.
 */
function withId<T extends { id: number }>(records: readonly T[], id: number | undefined): T {
  const record = records.find(each => each.id === id);
  if (!record) throw new Refusal(404, "khong_co", "Không tìm thấy mục này trong các lớp của bạn.");
  return record;
}

/**
 * Consent is checked at each reading and nothing is deleted, so work reappears once it is renewed.
 * The final null keeps the field in the JSON.
 */
function submissionOf(pupil: Pupil, { baiNop }: Assignment) {
  return (pupil.dongYConHan && baiNop.find(({ hocSinhId }) => hocSinhId === pupil.id)) || null;
}

/**
 * Leaves out the parent's phone number.
 */
const shownPupil = ({ id, ten, lop, dongYConHan }: Pupil) => ({
  hocSinhId: id,
  ten,
  lop,
  dongY: dongYConHan,
});
const shownAssignments = (lop: SchoolClass) => lop.baiGiao.map(each => shownAssignment(lop, each));
const heading = (lop: SchoolClass, baiGiao: Assignment) => ({
  lop: shownClass(lop),
  baiGiao: shownAssignment(lop, baiGiao),
  tuBaoCao: true,
});

function shownClass({ id, ten, mon, khoi, taoLuc, hocSinh, baiGiao }: SchoolClass) {
  return { id, ten, mon, khoi, taoLuc, soHocSinh: hocSinh.length, soBaiGiao: baiGiao.length };
}

/**
 * `coTrongBe` is worked out anew for each reply, since an assignment may carry a key that the
 * catalogue lacks.
 */
function shownAssignment(lop: SchoolClass, { id, khoaBai, tieuDe, hanLuc, taoLuc }: Assignment) {
  return { id, lopId: lop.id, khoaBai, tieuDe, hanLuc, taoLuc, coTrongBe: isInPool(khoaBai) };
}
