/*
 * Checks which neighbours on the same rows are named before a step on selected rows goes on. Each
 * case turns lines of text into a book, passes the selected rows and the selection itself to
 * requireRowsAlone, and expects either an error naming the other part or none. The pupils fill
 * A1:C7, column D stays empty, and what stands beside them begins in column E.
 */
import { expect, test, vi } from "vitest";
import type { Sheet } from "../model.ts";
import { numbers } from "../ranges.ts";
import { bookOfRows, range } from "../testing.ts";
import { requireRowsAlone } from "./beside.ts";

/**
 * Hoisted above the imports, so that the global is there before any imported module runs.
 */
const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  return Object.assign(globalThis, { tavri }).tavri;
});

/** Six pupils, and beside them whatever stands in these lines from the headings on. */
const besidePupils = (...beside: string[]) =>
  [
    ["STT | Họ tên | Điểm", "1 | An | 8", "2 | Bình | 7", "3 | Chi | 9", "4 | Dũng | 6"],
    ["5 | Em | 5", "6 | Giang | 10"],
  ]
    .flat()
    .map((line, i) => `${line} | | ${beside[i] ?? ""}`)
    .join("\n");

/**
 * The empty first entry leaves E1 blank, so "Sĩ số" lands in row 3, beside Bình.
 */
const statistics = besidePupils("", 'Giỏi | =COUNTIF(C2:C7,">=8")', "Sĩ số | 6", "Cao nhất | 10");
/**
 * This class ends in row 4, so a step on row 6 meets none of its pupils.
 */
const otherClass = besidePupils("STT | Họ tên | Điểm", "1 | Khoa | 5", "2 | Lan | 6", "3 | My | 7");

test.each([
  ["a line of statistics", statistics, "B3", "“Sĩ số” (E3:F3)"],
  ["lines of statistics, where whole rows are selected", statistics, "2:3", "“Giỏi” (E2:F3)"],
  ["a pupil, where statistics are meant", statistics, "E3", "“Bình” (A3:C3)"],
  [
    "a pupil below whom nobody stands here",
    `${otherClass}\n| | | | 7 | Nga | 8`,
    "B8",
    "“Nga” (E8:G8)",
  ],
  ["nothing that is not meant, from beside the only list", besidePupils(), "E3", undefined],
  ["a pupil of another class", otherClass, "C4", "“My” (E4:G4)"],
  ["nobody, where that class has ended", otherClass, "C6", undefined],
  [
    "one of as many subjects, which are counted in the list",
    besidePupils(
      "Môn | Số",
      ..."ABCDEG".split("").map((name, i) => `Môn ${name} | =COUNTIF($B$2:$B$7,E${i + 2})`),
    ),
    "A3",
    "“Môn B” (E3:F3)",
  ],
  [
    "no remark on the pupil herself",
    besidePupils("", "", "nghỉ học", "", "chuyển đến"),
    "A3",
    undefined,
  ],
  [
    "nothing that is told of the same pupils",
    besidePupils("Phụ huynh | Điện thoại", ..."ABCDEG".split("").map(name => `Ông ${name} | 912`)),
    "A3",
    undefined,
  ],
  [
    "no marks beside the name of the same pupil",
    besidePupils("Họ tên | Điểm", "=B2 | 5", "=B3 | 6"),
    "A3",
    undefined,
  ],
])("a row takes along %s", async (_, rows, selected, other) => {
  const book = await bookOfRows(host, rows);
  const selection = range(selected);
  // Wrapped in a function, as expect must make the call itself to catch the error.
  const asking = () =>
    requireRowsAlone(
      book,
      book.sheets[0] as Sheet,
      numbers(selection.startRow, selection.endRow),
      selection,
    );
  // A string given to toThrow need only be part of the message.
  if (other) expect(asking).toThrow(`còn có ${other}, sẽ mất theo`);
  else expect(asking).not.toThrow();
});
