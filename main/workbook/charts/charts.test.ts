/*
 * Builds small charts, runs edits over their XML and matches the result, condensed by `outline`,
 * against regular expressions. The starting text comes from buildChartPartXml, and `edited` folds
 * the edits over it, so a later edit works on what an earlier one left. Since the patterns read
 * from left to right, they check the order of elements as well as their values. Refused edits are
 * matched on their message, and the last test compares a part without prefixes with its prefixed
 * twin.
 */
import { expect, test } from "vitest";
import type { ChartAddition, ChartPartEdit } from "../records/index.ts";
import { applyChartPartEdit } from "./edits.ts";
import { buildChartPartXml } from "./new-chart.ts";

type Type = ChartAddition["chartType"];
/**
 * The cases leave out the path because `edited` fills it in; applyChartPartEdit works on the text
 * it is handed and does not read it.
 */
type Edit = Omit<ChartPartEdit, "chartPath">;

const series = { name: "a", categories: ["1", "2"], values: [3, 4.5], valuesRef: "S!B1:B2" };
/**
 * Two equal series are the least that gives a default legend, a second palette colour and a combo
 * with both columns and a line. `more` is spread last so that a case can replace the series.
 */
const chart = (chartType: Type, more: Partial<ChartAddition> = {}) =>
  buildChartPartXml({ chartType, title: "T", series: [series, series], ...more });
const edited = (type: Type, ...edits: Edit[]) =>
  edits.reduce<string>(
    (xml, edit) => applyChartPartEdit(xml, { chartPath: "", ...edit }),
    chart(type),
  );

/** A chart in few words: `<c:gapWidth val="5"/>` reads "gapWidth=5", and `<c:ser>…</c:ser>` "ser( … )". */
const outline = (xml: string) =>
  xml
    .replace(/<\/[^>]+>/g, " )")
    .replace(/<\w:(\w+) val="([^"]*)"\/>/g, " $1=$2")
    .replace(/<\w:(\w+)[^>]*\/>/g, " $1")
    .replace(/<\w:(\w+)[^>]*>/g, " $1(");

/**
 * Shared by cases with opposite outcomes: a pie or clustered columns keep the position as outEnd,
 * while stacked bars drop it and show the labels without one.
 */
const outside = { dataLabelPosition: "outside-end" } as const;

