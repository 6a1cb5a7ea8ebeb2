/*
 * Makes the data that a new store starts with, two classes of the same shape. Dates are reckoned
 * from the moment of the call, so one assignment is open and one overdue whenever the store is
 * first made. Ids come from a single counter that the nested helpers share.
 */
import type { Assignment, LearnData, Pupil, SchoolClass, Submission } from "./records.ts";

const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString();

/**
 * Order matters: a pupil's index picks the phone number, the consent and the score.
 */
const names = ["Phạm Minh An", "Lê Thanh Bình", "Võ Ngọc Châu", "Đặng Tiến Dũng", "Hoàng Thu Hà"];
/** The parent of this pupil has not renewed the consent. */
const withoutConsent = 3;
const answers = [
  { prompt: "Giải phương trình 2x + 6 = 0", traLoi: "x = −3", dapAn: "x = −3", dung: true },
  { prompt: "Giải phương trình x² = 9", traLoi: "x = 3", dapAn: "x = ±3", dung: false },
];

/** A class for each of the two accounts that can be signed in to at once. */
export function sampleClasses(): LearnData {
  let lastId = 0;

  function submission(
    { id: hocSinhId }: Pupil,
    right: number,
    days: number,
    isGraded: boolean,
  ): Submission {
    // The score decides the rest: 8 right gives 580 seconds and the answers, 9 gives 540 seconds
    // and no details.
    return {
      id: ++lastId,
      hocSinhId,
      nopLuc: inDays(days),
      soCauDung: right,
      soCau: 10,
      giayLam: 900 - 40 * right,
      lanNop: 1,
      muonHan: false,
      chiTiet: right % 2 ? null : answers,
      diem: isGraded ? right : null,
      nhanXet: null,
      chamLuc: isGraded ? inDays(days + 1) : null,
      chamBoi: null,
    };
  }

  function schoolClass(teacher: string, ten: string, khoi: number): SchoolClass {
    const hocSinh = names.map((name, index) => ({
      id: ++lastId,
      ten: name,
      lop: khoi,
      soPhuHuynh: `+8410000${khoi}0${index}`,
      themLuc: inDays(-30),
      dongYConHan: index !== withoutConsent,
    }));
    // With `dueIn` -4 the work was set 11 days ago, handed in 8 days ago and graded 7 days ago.
    // Pupils beyond the end of `rights` have handed in nothing.
    const assignment = (
      key: string,
      tieuDe: string,
      dueIn: number,
      rights: number[],
    ): Assignment => ({
      id: ++lastId,
      khoaBai: `${khoi}/toan/${key}`,
      tieuDe,
      hanLuc: inDays(dueIn),
      taoLuc: inDays(dueIn - 7),
      baiNop: hocSinh
        .slice(0, rights.length)
        .map((pupil, index) => submission(pupil, rights[index] ?? 0, dueIn - 4, dueIn < 0)),
    });
    const baiGiao = [
      assignment("phuong-trinh-1", "Luyện tập phương trình", 3, [8, 7]),
      assignment("ham-so-1", "Đồ thị hàm số", -4, [9, 6, 10, 7, 4]),
    ];
    return { id: ++lastId, teacher, ten, mon: "toan", khoi, taoLuc: inDays(-30), hocSinh, baiGiao };
  }

  const classes = [
    schoolClass("lan.nguyen", "Toán 10A1", 10),
    schoolClass("minh.tran", "Toán 11B2", 11),
  ];
  // Read after both classes are built. Each uses 15 ids (5 pupils, 2 assignments, 7 submissions,
  // itself), so this is 30 and the next record gets 31.
  return { lastId, classes };
}
