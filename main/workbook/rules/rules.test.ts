/*
 * Checks what conditional formats, data validations and filters become in the worksheet XML, and
 * which of them are refused. The helpers at the top build page rules in short form, put them on
 * the range B3:B9 and run them through a small worksheet. Tables of cases look for a telling
 * fragment of the output or of the error message. The longer tests compare the whole sheet,
 * because there the order of blocks, the priorities and the untouched parts matter too.
 */
import { expect, test } from "vitest";
import { cells, range, worksheet } from "../testing/books.ts";
import { applyConditionalFormats } from "./conditional-formats.ts";
import { applyFilterState } from "./filter.ts";
import { dxfXml } from "./highlights.ts";
import type { PageRule } from "./page-rule.ts";
import { applyDataValidations } from "./validations.ts";

/**
 * All formulas made from such a rule are anchored at B3, the first cell of the range.
 */
const on = (rule: PageRule) => ({ ranges: [range("B3:B9")], stopIfTrue: false, rule });
/**
 * The stylesheet is replaced by a function that returns 4, hence dxfId="4" in each highlight
 * expected below.
 */
const format = (sheet: string, ...rules: PageRule[]) =>
  applyConditionalFormats(worksheet(sheet), rules.map(on), () => 4);
const highlight = (subType: string, operator?: string, value?: unknown) => ({
  type: "highlightCell",
  subType,
  operator,
  value,
});
/**
 * It names no colour, so it gets the default 638EC6, the same as in linkedBar.
 */
const bar = { type: "dataBar", config: { min: { type: "min" }, max: { type: "max" } } };
/**
 * The value is half the index, so scale(1, 0) must come out sorted, with the bounds 0 and 0.5.
 */
const scale = (...indexes: number[]) => ({
  type: "colorScale",
  config: indexes.map(index => ({ index, value: { type: "num", value: index / 2 } })),
});
/**
 * The ids are given as the page lists them, top icon first. Each value equals its id, which shows
 * where an entry ends up.
 */
const icons = (iconType: string, ...ids: number[]) => ({
  type: "iconSet",
  config: ids.map(iconId => ({
    iconType,
    iconId,
    operator: "greaterThan",
    value: { type: "num", value: iconId },
  })),
});
/**
 * The extLst makes this rule a linked one. Without it, the rule reads exactly as the one written
 * for bar with priority 1, and that is how the two are matched.
 */
const linkedBar =
  '<conditionalFormatting sqref="B3:B9"><cfRule type="dataBar" priority="1"><dataBar><cfvo type="min"/><cfvo type="max"/><color rgb="FF638EC6"/></dataBar><extLst><ext/></extLst></cfRule></conditionalFormatting>';

// The icon cases show two things: the lowest threshold becomes 0 percent whatever its entry says,
// and the same order of ids needs reverse="1" for a rating but not for arrows.
test.each<[PageRule, string]>([
  [
    highlight("number", "between", [1, 2.5]),
    '<cfRule type="cellIs" dxfId="4" priority="1" operator="between"><formula>1</formula><formula>2.5</formula>',
  ],
  [
    highlight("text", "containsText", 'a"b'),
    'operator="containsText" text="a&quot;b"><formula>NOT(ISERROR(SEARCH("a""b",B3)))</formula>',
  ],
  [
    { ...highlight("rank", undefined, 3), isBottom: true },
    '<cfRule type="top10" dxfId="4" priority="1" bottom="1" rank="3"/>',
  ],
  [highlight("average", "lessThanOrEqual"), 'aboveAverage="0" equalAverage="1"/>'],
  [
    highlight("formula", undefined, "=B3>1"),
    '<cfRule type="expression" dxfId="4" priority="1"><formula>B3&gt;1</formula>',
  ],
  [
    scale(1, 0),
    '<colorScale><cfvo type="num" val="0"/><cfvo type="num" val="0.5"/><color rgb="FFFFFFFF"/>',
  ],
  [
    icons("3Arrows", 0, 1, 2),
    '<iconSet iconSet="3Arrows"><cfvo type="percent" val="0"/><cfvo type="num" val="1" gte="0"/>',
  ],
  [icons("4Rating", 0, 1, 2, 3), '<iconSet iconSet="4Rating" reverse="1">'],
])("conditional format %#", (rule, expected) => expect(format("", rule)).toContain(expected));

