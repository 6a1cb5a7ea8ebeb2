/*
 * Builds a fixed list of lessons when the module loads and answers searches in it page by page. A
 * query is first checked and converted, then narrows the list in two steps, because the subject
 * counts and the page need different sets. Assignments use the same list to tell whether their
 * lesson key exists.
 */
import { z } from "zod";
import { withoutAccents } from "../../main/common/without-accents.ts";
import { valid } from "../json-server.ts";
import { subject } from "./records.ts";

/**
 * `monLop` has to be a value of `subject`, or the filter on it would refuse the query. `mon` is
 * the lesson's own, separate key.
 */
const subjects = [
  {
    mon: "toan",
    monTen: "Toán",
    monLop: "toan",
    topics: ["Số học", "Phương trình", "Hàm số", "Hình học", "Xác suất"],
  },
  {
    mon: "tieng-anh",
    monTen: "Tiếng Anh",
    monLop: "ngoai-ngu",
    topics: ["Từ vựng", "Ngữ pháp", "Đọc hiểu"],
  },
];
const grades = Array.from({ length: 12 }, (_, index) => index + 1);
/** Enough for a subject to need a second page. */
const lessonsOfTopic = 40;
const largestPage = 2000;

/** Made by rule: they have titles and no content. */
const lessons = subjects.flatMap(({ topics, ...about }) =>
  grades.flatMap(khoi =>
    topics.flatMap(topic =>
      Array.from({ length: lessonsOfTopic }, (_, index) => ({
        ...about,
        khoi,
        khoaBai: `${khoi}/${about.mon}/${withoutAccents(topic).replace(" ", "-")}-${index + 1}`,
        tieuDe: `${topic}: bài ${index + 1}`,
        soCau: 10 + (index % 3) * 5,
      })),
    ),
  ),
);
const readAt = new Date().toISOString();

/**
 * Query values arrive as text, hence the coercion. An empty `khoi=` becomes 0, which the filter
 * below treats as no grade at all.
 */
const count = z.coerce.number().int().min(0);
const filterForm = z.object({
  khoi: count.optional(),
  mon: z.string().optional(),
  monLop: subject.optional(),
  q: z.string().transform(withoutAccents).optional(),
  gioiHan: count.min(1).max(largestPage).default(largestPage),
  offset: count.default(0),
});

export const isInPool = (key: string): boolean => lessons.some(({ khoaBai }) => khoaBai === key);

/** One page of the lessons that match a query. */
export function cataloguePage(query: URLSearchParams) {
  const { khoi, mon, monLop, q, gioiHan, offset } = valid(filterForm, Object.fromEntries(query));
  // Counts come from this wider set, so they stay put while grade, `mon` or words narrow the page.
  const offered = lessons.filter(lesson => !monLop || lesson.monLop === monLop);
  const matching = offered.filter(
    lesson =>
      (!khoi || lesson.khoi === khoi) &&
      (!mon || lesson.mon === mon) &&
      (!q || withoutAccents(lesson.tieuDe).includes(q)),
  );
  const counts = [...Map.groupBy(offered, lesson => lesson.mon)].map(([ma, all]) => ({
    ma,
    ten: all[0]?.monTen,
    soBai: all.length,
  }));
  // For `monLop=toan`, `hop` is 5 topics * 12 grades * 40 = 2400. The first page holds 2000 and
  // sets `conNua`; offset 2000 gives the last 400.
  return {
    nguon: "noi-dung/mau",
    docLuc: readAt,
    tong: lessons.length,
    hop: matching.length,
    offset,
    gioiHan,
    conNua: offset + gioiHan < matching.length,
    boLoc: { khoi: grades, mon: counts },
    khoaBai: matching.slice(offset, offset + gioiHan),
  };
}
