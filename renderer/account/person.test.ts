/*
 * Checks the initials and the role label of an account, row by row. An empty name falls back to
 * TV.
 */
import { expect, it } from "vitest";
import { teacher } from "../testing/example.ts";
import { initialsOf, roleLabelFor } from "./person.ts";

it.each([
  ["Nguyễn Thị  Ánh", "NÁ"],
  [" hà ", "HÀ"],
  ["", "TV"],
])("shortens %j to %s", (name, initials) => expect(initialsOf(name)).toBe(initials));

// A given `loai` decides alone, even against a school; only without one does the school count.
it.each([
  [{ loai: "to_chuc", school: null }, true],
  [{ loai: undefined, school: "A" }, true],
  [{ loai: "ca_nhan", school: "A" }, false],
  [{ loai: undefined, school: null }, false],
] as const)("names the role of %j: %s", (account, shown) =>
  expect(roleLabelFor({ ...teacher, ...account })).toBe(shown ? teacher.roleLabel : ""),
);
