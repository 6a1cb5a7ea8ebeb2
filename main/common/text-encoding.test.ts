/*
 * Decodes short texts from bytes given in hex. The language is only a hint: in the last row the
 * Vietnamese reading has foreign characters, so the scores decide.
 */
import { expect, test } from "vitest";
import { decodeTextBytes } from "./text-encoding.ts";

// In the Windows-1258 row, ea de is "ê" and a separate tilde, joined to "ễ" afterwards.
test.each([
  ["UTF-8", "ja", "c490e1bb97", "Đỗ"],
  ["UTF-8 with its mark", "vi", "efbbbfc490e1bb97", "Đỗ"],
  ["UTF-16, low byte first", "vi", "fffe1001d71e", "Đỗ"],
  ["UTF-16, high byte first", "vi", "feff01101ed7", "Đỗ"],
  ["Windows-1258", "vi", "4e677579eade6e2cd069ead26d", "Nguyễn,Điểm"],
  ["GB18030", "zh", "d0d5c3fb2cb3c9bca8", "姓名,成绩"],
  ["Big5", "zh-TW", "a96da6572ca6a8c15a", "姓名,成績"],
  ["EUC-KR", "ko", "c0ccb8a72cc1a1bcf6", "이름,점수"],
  ["Shift JIS", "ja", "96bc914f2c935f9094", "名前,点数"],
  ["Shift JIS, far from home", "vi", "96bc914f2c935f9094", "名前,点数"],
])("%s is read where the interface is in %s", (_encoding, language, hex, text) => {
  expect(decodeTextBytes(Buffer.from(hex, "hex"), language)).toBe(text);
});
