/*
 * Checks `dayMarkerOf` shortly after midnight on the first of a month, where one hour back is
 * already another day and month.
 */
import { expect, test } from "vitest";
import { dayMarkerOf } from "./day-marker.ts";

/**
 * Months count from 0, so 2 is March.
 */
const now = new Date(2026, 2, 1, 0, 30);

test.each([
  ["no time", undefined, undefined],
  ["just now", new Date(2026, 2, 1, 0, 5), { key: "2026-03-01", loai: "hom-nay" }],
  ["an hour ago", new Date(2026, 1, 28, 23, 30), { key: "2026-02-28", loai: "hom-qua" }],
  ["two days ago", new Date(2026, 1, 27), { key: "2026-02-27", loai: "ngay", ngay: 27, thang: 2 }],
])("%s", (_, time, marker) => {
  expect(dayMarkerOf(time?.getTime(), now)).toEqual(marker);
});
