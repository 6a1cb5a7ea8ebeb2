import type { DriveItem } from "../../../bridge/records/work.ts";
import { withoutAccents } from "../../../main/common/without-accents.ts";

export const sortLabels = {
  "thoi-gian": "drSortTime",
  "dung-luong": "drSortSize",
  ten: "drSortName",
} as const;
export type SortOrder = keyof typeof sortLabels;

export const compareNames = new Intl.Collator("vi").compare;

const comparisons: Record<SortOrder, (a: DriveItem, b: DriveItem) => number> = {
  "thoi-gian": (a, b) => b.suaLuc - a.suaLuc,
  "dung-luong": (a, b) => (b.kichThuoc ?? 0) - (a.kichThuoc ?? 0),
  ten: (a, b) => compareNames(a.ten, b.ten),
};

export const isFolder = (item: DriveItem): boolean => item.loai === "thu-muc";
export const mayRename = ({ quyen }: DriveItem): boolean =>
  quyen === "sua" || quyen === "toan-quyen";

/** Folders first, then by the order. */
export function sortRows(rows: readonly DriveItem[], order: SortOrder): DriveItem[] {
  return rows.toSorted(
    (a, b) => Number(isFolder(b)) - Number(isFolder(a)) || comparisons[order](a, b),
  );
}

/** The rows whose name holds the text, whatever its case and accents. */
export function rowsNamed(rows: DriveItem[], text: string): DriveItem[] {
  const wanted = withoutAccents(text.trim());
  return wanted ? rows.filter(row => withoutAccents(row.ten).includes(wanted)) : rows;
}

export type Trail = readonly { id: string; ten: string }[];

/** The way from the top after going into a folder, back to one on the way, or to the top. */
export function trailTo(trail: Trail, folder: Trail[number] | null): Trail {
  if (!folder) return [];
  const known = trail.findIndex(({ id }) => id === folder.id);
  return known < 0 ? [...trail, { id: folder.id, ten: folder.ten }] : trail.slice(0, known + 1);
}
