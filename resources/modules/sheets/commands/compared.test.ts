/*
 * Checks that numbers typed into the forms of commands are read by the same rules as numbers typed
 * into cells, for separators and for percentages. Each test builds a workbook from text, runs
 * commands on a real Session with form values given directly, and reads the outcome from the
 * layout of the sheet.
 */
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

/**
 * Hoisted above the imports, so that tavri and OffscreenCanvas exist by the time the imported
 * modules load. The language is Vietnamese, in which a comma marks decimals and a dot groups
 * thousands.
 */
const host = vi.hoisted(() => {
  const tavri = { language: async () => "vi", workbook: {} };
  class OffscreenCanvas {
    getContext = () => ({ measureText: () => ({ width: 0 }) });
  }
  return Object.assign(globalThis, { tavri, OffscreenCanvas }).tavri;
});

test("filters, conditional formats and limits read a number as a cell does", async () => {
  const session = new Session(await bookOfRows(host, "Điểm\n7.5\n6"));
  await session.changeSheet((sheet, _, book) =>
    withFilter(book, sheet, { range: range("A1:A3"), columns: [] }),
  );
  session.select(at("A2"));
  const limit = { ruleType: "decimal", operator: "lessThan", entries: "", prompt: "", error: "" };
  for (const [value, read] of [
    ["7.125", 7125],
    ["7,125", 7.125],
  ] as const) {
    await filterColumnCommand(session, 0).run({ test: "greaterThan", value });
    await ruleCommands(session)[0]?.run({ kind: "lessThan", value, colour: "#ff0000" });
    await validationCommands(session)[0]?.run({ ...limit, value });
    const { filter, rules, validations } = layoutOf(session.sheet);
    expect(filter?.columns[0]?.customs?.filters[0]?.val).toBe(read);
    // Index 0 is read in both rounds, so the second rule has to stand before the first or replace
    // it.
    expect(rules[0]?.formulas).toEqual([`${read}`]);
    expect(validations[0]?.formulas).toEqual([`${read}`]);
    // Opened again, the form shows 7.125 as 7,125, and 7125 without a separator.
    const { value: shown } = (await filterColumnCommand(session, 0).fields?.()) ?? {};
    expect(shown?.value).toBe(`${read}`.replace(".", ","));
  }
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
    // Built anew in each round, since the command holds the chart as it was when built. In the
    // second round the upper end, now 1, is shown as text and has to be read back as 1.
    const { edit } = chartCommands(session);
    const fields = Object.entries((await edit.fields?.()) ?? {});
    await edit.run({
      ...Object.fromEntries(fields.map(([name, { value }]) => [name, value])),
      ...change,
    });
  }
  expect(chart()?.chart?.valueAxis).toEqual({ min: 0, max: 1 });
});
