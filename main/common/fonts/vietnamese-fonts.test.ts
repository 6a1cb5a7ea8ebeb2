import { expect, test } from "vitest";
import { isWrittenToday, readableText, shownLetters, vietnameseText } from "./vietnamese-fonts.ts";

test.each([
  [".VnTime", "C¸c em häc sinh líp 6A, kiÓm tra häc k×", "Các em học sinh lớp 6A, kiểm tra học kì"],
  [".VnTimeH", "§Ò thi", "ĐỀ THI"],
  [
    "VNI-Times",
    "Caùc em hoïc sinh lôùp 6A, nöôùc, nghóa, ÑEÀ THI",
    "Các em học sinh lớp 6A, nước, nghĩa, ĐỀ THI",
  ],
  ["Times New Roman", "häc", "häc"],
  [".VnTime", "häc trả lời", "học trả lời"],
])("%s shows %s as %s", (family, written, shown) => {
  expect(vietnameseText(written, family)).toBe(shown);
});

test.each([
  [["Câu 1: đã trả lời", "NguyÔn"], true],
  [["C©u 1", "häc kú", "mới"], false],
  [["Bài 1"], false],
])("%j are letters of today: %s", (texts, isToday) => {
  expect(isWrittenToday(texts)).toBe(isToday);
});

test.each([
  [".VnTime", "NguyÔn ThÞ H»ng häc líp 9", "Nguyễn Thị Hằng học lớp 9"],
  ["VNI-Times", "Nguyeãn Thò Haèng hoïc lôùp 9", "Nguyễn Thị Hằng học lớp 9"],
])("a word of %s stands where it is shown", (family, written, shown) => {
  const letters = shownLetters(written, family);
  expect(letters.normalize()).toBe(shown);
  expect(letters).toHaveLength(written.length);
});

test.each([
  [".VnTime", "NguyÔn ThÞ H»ng", "Nguyễn Thị Hằng"],
  [".VnTime", "Toán 2 × 3", undefined],
  [".VnTime", "Trần Văn Ân", undefined],
  ["Arial", "Häagen", undefined],
])("a cell in %s with %s reads %s", (family, written, shown) => {
  expect(readableText(written, family)?.text).toBe(shown);
});
