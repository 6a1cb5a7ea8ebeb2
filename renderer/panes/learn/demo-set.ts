/** Two sample classes for whoever has no account, written as the server would send them. */
import { toLearnAssignment, toLearnClass } from "./records.ts";

/**
 * Read once when the module loads, so the due dates, submission times and practice times all count
 * from the same moment.
 */
const demoNow = Date.now();
const dayMs = 86_400_000;
/**
 * Negative days lie in the past and fractions are fine: -8.5 gives a time 204 hours before
 * demoNow.
 */
const demoDaysFromNow = (days: number) => new Date(demoNow + days * dayMs).toISOString();

/**
 * These must stay consecutive and in the order of the names in demoSet, which numbers its pupils
 * as `an + index`: Châu, at index 2, gets 176.
 */
const [an, binh, chau, dung] = [174, 175, 176, 177];

/**
 * Two of the three are right, which agrees with soCauDung 2 and soCau 3 of submission 1, the one
 * that carries them.
 */
const demoAnswers = [
  { prompt: "2,5 + 1,75 = ?", traLoi: "4,25", dapAn: "4,25", dung: true },
  { prompt: "6,3 − 2,8 = ?", traLoi: "3,5", dapAn: "3,5", dung: true },
  { prompt: "0,4 × 0,2 = ?", traLoi: "0,8", dapAn: "0,08", dung: false },
];

/** Title, lesson, days until it is due, days since it was assigned, and whether the pool has questions. */
const assignments = [
  ["Phép tính với số thập phân", "so-thap-phan", 2, 12, false],
  ["Phân số", "phan-so", -3, 8, true],
  ["Tỉ số phần trăm", "ti-so-phan-tram", -8, 10, true],
  ["Diện tích hình thang", "hinh-thang", -9, 13, true],
  ["Đơn vị đo thể tích", "the-tich", -6, 5, false],
] as const;

/** Assignment, pupil, days ago, score. */
const scores = [
  [2, an, 4, 9],
  [2, chau, 2, 7],
  [2, dung, 4, 8.5],
  [3, an, 9, 10],
  [3, chau, 9, 6.5],
  [3, dung, 8.5, 8],
  [4, an, 10, 9.5],
  [4, chau, 11, 7.5],
  [4, dung, 10, 9],
  [5, an, 4, 8],
  [5, dung, 4.5, 7],
] as const;

/**
 * Open to further fields, since grading in the demo assigns diem, nhanXet and chamLuc to these
 * records later. The three ids are typed as numbers because records are looked up by them.
 */
export type DemoSubmission = Record<string, unknown> &
  Record<"id" | "baiGiaoId" | "hocSinhId", number>;

/** A fresh copy, which its user may change. */
export function demoSet() {
  // Set by hand, not worked out from dates. For assignment 2 it fits them: that was due 3 days
  // ago, and chau handed in 2 days ago.
  const late = { lanNop: 2, muonHan: true };
  // The first two have no score. Those made from `scores` count their ids on from 3 and have 20
  // questions at half a point each, so 8.5 gives 17 right answers. One handed in 4 days ago was
  // graded 3 days ago.
  const submissions: DemoSubmission[] = [
    {
      id: 1,
      baiGiaoId: 1,
      hocSinhId: an,
      nopLuc: "2026-09-02T02:42:26Z",
      soCauDung: 2,
      soCau: 3,
      giayLam: 185,
      chiTiet: demoAnswers,
    },
    {
      id: 2,
      baiGiaoId: 1,
      hocSinhId: chau,
      nopLuc: "2026-09-03T13:05:00Z",
      soCauDung: 7,
      soCau: 10,
      ...late,
    },
    ...scores.map(([baiGiaoId, hocSinhId, days, diem], index) => ({
      id: 3 + index,
      baiGiaoId,
      hocSinhId,
      diem,
      soCauDung: 2 * diem,
      soCau: 20,
      giayLam: 600,
      nopLuc: demoDaysFromNow(-days),
      chamLuc: demoDaysFromNow(1 - days),
      ...(baiGiaoId === 2 && hocSinhId === chau ? late : {}),
    })),
  ];
  const taoLuc = demoDaysFromNow(-30);
  // Every pupil is in class 1, so class 2 shows what an empty class looks like. Pupil 175 is the
  // one without valid consent, and has no submission either.
  return {
    classes: [
      { id: 1, ten: "Toán 5A (lớp mẫu)", mon: "toan", khoi: 5, taoLuc },
      { id: 2, ten: "Tiếng Anh 5B (lớp mẫu)", mon: "ngoai-ngu", khoi: 5, taoLuc },
    ].map(toLearnClass),
    students: ["An", "Bình", "Châu", "Dũng"].map((name, index) => ({
      id: an + index,
      lopId: 1,
      ten: `${name} (mẫu)`,
      lop: 5,
      soPhuHuynh: `+8410000000${index}`,
      dongYConHan: an + index !== binh,
    })),
    assignments: assignments.map(([tieuDe, lesson, dueIn, age, coTrongBe], index) =>
      toLearnAssignment({
        id: index + 1,
        lopId: 1,
        tieuDe,
        khoaBai: `5/toan/${lesson}`,
        hanLuc: demoDaysFromNow(dueIn),
        taoLuc: demoDaysFromNow(-age),
        coTrongBe,
      }),
    ),
    submissions,
    /** Of the first assignment. */
    practice: new Map([
      [an, { soCauSai: 3, chamLanCuoi: demoNow - dayMs }],
      [chau, { soCauSai: 8, chamLanCuoi: demoNow - 2 * dayMs }],
    ]),
  };
}
