/*
 * Answers the calls of a LearnSource from arrays in memory instead of a server. Each source takes
 * its own demoSet, and the writing methods change those arrays in place, so later reads show the
 * change for as long as the source is kept. Reads join the records by id and pass them through the
 * converters of records.ts.
 */
import { toHundredths } from "../../../main/common/values.ts";
import { demoSet } from "./demo-set.ts";
import {
  toLearnAssignment,
  toLearnClass,
  toLearnClassDetail,
  toLearnProgress,
  toLearnSubmissionDetail,
  toLearnSubmissionList,
} from "./records.ts";
import type { LearnSource } from "./source.ts";

/** The sample classes, changed in memory only. What needs a server is refused with the `reason`. */
export function demoSource(reason: string): LearnSource {
  const { classes, students, assignments, submissions, practice } = demoSet();
  const now = () => new Date().toISOString();
  // A function, so that a rejected promise comes into being only when a call is refused and its
  // caller can handle it.
  const refuse = () => Promise.reject(new Error(reason));

  // Throws for an unknown id. The methods that use it are async, so their callers see a rejection.
  function withId<T extends { id: number }>(records: T[], id: number): T {
    const record = records.find(each => each.id === id);
    if (!record) throw new Error(reason);
    return record;
  }
  const inClass = <T extends { lopId: number }>(records: T[], id: number) =>
    records.filter(({ lopId }) => lopId === id);

  // Joins an assignment with its class and the class's pupils. Each row carries the pupil's id as
  // hocSinhId and the consent as dongY, the names that the lists below use.
  function rollOf(id: number) {
    const baiGiao = withId(assignments, id);
    const rows = inClass(students, baiGiao.lopId).map(pupil => ({
      ...pupil,
      hocSinhId: pupil.id,
      dongY: pupil.dongYConHan,
    }));
    return { baiGiao, lop: withId(classes, baiGiao.lopId), rows };
  }

  return {
    // Counts anew on each call, so added assignments and removed pupils show in the numbers.
    dsLop: async () =>
      classes.map(lop => ({
        ...lop,
        soHocSinh: inClass(students, lop.id).length,
        soBaiGiao: inClass(assignments, lop.id).length,
      })),
    chiTiet: async id =>
      toLearnClassDetail({
        lop: withId(classes, id),
        hocSinh: inClass(students, id),
        baiGiao: inClass(assignments, id),
      }),
    async tienDo(id) {
      const { rows, ...heading } = rollOf(id);
      // The practice figures belong to assignment 1 only. For others, and for pupils without an
      // entry, the spread adds nothing.
      return toLearnProgress({
        ...heading,
        tienDo: rows.map(row => ({ ...row, ...(id === 1 ? practice.get(row.id) : {}) })),
      });
    },
    async taiDsNop(id) {
      const { rows, ...heading } = rollOf(id);
      const workOf = (pupil: number) =>
        submissions.find(each => each.baiGiaoId === id && each.hocSinhId === pupil);
      return toLearnSubmissionList({
        ...heading,
        danhSach: rows.map(row => ({ ...row, baiNop: workOf(row.id) })),
      });
    },
    async moBaiNop(id) {
      const work = withId(submissions, id);
      // The submission is spread last, so that its id wins over the pupil's.
      return toLearnSubmissionDetail({ baiNop: { ...withId(students, work.hocSinhId), ...work } });
    },

    // Classes are never removed here, so the length plus one is a free id: 3 after the first two.
    taoLop: async lop =>
      classes.unshift(toLearnClass({ ...lop, id: classes.length + 1, taoLuc: now() })),
    // withId throws before indexOf could give -1, with which splice would remove the last pupil.
    botHocSinh: async (_, id) => students.splice(students.indexOf(withId(students, id)), 1),
    giaoBai: async (lopId, work) =>
      assignments.unshift(
        toLearnAssignment({ ...work, lopId, id: assignments.length + 1, taoLuc: now() }),
      ),
    chamBai: async (id, { diem, nhanXet }) =>
      Object.assign(withId(submissions, id), {
        diem: diem && toHundredths(diem),
        nhanXet,
        chamLuc: now(),
      }),

    taiKhoaBai: refuse,
    xinMa: refuse,
    xacNhanMa: refuse,
    themHocSinh: refuse,
  };
}
