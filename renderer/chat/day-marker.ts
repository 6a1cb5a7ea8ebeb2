export type DayMarker =
  | { key: string; loai: "hom-nay" | "hom-qua" }
  | { key: string; loai: "ngay"; ngay: number; thang: number };

const dateKey = (date: Date) =>
  [date.getFullYear(), date.getMonth() + 1, date.getDate()]
    .map(part => String(part).padStart(2, "0"))
    .join("-");

/** The day of a message as the reader calls it now; none for a message without a time. */
export function dayMarkerOf(time: number | undefined, now: Date): DayMarker | undefined {
  if (!time) return;
  const date = new Date(time);
  const key = dateKey(date);
  if (key === dateKey(now)) return { key, loai: "hom-nay" };
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  if (key === dateKey(yesterday)) return { key, loai: "hom-qua" };
  return { key, loai: "ngay", ngay: date.getDate(), thang: date.getMonth() + 1 };
}
