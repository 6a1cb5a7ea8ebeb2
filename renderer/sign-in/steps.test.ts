import { expect, it } from "vitest";
import { emptyCard, type Fields, isComplete, type Step } from "./steps.ts";

const full = {
  username: "abc",
  fullName: "An",
  email: "a@b",
  password: "0123456789",
  code: "1",
};

it.each<[Step, Partial<Fields>]>([
  ["dang-nhap", { username: "  " }],
  ["dang-nhap", { password: "" }],
  ["mfa", { code: " " }],
  ["dang-ky", { username: " ab " }],
  ["dang-ky", { fullName: "A " }],
  ["dang-ky", { email: "a.b" }],
  ["dang-ky", { password: "012345678" }],
  ["xac-minh", { code: "" }],
  ["quen", { username: "" }],
  ["dat-lai", { code: "" }],
  ["dat-lai", { password: "012345678" }],
])("holds %s back for %j", (step, missing) => {
  expect(isComplete[step]({ ...emptyCard.fields, ...full })).toBe(true);
  expect(isComplete[step]({ ...full, ...missing })).toBe(false);
});
