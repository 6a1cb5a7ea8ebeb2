import { expect, test } from "vitest";
import { oldWritings, vietnameseText } from "./vietnamese-fonts.ts";

test.each([
  [".VnTime", "C¸c em häc sinh líp 6A, kiÓm tra häc k×", "Các em học sinh lớp 6A, kiểm tra học kì"],
  [".VnTimeH", "§Ò thi", "ĐỀ THI"],
  [
    "VNI-Times",
    "Caùc em hoïc sinh lôùp 6A, nöôùc, nghóa, ÑEÀ THI",
    "Các em học sinh lớp 6A, nước, nghĩa, ĐỀ THI",
  ],
  ["Times New Roman", "häc", "häc"],
])("%s shows %s as %s", (family, written, shown) => {
  expect(vietnameseText(written, family)).toBe(shown);
});

test("what Vietnamese has is written for old fonts as they show it", () => {
  const [forVn, forVni] = oldWritings.map(write => write("Nguyễn Thị Hằng học lớp 9, đỡ mệt, ỵ"));
  expect(vietnameseText(forVn ?? "", ".VnTime")).toBe("Nguyễn Thị Hằng học lớp 9, đỡ mệt, ỵ");
  expect(vietnameseText(forVni ?? "", "VNI-Times")).toBe("Nguyễn Thị Hằng học lớp 9, đỡ mệt, ỵ");
});