// The icon ids 1, 0, 2 neither rise nor fall in steps of one, so no plain icon set can express
// them.
test.each<[PageRule, string]>([
  [highlight("number", "equal", "1"), "A number rule needs finite values."],
  [highlight("timePeriod"), "Date-occurring rules cannot be saved yet."],
  [scale(0, 1, 2, 3), "more than three stops"],
  [icons("3Arrows", 1, 0, 2), "Custom icon orderings"],
  [
    { ...bar, config: { ...bar.config, positiveColor: "red" } },
    'The data bar color "red" cannot be saved.',
  ],
])("conditional format refused %#", (rule, message) =>
  expect(() => format("", rule)).toThrow(message),
);

test("a highlight's colours are read in all forms of the page", () => {
  // The channel 300 is held to FF, and the alpha cc is dropped in favour of a full FF.
  expect(dxfXml({ bl: 1, cl: { rgb: "rgb(300, 10, 0)" }, bg: { rgb: "#112233cc" } })).toBe(
    '<dxf><font><b/><color rgb="FFFF0A00"/></font><fill><patternFill><bgColor rgb="FF112233"/></patternFill></fill></dxf>',
  );
});

test("a block that goes on in the extensions stays as it is, or fails the save", () => {
  // This priority is taken too: the linked bar holds 1 and the extension 2, so the new rule gets
  // 3. The block at Z1 has no rules and disappears.
  const extension = '<extLst><x14:cfRule priority="2"/></extLst>';
  const unique =
    '<conditionalFormatting sqref="B3:B9"><cfRule type="uniqueValues" dxfId="4" priority="3"/></conditionalFormatting>';
  expect(
    format(
      `<conditionalFormatting sqref="Z1"/>${linkedBar}${extension}`,
      highlight("uniqueValues"),
      bar,
    ),
  ).toBe(worksheet(linkedBar + unique + extension));
  // The page knows a theme colour only by its value, so colours are left out of the comparison and
  // the themed bar still counts as unchanged.
  const themed = linkedBar.replace(/<color [^>]*>/, '<color theme="4"/>');
  expect(format(themed, bar)).toBe(worksheet(themed));
  // A hidden value makes the rule differ from the linked one. Nothing then claims the old rule,
  // and losing it must fail the save.
  expect(() => format(linkedBar, { ...bar, isShowValue: false })).toThrow(
    "a data-bar extension format (x14)",
  );
});

test("the sheet's own formats keep what no page knows of them, behind a new one and in other cells", () => {
  const block = (ref: string, ...rules: string[]) =>
    `<conditionalFormatting sqref="${ref}">${rules.join("")}</conditionalFormatting>`;
  // The page's rules carry no stdDev, so it survives only if the old XML is kept.
  const above = (priority: number) =>
    `<cfRule type="aboveAverage" dxfId="7" priority="${priority}" stdDev="1"/>`;
  // Cuts the bare cfRule out of linkedBar, without the block around it, and gives it another
  // priority.
  const bar = (priority: number) =>
    linkedBar.replace(/^.*?(?=<cfRule)|<.conditionalF.*/g, "").replace('"1"', `"${priority}"`);
  const scale = (bound: string, formula: string) =>
    `<cfRule type="colorScale" priority="9"><colorScale><cfvo type="num" val="${bound}"/><color theme="4"/></colorScale><formula>${formula}</formula></cfRule>`;
  const sheet = worksheet(block("B3:B9", above(1), bar(2)) + block("C1", scale("A1", "A2")));
  const stored = (ref: string, priority: number, more = {}) => ({
    ranges: [range(ref)],
    stopIfTrue: false,
    rule: { type: "stored", priority, ...more },
  });
  // A new rule goes first and takes priority 1, which pushes the stored 1 and 2 to 2 and 3. The 9
  // is late enough to stay.
  const save = (...rules: ReturnType<typeof stored>[]) =>
    applyConditionalFormats(sheet, [on(highlight("uniqueValues")), ...rules], () => 4);
  // The move from C1 to D1:D2 needs a block of its own, and the emptied block at C1 goes away. The
  // bound and the formula follow their cells.
  const moved = stored("D1:D2", 9, { bounds: ["A5"], formulas: ["A6"] });
  expect(save(stored("B3:B9", 1, { dxfId: 7 }), stored("B3:B9", 2), moved)).toBe(
    worksheet(
      block("B3:B9", above(2), bar(3)) +
        block("B3:B9", '<cfRule type="uniqueValues" dxfId="4" priority="1"/>') +
        block("D1:D2", scale("A5", "A6")),
    ),
  );
  // Both share priority 1 and have no dxfId, so only the rule type tells which one is meant. The
  // other is dropped.
  const twins = ["duplicateValues", "uniqueValues"].map(
    type => `<cfRule type="${type}" priority="1"/>`,
  );
  expect(
    applyConditionalFormats(
      worksheet(block("A1:A9", ...twins)),
      [stored("A2:A9", 1, { ruleType: "uniqueValues" })],
      () => 4,
    ),
  ).toBe(worksheet(block("A2:A9", twins[1] as string)));
  // A linked rule cannot change its range, since its part in the extensions would not follow.
  expect(() => save(stored("B3:B8", 2))).toThrow("a data-bar extension format (x14)");
  expect(() => save(stored("B3:B9", 5))).toThrow("no such conditional format");
});

