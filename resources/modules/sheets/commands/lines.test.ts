// @vitest-environment jsdom
import { expect, test, vi } from "vitest";
import type { Command } from "../../common/index.ts";
import { Session } from "../session.ts";
import { valueAt } from "../workbook/cells.ts";
import { at, cellsOf, openBook, range } from "../workbook/testing.ts";
import { lineCommands } from "./lines.ts";

/**
 * Hoisted above the imports, because the modules under test may look for these globals while they
 * load. The canvas measures each text as 0 wide, which is enough where no test depends on widths.
 */
const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  class OffscreenCanvas {
    getContext = () => ({ measureText: () => ({ width: 0 }) });
  }
  return Object.assign(globalThis, { tavri, OffscreenCanvas }).tavri;
});

/**
 * Two lists side by side, A1:C4 and E1:G4, with column D empty between them, and a third in A6:B8
 * below an empty row.
 */
const twoClasses = `TT | Tên | Điểm | | TT | Tên | Điểm
  1 | An | 8 | | 1 | Khoa | 5
  2 | Bình | 7 | | 2 | Lan | 6
  3 | Chi | 9 | | 3 | My | 7

  Tổ | Trưởng
  Một | An
  Hai | Chi`;

/**
 * The selection has to come first, since lineCommands takes its rows and columns from it when
 * called.
 */
function choose(session: Session, cell: string, label: string): Promise<void> {
  session.selectRange(range(cell));
  const { everyday, others } = lineCommands(session);
  const command = [...everyday, ...others].find(
    entry => typeof entry === "object" && entry.label === label,
  ) as Command;
  return command.run({}) as Promise<void>;
}

test("all that goes with a row stands in one question", async () => {
  const sheets = { Lop: cellsOf(twoClasses), CN: { A1: "=Lop!C3", A2: "=Lop!C3*2" } };
  const session = new Session(await openBook(host, sheets));
  const asked: string[] = [];
  // push returns the new length, so the question is noted and answered with yes at once.
  session.ask = async (_, text) => asked.push(text) > 0;
  await choose(session, "B3", "Xoá hàng");
  expect(asked).toEqual([
    "2 công thức đọc hàng này, như CN!A1, và sẽ hiện #REF! Cùng hàng đó còn có “Lan” (E3:G3), sẽ mất theo.",
  ]);
  // Chi stood in row 4 and has moved up into the deleted row.
  expect(valueAt(session.sheet, at("B3"))).toBe("Chi");
});

test.each([
  ["Xoá hàng", "“Lan” (E3:G3), sẽ mất theo"],
  ["Xoá cột", "“Trưởng” (B6:B8), sẽ mất theo"],
  ["Chuyển hàng lên", "“Khoa” (E2:G3), sẽ chuyển theo"],
  ["Chuyển hàng xuống", "“Lan” (E3:G4), sẽ chuyển theo"],
])("%s asks before it touches another list", async (label, other) => {
  const session = new Session(await openBook(host, { Lop: cellsOf(twoClasses) }));
  const { book } = session;
  const run = choose(session, "B3", label);
  // The question appears some time after the command starts, so it is waited for.
  await vi.waitFor(() => expect(session.asked?.text).toContain(other));
  session.asked?.answer(false);
  await expect(run).rejects.toThrow();
  // Compared by identity: after a no, the session must still hold the very same book.
  expect(session.book).toBe(book);
});
