/** The server's replies as plain records, whatever has arrived. Without a parent's consent they hold no work. */
import { recordOf, stringOf } from "../../../main/common/loose-values.ts";

/**
 * An empty text is caught first because `Number("")` is 0, which would turn a missing score into a
 * real one. Texts such as "8.5" are read as numbers; NaN and the infinities become null.
 */
function toNumberOrNull(value: unknown): number | null {
  if (value === null || value === undefined || value === "") return null;
  return Number.isFinite(Number(value)) ? Number(value) : null;
}
/**
 * The fallback replaces only what is missing or unreadable; a real 0 stays.
 */
const toNumber = (value: unknown, fallback = 0) => toNumberOrNull(value) ?? fallback;
const toTextOrNull = (value: unknown) => stringOf(value) || null;
/**
 * Null keeps "not told" apart from false, so that callers can fall back on something else.
 */
const toBoolOrNull = (value: unknown) => (value === null || value === undefined ? null : !!value);
/**
 * The arrow keeps the index that `map` passes away from `read`. Given directly, `toNumber` would
 * take it as its fallback, and an unreadable entry at position 3 would become 3.
 */
const listOf = <T>(value: unknown, read: (entry: unknown) => T): T[] =>
  Array.isArray(value) ? value.map(entry => read(entry)) : [];

export type LearnClass = ReturnType<typeof toLearnClass>;
/**
 * The two counts stay null when the server does not tell them, so that they are not mistaken for
 * an empty class. A class without a subject is read as "toan".
 */
export function toLearnClass(value: unknown) {
  const row = recordOf(value);
  return {
    id: toNumber(row.id),
    ten: stringOf(row.ten),
    mon: typeof row.mon === "string" ? row.mon : "toan",
    khoi: toNumberOrNull(row.khoi),
    taoLuc: stringOf(row.taoLuc),
    dongLuc: toTextOrNull(row.dongLuc),
    soHocSinh: toNumberOrNull(row.soHocSinh),
    soBaiGiao: toNumberOrNull(row.soBaiGiao),
  };
}
export const toLearnClassList = (reply: unknown) => listOf(recordOf(reply).lop, toLearnClass);

export type LearnStudent = ReturnType<typeof toLearnStudent>;
function toLearnStudent(value: unknown) {
  const row = recordOf(value);
  return {
    id: toNumber(row.id),
    ten: stringOf(row.ten),
    lop: toNumberOrNull(row.lop),
    soPhuHuynh: stringOf(row.soPhuHuynh),
    dongYConHan: !!row.dongYConHan,
  };
}

export type LearnAssignment = ReturnType<typeof toLearnAssignment>;
export function toLearnAssignment(value: unknown) {
  const row = recordOf(value);
  return {
    id: toNumber(row.id),
    lopId: toNumber(row.lopId),
    khoaBai: stringOf(row.khoaBai),
    tieuDe: stringOf(row.tieuDe),
    hanLuc: toTextOrNull(row.hanLuc),
    taoLuc: stringOf(row.taoLuc),
    huyLuc: toTextOrNull(row.huyLuc),
    /** The pool holds questions for the lesson. */
    coTrongBe: !!row.coTrongBe,
  };
}

export type LearnClassDetail = ReturnType<typeof toLearnClassDetail>;
export function toLearnClassDetail(reply: unknown) {
  const { lop, hocSinh, baiGiao } = recordOf(reply);
  return {
    lop: toLearnClass(lop),
    hocSinh: listOf(hocSinh, toLearnStudent),
    baiGiao: listOf(baiGiao, toLearnAssignment),
  };
}

/** What all replies about one assignment begin with. `tuBaoCao`: the pupils' devices reported the figures. */
function headingOf(reply: unknown) {
  // Only a missing `tuBaoCao` counts as true; null is read as false.
  const { baiGiao, lop, tuBaoCao = true } = recordOf(reply);
  return { baiGiao: toLearnAssignment(baiGiao), lop: toLearnClass(lop), tuBaoCao: !!tuBaoCao };
}

/**
 * A row that does not mention consent is treated as one without it.
 */
function pupilOf(row: Record<string, unknown>) {
  return {
    hocSinhId: toNumber(row.hocSinhId),
    ten: stringOf(row.ten),
    lop: toNumberOrNull(row.lop),
    dongY: !!row.dongY,
  };
}

export type LearnProgress = ReturnType<typeof toLearnProgress>;
export function toLearnProgress(reply: unknown) {
  // Consent is looked up in each raw row before its figures are read, so figures sent without it
  // go no further than here.
  const tienDo = listOf(recordOf(reply).tienDo, recordOf).map(row => ({
    ...pupilOf(row),
    soCauSai: row.dongY ? toNumberOrNull(row.soCauSai) : null,
    chamLanCuoi: row.dongY ? toNumberOrNull(row.chamLanCuoi) : null,
  }));
  return { ...headingOf(reply), tienDo };
}