// Names that stand side by side in a pattern also prove that nothing lies between them: `dLbls(
// showLegendKey` for stacked bars means that no dLblPos was written. In the scatter case one
// category is no number, so the x values are expected to be the positions 0 and 1, although the
// other category reads 2.
test.each<[Type, Partial<ChartAddition>, RegExp]>([
  [
    "bar",
    { grouping: "stacked", gapWidthPct: 5, ...outside },
    /barDir=bar grouping=stacked.* dLbls\( showLegendKey=0 showVal=1.* gapWidth=5 overlap=100 axId/,
  ],
  [
    "line",
    { gridlines: true, valueAxis: { min: 0.5 } },
    /spPr\( ln\(.*4472C4.*symbol=none.*smooth=0 \).*ED7D31.*smooth=0 \).*min=0.5 \) delete=0 axPos=l majorGridlines.*legendPos=b/,
  ],
  [
    "pie",
    { series: [{ ...series, pointColors: { 1: "#abcdef" } }], ...outside },
    /dPt\( idx=0.*4472C4.*dPt\( idx=1.*ABCDEF.*dLblPos=outEnd.* \) \) legend/,
  ],
  [
    "scatter",
    { series: [{ ...series, categories: ["x", "2"] }] },
    /xVal\( numLit\( ptCount=2 pt\( v\(0 \) \) pt\( v\(1 .*valAx.*valAx.* \) \) plotVisOnly/,
  ],
  [
    "combo",
    {},
    /barChart.*idx=0.*lineChart.*idx=1.*axId=100000003.*catAx.*valAx.*valAx.*crosses=max \) catAx.*delete=1/,
  ],
])("a new %s chart", (type, more, expected) =>
  expect(outline(chart(type, more))).toMatch(expected),
);

// Cases with several edits check what survives from one to the next. Points 5 and 1 are coloured
// first, then 3 and 1: the result must hold 1, 3, 5 in that order, with the newer colour on 1.
// Likewise a minimum of 1 is removed by a later null, while the maximum of 2.5 stays.
test.each<[Type, Edit[], RegExp]>([
  [
    "column",
    [outside, { chartType: "line" }],
    /lineChart\( grouping=standard varyColors=0 ser.* dLbls\( showLegendKey.* marker=1 axId=100000001/,
  ],
  ["column", [{ chartType: "line" }], /spPr\( ln\( solidFill\( srgbClr=4472C4.* smooth=0 \)/],
  ["line", [{ chartType: "area" }], /spPr\( solidFill\( srgbClr=4472C4/],
  ["column", [{ chartType: "pie" }], /^(?!.*spPr).*pieChart\( varyColors=1/s],
  [
    "line",
    [{ seriesSet: [{ ...series, color: "#abcdef" }] }],
    /spPr\( ln\( solidFill\( srgbClr=ABCDEF/,
  ],
  ["column", [{ chartType: "doughnut" }], /firstSliceAng=0 holeSize=50 \) \) legend/],
  [
    "pie",
    [{ chartType: "bar" }],
    /gapWidth=150 axId=900000001 axId=900000002 \) catAx.*axPos=l crossAx=900000002 \) valAx/,
  ],
  [
    "area",
    [{ grouping: "stacked" }, { chartType: "column" }],
    /grouping=stacked.*gapWidth=150 overlap=100/,
  ],
  [
    "column",
    [outside, { grouping: "stacked", gapWidthPct: 9 }],
    /dLbls\( showLegendKey.* gapWidth=9 overlap=100 axId/,
  ],
  ["column", [{ dataLabelFormat: "0" }, outside], /dLbls\( numFmt dLblPos=outEnd showLegendKey/],
  [
    "column",
    [{ title: "A & B", legend: "none" }],
    /chart\( title.*t\(A &amp; B .* \) \) plotVisOnly/,
  ],
  [
    "column",
    [
      { axisTitles: { value: "v" } },
      { gridlines: true, valueAxis: { min: 1, max: 2.5 } },
      { valueAxis: { min: null } },
    ],
    /minMax max=2.5 \) delete=0 axPos=l majorGridlines title/,
  ],
  [
    "column",
    [
      { pointColors: { 0: { 5: "#000005", 1: "#000001" } } },
      { pointColors: { 0: { 3: "#000003", 1: "#00000a" } } },
    ],
    /dPt\( idx=1 bubble3D=0 spPr\( solidFill\( srgbClr=00000A \) \) \) dPt\( idx=3.*dPt\( idx=5.* \) cat/,
  ],
  [
    "combo",
    [{ seriesColors: { 1: "#00ff00" } }],
    /lineChart.* spPr\( solidFill\( srgbClr=00FF00 \) ln/,
  ],
  [
    "doughnut",
    [{ explosionPct: 7, pointExplosions: { 1: 8 }, holeSizePct: 20 }],
    /explosion=7 dPt.*idx=1 bubble3D=0 explosion=8 spPr.*holeSize=20/,
  ],
  [
    "line",
    [{ seriesSet: [{ name: "n", values: [1] }] }],
    /varyColors=0 ser\( idx=0 order=0 tx\( v\(n \) \) val\( numLit\( ptCount=1 pt\( v\(1 \) \) \) \) smooth=0 \) axId/,
  ],
  [
    "scatter",
    [{ series: [{ index: 1, categories: ["7", "", "x"], values: [1] }] }],
    /idx=1.*xVal.*v\(7 .*v\(1 .*v\(2 .*yVal\( numLit\( formatCode\(General/,
  ],
])("a %s chart after %j", (type, edits, expected) =>
  expect(outline(edited(type, ...edits))).toMatch(expected),
);

// The combo fails for its two plots, the radar because its plot is known but not convertible, and
// the scatter because both its axes are value axes.
test.each<[Type, Edit, string]>([
  ["combo", { chartType: "pie" }, "Combo charts cannot be converted."],
  ["radar", { chartType: "pie" }, "Converting a radarChart is not supported."],
  ["scatter", { axisTitles: { category: null } }, "Chart has no category axis."],
  ["line", { seriesColors: { 2: "#000000" } }, "Chart has no series with index 2."],
  [
    "line",
    { pointExplosions: { 0: 1 } },
    "Only pie and doughnut charts support per-slice explosion.",
  ],
  ["pie", { grouping: "stacked" }, "Only bar, line, and area charts support stacking."],
])("a %s chart refuses %j", (type, edit, message) =>
  expect(() => edited(type, edit)).toThrow(message),
);

test("a chart whose names have no prefix is edited as any other", () => {
  const usual = chart("column");
  // Moves the chart namespace from the prefix to the default, so the elements mean the same while
  // their names are bare.
  const plain = usual.replace(/(<\/?)c:/g, "$1").replace("xmlns:c=", "xmlns=");
  const edit = { chartPath: "", title: "Học kỳ I", seriesColors: { 1: "#123456" } };
  // Without this check a replacement that matched nothing would leave the test comparing a chart
  // with itself.
  expect(plain).not.toContain("c:chart");
  // `outline` condenses only opening tags with a prefix, so a bare name left in the edited text
  // would show up as a difference.
  expect(outline(applyChartPartEdit(plain, edit))).toBe(outline(applyChartPartEdit(usual, edit)));
});
