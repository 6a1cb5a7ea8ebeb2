/*
 * Checks the clock text in several time zones and the lines of the system prompt that depend on
 * it. The zone comes from process.env.TZ, which a test may change, so hooks set it before each
 * test and put it back afterwards.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { weekdayDateTime } from "../local-time.ts";
import { buildSystemPrompt } from "./system-prompt.ts";

const zone = process.env.TZ;
beforeEach(() => {
  process.env.TZ = "Asia/Ho_Chi_Minh";
});
afterEach(() => {
  process.env.TZ = zone;
  // Assigning undefined to an environment variable stores the text "undefined", so a variable that
  // was unset has to be deleted.
  if (zone === undefined) delete process.env.TZ;
});

// Covers offsets with half and quarter hours and a change of day: 18:40 UTC plus 5:45 is 00:25 on
// the next day.
test.each([
  ["Asia/Ho_Chi_Minh", "2026-12-19T17:05Z", "Chủ nhật, 2026-12-20 00:05 +07:00"],
  ["America/St_Johns", "2026-01-05T12:00Z", "thứ Hai, 2026-01-05 08:30 -03:30"],
  ["Asia/Kathmandu", "2026-12-21T18:40Z", "thứ Ba, 2026-12-22 00:25 +05:45"],
  ["UTC", "2026-03-07T09:08Z", "thứ Bảy, 2026-03-07 09:08 +00:00"],
])("the clock in %s", (place, instant, expected) => {
  process.env.TZ = place;
  expect(weekdayDateTime(new Date(instant))).toBe(expected);
});

test("the model learns who it is and what day the user has", () => {
  const prompt = buildSystemPrompt(new Date("2026-12-19T17:05Z"));
  expect(prompt.split("\n")).toHaveLength(44);
  expect(prompt.startsWith("Bạn là Pirro trong ứng dụng Tavri.")).toBe(true);
  expect(prompt).toContain("\n- Bây giờ: Chủ nhật, 2026-12-20 00:05 +07:00.\n");
  expect(prompt).toContain("\n- Hôm nay là ngày 2026-12-20.\n");
});
