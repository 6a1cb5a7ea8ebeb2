import { expect, test, vi } from "vitest";
import { field } from "./fields.ts";

vi.stubGlobal("tavri", { language: async () => "vi" });
const { faultOf } = await import("./faults.ts");

const scale = field.number("Tỉ lệ", 100, { min: 10, max: 400 });
const width = field.number("Độ rộng", 8, { min: 0.5, step: "any" });
const size = field.number("Cỡ chữ", 14, { min: 1, max: 1638, step: 0.5 });
const name = field.text("Tên", "", { required: true });

test.each([
  [scale, 50, undefined],
  [scale, 85.5, "“Tỉ lệ” cần là số nguyên từ 10 đến 400."],
  [scale, Number.NaN, "“Tỉ lệ” cần là số nguyên từ 10 đến 400."],
  [width, 12.5, undefined],
  [width, 0, "“Độ rộng” cần là số từ 0,5."],
  [size, 13.5, undefined],
  [size, 13.2, "“Cỡ chữ” cần là bội của 0,5 từ 1 đến 1.638."],
  [name, "Lớp 6A", undefined],
  [name, "  ", "Hãy điền “Tên”."],
  [field.text("Chữ cần tìm", "", { required: true, takesBlanks: true }), "  ", undefined],
  [field.text("Tiêu đề"), "", undefined],
])("%o with the value %j", (asked, value, fault) => {
  expect(faultOf(asked, value)).toBe(fault);
});