const validate = (rule: PageRule, date1904 = false, sheet = "") =>
  applyDataValidations(worksheet(sheet), [on(rule)], { date1904 });

// In the file, showDropDown="1" hides the arrow, so the page's false is written as 1. Noon on
// 2024-01-15 is serial 45306.5; with the 1904 date system the same day is 1462 lower, 43844. The
// time 8:30 is 8.5 / 24 of a day.
test.each<[PageRule, string, boolean?]>([
  [
    { type: "whole", operator: "between", formula1: 0, formula2: "=A1" },
    '<dataValidation type="whole" sqref="B3:B9"><formula1>0</formula1><formula2>A1</formula2>',
  ],
  [
    { type: "list", operator: "equal", formula1: 'a,"b"', showDropDown: false },
    'type="list" showDropDown="1" sqref="B3:B9"><formula1>"a,""b"""</formula1>',
  ],
  [{ type: "checkbox", formula1: "Yes" }, '<formula1>"Yes,0"</formula1></dataValidation>'],
  [{ type: "date", formula1: "2024-01-15 12:00" }, ">45306.5<"],
  [{ type: "date", formula1: "2024-01-15" }, ">43844<", true],
  [{ type: "time", formula1: "8:30" }, ">0.3541666666666667<"],
  [
    { type: "any", errorStyle: "2", prompt: "a\nb" },
    '<dataValidation errorStyle="warning" prompt="a&#10;b" sqref="B3:B9"/>',
  ],
])("validation %j", (rule, expected, date1904) =>
  expect(validate(rule, date1904)).toContain(expected),
);

// The third value is XML already in the sheet: an extended validation there refuses even a plain
// rule.
test.each<[PageRule, string, string?]>([
  [{ type: "listMultiple" }, "Multi-select list rules"],
  [{ type: "whole", errorStyle: 3 }, 'Unsupported data-validation error style "3".'],
  [{ type: "any" }, "extended (x14) data validation", "<extLst><x14:dataValidation/></extLst>"],
])("validation refused %j", (rule, message, sheet) =>
  expect(() => validate(rule, false, sheet)).toThrow(message),
);

test("a filter is the sheet's own, and hides exactly the listed rows below its header", () => {
  // A custom view has an autoFilter of its own, which must not be taken for the sheet's.
  const view =
    '<customSheetViews><customSheetView><autoFilter ref="Z1"/></customSheetView></customSheetViews>';
  const area = range("A1:B4");
  // The columns are out of order on purpose, as the output must be sorted by colId.
  const columns = [
    { colId: 1, customs: { filters: [{ val: 2.5, operator: "greaterThan" as const }] } },
    { colId: 0, values: ["a"], blank: true },
  ];
  // Row 2 starts out hidden and is not listed below, so it must be shown again.
  const sheet = worksheet(cells({ A2: 1 }).replace('r="2"', '$& hidden="1"') + view);
  // Of the listed indexes, 0 is the header and 9 lies outside the range, so only index 2 counts.
  // Its row is not in the sheet yet and has to be created.
  expect(
    applyFilterState(sheet, {
      sheetId: "S",
      filter: { range: area, columns },
      hiddenRows: [0, 2, 9],
      visibilityRange: area,
    }),
  ).toBe(
    worksheet(
      '<sheetData><row r="2"><c r="A2"><v>1</v></c></row><row r="3" hidden="1"/></sheetData><autoFilter ref="A1:B4">' +
        '<filterColumn colId="0"><filters blank="1"><filter val="a"/></filters></filterColumn>' +
        `<filterColumn colId="1"><customFilters><customFilter operator="greaterThan" val="2.5"/></customFilters></filterColumn></autoFilter>${view}`,
    ),
  );
});
