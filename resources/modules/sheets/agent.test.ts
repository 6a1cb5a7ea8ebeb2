/*
 * Runs the agent's reading and writing tools against a real session over a small workbook, with
 * the host replaced by a bare object. Each test opens its own workbook and begins a question
 * before it calls a tool. Edits made through the session stand for what the user types, and those
 * made through the tools for what the agent writes.
 */
import { expect, test, vi } from "vitest";
import { workbookAgent } from "./agent.ts";
import { Session } from "./session.ts";
import { cellAt, valueAt } from "./workbook/cells.ts";
import { changeLines, mergeCells } from "./workbook/lines.ts";
import { type Sheet, withLayout } from "./workbook/model.ts";
import { at, openBook, range } from "./workbook/testing.ts";
import { typeInto } from "./workbook/writing.ts";

/**
 * Hoisted above the imports, so that both globals exist when the imported modules are evaluated.
 */
const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  class OffscreenCanvas {
    getContext = () => ({ measureText: () => ({ width: 0 }) });
  }
  // The same object is global and returned, so what `openBook` gets as its host is what the
  // modules see.
  return Object.assign(globalThis, { tavri, OffscreenCanvas }).tavri;
});

/** Two classes with a remark each. The first is in sight when the question is asked. */
async function asked() {
  const remarks = { A1: "An", B1: "Khá" };
  const session = new Session(await openBook(host, { "5A": remarks, "5B": remarks }));
  const { tools, begin } = workbookAgent(session);
  begin?.();
  // Looks the tool up by name and calls it directly; the input schema is not applied here.
  const run = (name: string, input: Record<string, unknown>) =>
    Promise.resolve(tools.find(tool => tool.name === name)?.run(input));
  return {
    session,
    read: (range: string) => run("read_range", { range }),
    write: (start: string, ...row: unknown[]) =>
      run("write_cells", { blocks: [{ start, rows: [row] }] }),
    // Goes past the tools, so the agent's view does not learn of the edit and must find it by
    // comparison.
    change: (edit: (sheet: Sheet) => Sheet) => session.changeCells(edit, range("A1:F9")),
    values: (sheet: number, ...refs: string[]) =>
      refs.map(ref => valueAt(session.book.sheets[sheet] as Sheet, at(ref))),
  };
}

test("a number that comes as a text counts as one; a code stays as it is", async () => {
  const { session, write, values } = await asked();
  await write("C1", "8.5", "8,5", "0912", "10E1");
  expect(values(0, "C1", "D1", "E1", "F1")).toEqual([8.5, 8.5, "0912", "10E1"]);
  await write("C1", "01");
  expect(values(0, "C1")).toEqual(["01"]);
  // With a decimal comma, the point in 7.125 would group thousands and make it 7125.
  await expect(write("C1", "7.125")).rejects.toThrow("two ways");
  await write("C1", "=B1*1.125");
  expect(cellAt(session.sheet, at("C1"))?.formula).toBe("B1*1.125");
});

test("a range without a sheet means the one that she had before her when she asked", async () => {
  const { session, write, values } = await asked();
  // The second sheet is now in sight, but the view made by `begin` still holds the id of the
  // first.
  session.showSheet(session.book.sheets[1]?.id ?? "");
  await write("B1", "Tốt");
  expect([values(0, "B1"), values(1, "B1")]).toEqual([["Tốt"], ["Khá"]]);
});

test("what she has typed since it was read is not replaced, until it is read again", async () => {
  const { session, read, write, change, values } = await asked();
  await read("A1:B1");
  await change(sheet => typeInto(session.book, sheet, at("B1"), "Giỏi"));
  await expect(write("B1", "Tốt")).rejects.toThrow("B1 has changed");
  await read("A1:B1");
  await write("B1", "Tốt");
  // No reading is needed between these two, because a write records its own result as known.
  await write("B1", "Rất tốt");
  expect(values(0, "B1")).toEqual(["Rất tốt"]);
});

test("hidden rows, merged cells and notes are told, and nothing is written out of her sight", async () => {
  const { read, write, change } = await asked();
  const notes = [{ ...at("A1"), author: "Cô Hà", text: "Nghỉ ốm" }];
  await change(sheet => withLayout(sheet, { notes }));
  await change(sheet => mergeCells(sheet, range("B1:C1")));
  await change(sheet =>
    changeLines(sheet, { kind: "set-rows-hidden", start: 1, end: 1, hidden: true }),
  );
  await write("A3", "Chi");
  expect(await read("A1:C3")).toMatchObject({
    hiddenRows: "2",
    merged: ["B1:C1"],
    notes: { A1: "Nghỉ ốm" },
  });
  await expect(write("A2", "Bình")).rejects.toThrow("A2 đang bị ẩn");
  // The 9 would fall on C1, which the merged cell covers.
  await expect(write("B1", "Khá", 9)).rejects.toThrow("gộp B1:C1");
});