export type LearnSubmission = ReturnType<typeof toLearnSubmission>;
function toLearnSubmission(value: unknown) {
  const row = recordOf(value);
  // A missing attempt number becomes 1, as work that was handed in has at least one attempt. The
  // server's own `daCham` decides if it is there, even when false; otherwise the presence of
  // `chamLuc` does. So an empty row is attempt 1 and not graded.
  return {
    id: toNumber(row.id),
    nopLuc: stringOf(row.nopLuc),
    soCauDung: toNumber(row.soCauDung),
    soCau: toNumber(row.soCau),
    giayLam: toNumberOrNull(row.giayLam),
    lanNop: Math.max(1, toNumber(row.lanNop)),
    muonHan: !!row.muonHan,
    daCham: toBoolOrNull(row.daCham) ?? (row.chamLuc !== null && row.chamLuc !== undefined),
    diem: toNumberOrNull(row.diem),
    nhanXet: toTextOrNull(row.nhanXet),
    chamLuc: toTextOrNull(row.chamLuc),
  };
}

export type LearnSubmissionList = ReturnType<typeof toLearnSubmissionList>;
export function toLearnSubmissionList(reply: unknown) {
  // `baiNop` is null both for nothing handed in and for missing consent; `dongY` tells the two
  // apart.
  const danhSach = listOf(recordOf(reply).danhSach, recordOf).map(row => ({
    ...pupilOf(row),
    baiNop: row.dongY && row.baiNop ? toLearnSubmission(row.baiNop) : null,
  }));
  const told = recordOf(recordOf(reply).tomTat);
  // The server's totals win, and each one that is missing is counted from the rows above. A graded
  // pupil, one with nothing handed in and one without consent give 3, 1 and 1.
  const tomTat = {
    siSo: toNumber(told.siSo, danhSach.length),
    daNop: toNumber(told.daNop, danhSach.filter(({ baiNop }) => baiNop).length),
    daCham: toNumber(told.daCham, danhSach.filter(({ baiNop }) => baiNop?.daCham).length),
  };
  return { ...headingOf(reply), tomTat, danhSach };
}

/**
 * The question's id stands in for a missing prompt. `dung` is null when it is not known whether
 * the answer was right, which is not the same as wrong.
 */
function toLearnAnswer(value: unknown) {
  const row = recordOf(value);
  return {
    prompt: toTextOrNull(row.prompt) ?? toTextOrNull(row.questionId),
    traLoi: toTextOrNull(row.traLoi),
    dapAn: toTextOrNull(row.dapAn),
    dung: toBoolOrNull(row.dung),
  };
}

export type LearnSubmissionDetail = ReturnType<typeof toLearnSubmissionDetail>;
/**
 * Extends the fields of a list entry with those that only the single view has, so both can be
 * handled as a `LearnSubmission`.
 */
export function toLearnSubmissionDetail(reply: unknown) {
  const row = recordOf(recordOf(reply).baiNop);
  return {
    ...toLearnSubmission(row),
    baiGiaoId: toNumber(row.baiGiaoId),
    ten: stringOf(row.ten),
    lop: toNumberOrNull(row.lop),
    chamBoi: toTextOrNull(recordOf(row.chamBoi).ten),
    /** Null when the device sent no copy of the answers. */
    chiTiet: Array.isArray(row.chiTiet) ? listOf(row.chiTiet, toLearnAnswer) : null,
  };
}

export type LearnLesson = ReturnType<typeof toLearnLesson>;
/**
 * A lesson without a title shows its `khoaBai`, so the list has no blank line for it.
 */
function toLearnLesson(value: unknown) {
  const row = recordOf(value);
  const khoaBai = stringOf(row.khoaBai);
  return {
    khoaBai,
    khoi: toNumberOrNull(row.khoi),
    tieuDe: stringOf(row.tieuDe) || khoaBai,
    soCau: toNumber(row.soCau),
  };
}

export type LearnCatalogPage = ReturnType<typeof toLearnCatalogPage>;
/**
 * Only a literal true in `conNua` promises another page, so a reply without the field ends the
 * reading. Missing totals fall back to the number of lessons on this page, not in the whole
 * catalogue.
 */
export function toLearnCatalogPage(reply: unknown) {
  const page = recordOf(reply);
  const khoaBai = listOf(page.khoaBai, toLearnLesson);
  const filters = recordOf(page.boLoc);
  return {
    nguon: stringOf(page.nguon),
    /** When the server read the catalogue: pages of two readings do not fit together. */
    docLuc: stringOf(page.docLuc),
    tong: toNumber(page.tong, khoaBai.length),
    hop: toNumber(page.hop, khoaBai.length),
    offset: toNumber(page.offset),
    conNua: page.conNua === true,
    boLoc: {
      khoi: listOf(filters.khoi, toNumber),
      mon: listOf(filters.mon, recordOf).map(({ ma, ten, soBai }) => ({
        ma: stringOf(ma),
        ten: stringOf(ten) || stringOf(ma),
        soBai: toNumber(soBai),
      })),
    },
    khoaBai,
  };
}
