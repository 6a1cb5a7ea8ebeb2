/*
 * Checks the pure helpers behind the documents pages: choosing a picture, wording times, and
 * searching and sorting files. Times are compared against a fixed `now`, so the results do not
 * depend on the day of the run.
 */
import { expect, it } from "vitest";
import type { DocumentKind, RecentFile } from "../../bridge/records/index.ts";
import { fileIconFor } from "./file-pictures.ts";
import { findRecent, findTemplates } from "./find-files.ts";
import { clockText, libraryDateLabel, recentTimeLabel } from "./times.ts";

// A bare "pdf" counts as an extension, while ".docx" begins with its dot and so falls back to its
// kind, sheets. For "điểm.xls" the name wins over the kind.
it.each([
  [{ ten: "A.DOC" }, "a.docx"],
  [{ ten: "pdf" }, "a.pdf"],
  [{ ten: ".docx", kind: "sheets" }, "a.xlsx"],
  [{ ten: "bài giảng", kind: "slides" }, "a.pptx"],
  [{ ten: "điểm.xls", kind: "pdf" }, "a.xls"],
])("draws %j like %s", (file, like) => {
  // Without this, two missing pictures would pass as equal.
  expect(fileIconFor(file)).toBeTruthy();
  expect(fileIconFor(file)).toBe(fileIconFor({ ten: like }));
});

it("has no picture for a 3D project, whatever its kind", () => {
  expect(fileIconFor({ ten: "tim.tv3d", kind: "docs" })).toBeUndefined();
});

/**
 * Months count from 0, so this is 1 January 2026, and yesterday lies in another month and year.
 */
const now = new Date(2026, 0, 1, 9, 5);
it.each([
  [new Date(2026, 0, 1, 0, 0), "00:00", "Hôm nay"],
  [new Date(2025, 11, 31, 23, 59), "hôm qua", "Hôm qua"],
  [new Date(2025, 11, 30, 23, 59), "30/12", "30 thg 12"],
  [new Date(2025, 0, 1, 9, 5), "01/01", "1 thg 1"],
])("tells when %s was", (date, recent, library) => {
  expect(recentTimeLabel(date.getTime(), "hôm qua", now)).toBe(recent);
  expect(libraryDateLabel(date.getTime(), "Hôm nay", "Hôm qua", "vi", now)).toBe(library);
});

// Midnight has to read 00:05, not the 24:05 that some hour cycles give.
it("shows hours from 00 to 23", () => {
  expect([9, 21, 0].map(hour => clockText(new Date(2026, 0, 1, hour, 5)))).toEqual([
    "09:05",
    "21:05",
    "00:05",
  ]);
});

const file = (name: string, kind: DocumentKind, at: number): RecentFile => ({
  path: `/${name}`,
  name,
  kind,
  at,
});
const files = [
  file("Ổn định.docx", "docs", 1),
  file("An.docx", "docs", 3),
  file("B.pdf", "pdf", 2),
];

// Blank searches keep every name. The last row searches with "ổ" split into a letter and two
// marks, which must still find the composed name.
it.each([
  ["", "all", "moi", ["An.docx", "B.pdf", "Ổn định.docx"]],
  ["  ", "docs", "cu", ["Ổn định.docx", "An.docx"]],
  ["", "all", "ten", ["An.docx", "B.pdf", "Ổn định.docx"]],
  [" ỔN ", "all", "moi", ["Ổn định.docx"]],
  ["an", "pdf", "moi", []],
  ["ổn".normalize("NFD"), "all", "moi", ["Ổn định.docx"]],
] as const)("finds recent files by %j in %s, ordered by %s", (search, format, order, names) => {
  expect(findRecent(files, search, format, order).map(({ name }) => name)).toEqual(names);
});

// A blank search finds no template, whereas `findRecent` takes it as no filter.
it("shows templates only when they are searched for", () => {
  const templates = [{ path: "/a", name: "Giáo án", kind: "docs" as const, builtin: true }];
  expect(findTemplates(templates, " ")).toEqual([]);
  expect(findTemplates(templates, "GIÁO")).toEqual(templates);
});
