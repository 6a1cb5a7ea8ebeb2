/** The last rows below a list look like pupils to whoever sees only kinds of values: their words and sums tell. */
import { isEntry, type Pattern } from "./alike.ts";
import { type Entry, kindOf, type ListLine, saysWords } from "./list-lines.ts";

const totals =
  /^(?:cộng(?!\p{L}| tác| đồng| ho[àa])|(?:total|sum|subtotal|grand total|(?:điểm )?(?:trung bình|tb) (?:lớp|cả lớp|chung|môn|(?:toàn )?(?:khối|trường))|năm (?:học )?trước|điểm (?:chuẩn|sàn)|last year|previous year|pass mark)\s*:?$|(?:tổng(?! (?:kết|duyệt|vệ sinh|dọn|ôn)(?!\p{L}))|sĩ số|số (?:em|hs|học sinh|lượng))(?!\p{L}))/iu;
const statistics = {
  average: /(?<!\p{L})(?:trung bình|đ?tb|average|mean)(?!\p{L})/iu,
  max: /(?<!\p{L})(?:cao nhất|lớn nhất|highest)(?!\p{L})|^max(?:imum)?\s*:?$/iu,
  min: /(?<!\p{L})(?:thấp nhất|nhỏ nhất|lowest)(?!\p{L})|^min(?:imum)?\s*:?$/iu,
};
const groups = /^(?:tổ|nhóm|ban|đội|lớp|khối|group|team|class)\s+[\p{L}\d]{1,4}\s*:?$/iu;
const genders = /^(?:nam|nữ|boys|girls)\s*:?$/iu;
/** How many pupils are good stands below them; a list of ratings begins with one. */
const rating = "(?:xuất sắc|giỏi|khá|tốt|trung bình|yếu|kém)";
const ratings = {
  alone: new RegExp(`^(?:loại )?${rating}$`, "iu"),
  last: new RegExp(`${rating}$`, "iu"),
};
type Statistic = keyof typeof statistics;
const notes =
  /^(?:ghi chú|chú thích|lưu ý|người (?:lập|ghi|duyệt)|giáo viên|gvcn|gvbm|ttcm|tổ trưởng|xác nhận|danh sách|hiệu trưởng|kế toán|thủ quỹ|notes?|prepared by|signed|signature)(?!\p{L})|(?<!\p{L})ngày .*tháng .*năm/iu;

/** What a row calls itself. */
export const labelOf = ({ entries }: ListLine) =>
  String(entries.find(entry => kindOf(entry) === "text")?.value ?? "")
    .normalize()
    .trim();

/** Whether a row calls itself a group of pupils. */
export const saysGroup = (line: ListLine) => groups.test(labelOf(line));
/** The same of "Nam" and "Nữ": a pupil may be called Nam. */
export const saysGender = (line: ListLine) => genders.test(labelOf(line));

/** What the numbers of the rows so far amount to, by column. */
export class Tally {
  readonly first: ListLine | undefined;
  readonly #columns = new Map<number, { sum: number; count: number; max: number; min: number }>();

  constructor(lines: Iterable<ListLine>) {
    for (const line of lines) {
      this.first ??= line;
      this.add(line);
    }
  }

  add({ entries }: ListLine): void {
    for (const { column, value } of entries) {
      if (typeof value !== "number") continue;
      const { sum, count, max, min } = this.#columns.get(column) ?? nothing;
      this.#columns.set(column, {
        sum: sum + value,
        count: count + 1,
        max: Math.max(max, value),
        min: Math.min(min, value),
      });
    }
  }

  /** Of how many numbers above it a typed one is the sum. */
  addends({ column, value }: Entry): number {
    const { sum, count } = this.#columns.get(column) ?? nothing;
    return Math.abs(sum - Number(value)) < 1e-6 * Math.max(1, Math.abs(sum)) ? count : -1;
  }

  /** Whether a typed number is the average of those above it, the highest or the lowest. */
  isStatistic(kind: Statistic, { column, value }: Entry): boolean {
    const { sum, count, max, min } = this.#columns.get(column) ?? nothing;
    const digits = String(value).split(".")[1]?.length ?? 0;
    const found = { average: sum / count, max, min }[kind];
    return Math.abs(found - Number(value)) <= 0.5 * 10 ** -digits + 1e-9;
  }
}

const nothing = {
  sum: 0,
  count: 0,
  max: Number.NEGATIVE_INFINITY,
  min: Number.POSITIVE_INFINITY,
};

/** Whether a row right below a list tells of the list, or of nobody, if no more rows of the list follow. */
export function closesList(pattern: Pattern, above: Tally, line: ListLine): boolean {
  // "Người lập | Hiệu trưởng"
  if (line.entries.every(({ value }) => notes.test(String(value ?? "").trim()))) return true;
  const isCounted = (entry: Entry) =>
    !!pattern.columns.get(entry.column)?.counts && kindOf(entry) === "number";
  if (isEntry(pattern, line) || line.entries.some(isCounted)) return false;
  const label = labelOf(line);
  const found = line.entries.filter(({ value, formula }) => typeof value === "number" && !formula);
  if (!found.length) {
    const isAlone = line.entries.length === 1 && pattern.columns.size > 1;
    const isNote =
      label.includes(":") ||
      [totals, ...Object.values(statistics), notes].some(one => one.test(label));
    return saysWords(line) && isAlone && isNote;
  }
  // A list may be one of counts: "Số học sinh nam", "Số học sinh nữ".
  if (totals.test(label)) return !above.first || !totals.test(labelOf(above.first));
  if (ratings.alone.test(label) && above.first && !ratings.last.test(labelOf(above.first)))
    return true;
  const addends = found.map(entry => above.addends(entry));
  const kinds = (Object.keys(statistics) as Statistic[]).filter(one => statistics[one].test(label));
  if (kinds.some(kind => found.every(entry => above.isStatistic(kind, entry)))) return true;
  return !addends.includes(-1) && Math.max(...addends) > (addends.length > 1 ? 1 : 2);
}

/** Whether a row of a list calls itself a total. */
export const saysTotal = (pattern: Pattern, line: ListLine) =>
  totals.test(labelOf(line)) && !isEntry(pattern, line);
