import { expect, test, vi } from "vitest";
import { Session } from "../session.ts";
import { withFilter } from "../workbook/filter.ts";
import { layoutOf } from "../workbook/model.ts";
import { at, bookOfRows, range } from "../workbook/testing.ts";
import { typeInto } from "../workbook/writing.ts";
import { chartCommands } from "./charts.ts";
import { filterColumnCommand } from "./filter.ts";
import { ruleCommands } from "./rules.ts";
import { validationCommands } from "./validation.ts";

const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  class OffscreenCanvas {
    getContext = () => ({ measureText: () => ({ width: 0 }) });
  }
  return Object.assign(globalThis, { tavri, OffscreenCanvas }).tavri;
});

test("filters, conditional formats and limits read a number as the column they test would", async () => {
  const session = new Session(await bookOfRows(host, "Điểm | Thu\n7.5 | 9000\n6 | 7000"));
  await session.changeSheet((sheet, _, book) =>
    withFilter(book, sheet, { range: range("A1:B3"), columns: [] }),
  );
  const filterBy = async (column: number, value: string) => {
    await filterColumnCommand(session, column).run({ test: "greaterThan", value });
    const { value: shown } = (await filterColumnCommand(session, column).fields?.()) ?? {};
    return [layoutOf(session.sheet).filter?.columns.at(-1)?.customs?.filters[0]?.val, shown?.value];
  };
  expect(await filterBy(0, "7.125")).toEqual([7.125, "7,125"]);
  expect(await filterBy(1, "7.125")).toEqual([7125, "7125"]);
  for (const ref of ["A2", "B2"]) {
    session.select(at(ref));
    await ruleCommands(session)[0]?.run({ kind: "lessThan", value: "7.125", colour: "#ff0000" });
    for (const value of ["9", "7.125"]) {
      const limit = { ruleType: "decimal", operator: "lessThan", value };
      await validationCommands(session)[0]?.run({ ...limit, entries: "", prompt: "", error: "" });
    }
  }
  expect(layoutOf(session.sheet).rules.map(rule => rule.formulas)).toEqual([["7125"], ["7.125"]]);
  expect(layoutOf(session.sheet).validations.map(rule => rule.formulas)).toEqual([
    ["7.125"],
    ["7125"],
  ]);
});

test("one end of an axis of percentages changes, and the other stays", async () => {
  const session = new Session(await bookOfRows(host, "Tổ | Đạt\nMột | 1\nHai | 1"));
  await session.changeCells((sheet, _, book) =>
    ["B2", "B3"].reduce((now, ref) => typeInto(book, now, at(ref), "50%"), sheet),
  );
  await chartCommands(session).add.run({ area: "A1:B3", type: "column", title: "" });
  const chart = () => layoutOf(session.sheet).visuals[0];
  session.selectVisual(chart()?.id);
  for (const change of [{ max: "100" }, { min: "0" }]) {
    const { edit } = chartCommands(session);
    const fields = Object.entries((await edit.fields?.()) ?? {});
    await edit.run({
      ...Object.fromEntries(fields.map(([name, { value }]) => [name, value])),
      ...change,
    });
  }
  expect(chart()?.chart?.valueAxis).toEqual({ min: 0, max: 1 });
});
