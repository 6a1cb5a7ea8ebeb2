/*
 * Checks both chart readers by giving them small XML texts and comparing the models that come out.
 * Helpers build the XML from the inside out: points go into a cache, the cache into a series,
 * series into a plot, and chartOf wraps the plots into a chart space and parses it with one shared
 * theme. The tables list just those model keys that a case is about, and a refused chart shows as
 * undefined. No test changes shared state, so their order does not matter.
 */
import { expect, test } from "vitest";
import type { ChartModel, ChartSeries } from "../../model/index.ts";
import { only } from "../../testing/only.ts";
import { themeXml } from "../../testing/small-deck.ts";
import { parseTheme } from "../theme/theme.ts";
import { parseChartEx } from "./chart-ex.ts";
import { parseChartSpace } from "./chart-space.ts";
import { formatSerialDate } from "./data.ts";

const theme = parseTheme(themeXml());
const val = (name: string, value: string | number) => `<c:${name} val="${value}"/>`;
/**
 * The count is separate from the values, so a test can declare more points than it writes, or a
 * count that is no number.
 */
const points = (values: (string | number)[], count: string | number = values.length) =>
  val("ptCount", count) +
  values.map((value, i) => `<c:pt idx="${i}"><c:v>${value}</c:v></c:pt>`).join("");
const numbers = (source: string, cache: string) =>
  `<c:${source}><c:numRef><c:numCache>${cache}</c:numCache></c:numRef></c:${source}>`;
const strings = (source: string, cache: string) =>
  `<c:${source}><c:strRef><c:strCache>${cache}</c:strCache></c:strRef></c:${source}>`;
/**
 * Each series holds the values 1, 2 and 3; with an empty name no c:tx is written, so inner can
 * bring its own.
 */
const ser = (inner = "", name = "") =>
  `<c:ser>${name && strings("tx", points([name]))}${numbers("val", points([1, 2, 3]))}${inner}</c:ser>`;
const plot = (kind: string, inner = ser()) => `<c:${kind}Chart>${inner}</c:${kind}Chart>`;
const solid = (color: string) => `<a:solidFill><a:srgbClr val="${color}"/></a:solidFill>`;
const textOf = (attributes: string) =>
  `<c:txPr><a:p><a:pPr><a:defRPr ${attributes}/></a:pPr></a:p></c:txPr>`;

/** A list that is empty but for one place. */
function sparse<T>(place: number, value: T): T[] {
  const list: T[] = [];
  list[place] = value;
  return list;
}

/**
 * The cast hides that a refused chart is undefined, yet tests that expect a refusal still see it.
 * No budget is passed, so a refusal for too many points comes from a limit that holds without one.
 */
function chartOf(plots: string, { chart = "", space = "" } = {}): ChartModel {
  const xml = `<c:chartSpace>${space}<c:chart>${chart}<c:plotArea>${plots}</c:plotArea></c:chart></c:chartSpace>`;
  return parseChartSpace(xml, theme) as ChartModel;
}

// Several rows pin fallbacks: an overlap of "x" counts as 0, an unknown radar style becomes
// standard, a doughnut without a hole size gets 50, and 3-D bars without c:view3D are turned by 15
// and 20. The pie beside bars is written first yet loses to them, and none of its settings are
// read.
test.each<[string, string, Partial<ChartModel>]>([
  [
    "columns",
    plot("bar"),
    {
      kind: "bar",
      barDir: "col",
      gapWidthPct: 150,
      overlapPct: undefined,
      categories: ["", "", ""],
    },
  ],
  [
    "lying bars",
    plot("bar", ser() + val("barDir", "bar") + val("overlap", "x") + val("grouping", "stacked")),
    { barDir: "bar", overlapPct: 0, grouping: "stacked" },
  ],
  [
    "a pie beside bars",
    plot("pie") + plot("bar", ser("", "B")),
    { kind: "bar", holePct: undefined },
  ],
  [
    "a pie",
    plot("pie", ser() + val("varyColors", "0")),
    { kind: "pie", holePct: 0, varyColors: false },
  ],
  [
    "a doughnut",
    plot("doughnut", ser() + val("varyColors", "1") + val("firstSliceAng", 90)),
    { kind: "pie", holePct: 50, varyColors: undefined, firstSliceAngDeg: 90 },
  ],
  [
    "a radar",
    plot("radar", ser() + val("radarStyle", "x")),
    { kind: "radar", radarStyle: "standard" },
  ],
  [
    "shares",
    plot("stock", `${ser()}<c:hiLowLines/><c:upDownBars>${val("gapWidth", 7)}</c:upDownBars>`),
    { kind: "line", stock: { hiLowLines: true, upDownBars: true, gapWidthPct: 7 } },
  ],
  [
    "deep bars",
    `${plot("bar3D")}<c:serAx>${val("tickLblPos", "none")}</c:serAx>`,
    {
      kind: "bar",
      pseudo3D: true,
      rotXDeg: undefined,
      bar3D: {
        rotX: 15,
        rotY: 20,
        depthPct: 100,
        rAngAx: true,
        gapDepthPct: 150,
        serAxLabels: false,
      },
    },
  ],
])("reads %s", (_, plots, expected) => expect(only(chartOf(plots), expected)).toEqual(expected));

// The line is written first but comes out second, because bars are gathered before lines. Each
// axis has its own id as maximum, so 8 and 9 tell which became valAxis and which valAxis2. The
// line names axis 9, the one on the right, and so is marked secondary.
test("bars and lines share a chart, with an axis for each", () => {
  const axis = (id: number, side: string) =>
    `<c:valAx>${val("axId", id)}${val("axPos", side)}${val("numFmt", "")}<c:scaling>${val("max", id)}</c:scaling></c:valAx>`;
  const chart = chartOf(
    plot("line", ser() + val("axId", 1) + val("axId", 9)) +
      plot("bar", ser() + val("axId", 8)) +
      axis(9, "r") +
      axis(8, "l"),
  );
  expect(chart.series.map(({ plotKind, secondaryAxis }) => [plotKind, secondaryAxis])).toEqual([
    ["bar", undefined],
    ["line", true],
  ]);
  expect([chart.kind, chart.valAxis?.max, chart.valAxis2?.max]).toEqual(["bar", 8, 9]);
});

/**
 * The fill is fixed at 111111 and the outline comes from the caller, so the colour in a result
 * tells which of the two was read.
 */
const line = (inner: string, attributes = "") =>
  `<c:spPr>${solid("111111")}<a:ln ${attributes}>${inner}</a:ln></c:spPr>`;
/**
 * Three points are declared and two written, so the third expected label is an empty text for the
 * gap.
 */
const range = `<c:extLst><c:ext><c15:datalabelsRange><c15:dlblRangeCache>${points(["a", ""], 3)}</c15:dlblRangeCache></c15:datalabelsRange></c:ext></c:extLst>`;
const showRange = `<c:dLbls><c:extLst><c:ext><c15:showDataLabelsRange val="1"/></c:ext></c:extLst></c:dLbls>`;

// Lines take the outline's colour, bars the fill's. A width of 25400 EMU is 2 points, at 12700
// each. Under a noFill outline the marks remain in the marker's colour, and a noFill bar becomes
// fully transparent. In the pie an explosion of 0 is kept, while the point at 4e9 is dropped, or
// the lists would be longer than 3.
test.each<[string, string, string, Partial<ChartSeries>]>([
  [
    "plain line",
    "line",
    line(solid("222222"), `w="25400"`),
    { color: "#222222", lineWidthPt: 2, marker: false, smooth: undefined, dataLabels: false },
  ],
  ["bars", "bar", line(solid("222222")), { color: "#111111", marker: undefined }],
  [
    "line with markers",
    "line",
    `<c:marker>${val("symbol", "circle")}</c:marker>${val("smooth", 1)}`,
    { marker: true, smooth: true },
  ],
  [
    "marks that no line joins",
    "line",
    `${line("<a:noFill/>")}<c:marker><c:spPr>${solid("333333")}</c:spPr></c:marker>`,
    { color: "#333333", marker: true, unjoined: true },
  ],
  ["bars that only lift others", "bar", "<c:spPr><a:noFill/></c:spPr>", { color: "#FFFFFF00" }],
  ["shares", "stock", "", { fromStock: true, marker: true }],
  [
    "points",
    "pie",
    `<c:dPt>${val("idx", 2)}${val("explosion", 0)}<c:spPr>${solid("333333")}</c:spPr></c:dPt><c:dPt>${val("idx", 4e9)}<c:spPr>${solid("333333")}</c:spPr></c:dPt>`,
    { pointColors: sparse(2, "#333333"), pointExplosionPct: sparse(2, 0) },
  ],
  ["labels from cells", "bar", range + showRange, { pointLabels: ["a", "", ""] }],
  ["labels from cells that do not show", "bar", range, { pointLabels: undefined }],
])("a series: %s", (_, kind, inner, expected) => {
  const [series] = chartOf(plot(kind, ser(inner))).series;
  expect(only(series as ChartSeries, expected)).toEqual(expected);
});

test("missing points are empty, and a forged number of points does not fill the memory", () => {
  // Points come out of order and with gaps: the blanks around 4 do no harm, while "x" and the
  // absent places become null.
  const sparse = `${val("ptCount", 5)}<c:pt idx="3"><c:v> 4 </c:v></c:pt><c:pt idx="0"><c:v>x</c:v></c:pt>`;
  const valuesOf = (cache: string) =>
    chartOf(plot("bar", `<c:ser>${numbers("val", cache)}</c:ser>`))?.series[0]?.values;
  expect(valuesOf(sparse)).toEqual([null, null, null, 4, null]);
  // An unreadable count gives way to the number of points written, here 1, while 4e9 is cut to the
  // limit.
  expect(valuesOf(points([1], "many"))).toEqual([1]);
  expect(valuesOf(points([1], 4e9))).toHaveLength(1_048_576);
  // Without a count the list is as long as the two written points, so the huge index falls outside
  // and place 1 stays null.
  expect(
    valuesOf(`<c:pt idx="4000000000"><c:v>1</c:v></c:pt><c:pt idx="0"><c:v>2</c:v></c:pt>`),
  ).toEqual([2, null]);
  // One such series would just be cut to the limit, but a thousand add up, so the chart is refused
  // as a whole.
  const forged = ser(numbers("cat", points([1], 4e9)));
  expect(chartOf(plot("bar", forged.repeat(1000)))).toBeUndefined();
});

// Day 45000 is Wednesday, 15 March 2023. Quoted and escaped text is kept, while the bracketed
// locale, the part after the semicolon and the time of day are left out. The format [mm]:ss counts
// elapsed time and is no date, so the number stays, as it does with 0.0 and General.
test.each([
  ["m/d/yyyy", "3/15/2023"],
  ["d\\-mmm\\-yy", "15-Mar-23"],
  ["[$-409]d-mmm-yy;@", "15-Mar-23"],
  [`mmmm "of" yyyy`, "March of 2023"],
  ["yyyy-mm-dd h:mm", "2023-03-15"],
  ["[$-F800]dddd\\,\\ mmmm\\ dd", "Wednesday, March 15"],
  [`"ngày" d "tháng" m`, "ngày 15 tháng 3"],
  ["[mm]:ss", "45000"],
  ["0.0", "45000"],
  ["General", "45000"],
])("categories in the format %s", (format, label) => {
  const cat = numbers("cat", `<c:formatCode>${format}</c:formatCode>${points([45_000])}`);
  expect(chartOf(plot("bar", ser(cat))).categories).toEqual([label]);
});

test("a date that no calendar has stays a number", () => {
  // So many days lie far beyond the range of a JavaScript Date, so the number's own text comes
  // back.
  expect(formatSerialDate(1e300, "yyyy")).toBe("1e+300");
});

test("names and labels may be written into the chart itself", () => {
  const literals = `<c:tx><c:v>North</c:v></c:tx><c:cat><c:strLit>${points(["x", "y"])}</c:strLit></c:cat>`;
  expect(chartOf(plot("bar", ser(literals)))).toMatchObject({
    categories: ["x", "y"],
    series: [{ name: "North" }],
  });
});

// The inner level is written first and gives the categories. The outer one lists B before A, so
// the result shows groups ordered by start. The first series has no categories, which checks that
// the next one is asked.
test("categories may have an outer level", () => {
  const level = (inner: string) => `<c:lvl>${inner}</c:lvl>`;
  const outer = `<c:pt idx="2"><c:v>B</c:v></c:pt><c:pt idx="0"><c:v>A</c:v></c:pt>`;
  const cat = `<c:cat><c:multiLvlStrRef><c:multiLvlStrCache>${level(points(["x", "y", "z"]))}${level(outer)}</c:multiLvlStrCache></c:multiLvlStrRef></c:cat>`;
  expect(chartOf(plot("bar", ser() + ser(cat)))).toMatchObject({
    categories: ["x", "y", "z"],
    categoryGroups: [
      { label: "A", start: 0 },
      { label: "B", start: 2 },
    ],
  });
});

test.each([
  [3, ["", "", ""], ["#31579B", "#698ED0", "#F3F6FB"]],
  [3, [""], ["#4472C4"]],
  [2, [""], [undefined]],
  [3, ["", solid("FF0000")], [undefined, "#FF0000"]],
])("chart style %d colours series that have no colours", (style, fills, colors) => {
  const series = fills.map(fill => ser(`<c:spPr>${fill}</c:spPr>`)).join("");
  const older = `<mc:AlternateContent><mc:Fallback>${val("style", style)}</mc:Fallback></mc:AlternateContent>`;
  for (const space of [val("style", style), older])
    expect(chartOf(plot("bar", series), { space }).series.map(({ color }) => color)).toEqual(
      colors,
    );
});

/**
 * The text goes in unescaped, so a case can close the run and paragraph and open new ones. The
 * size of 14 points stands beside the text, apart from what the run says.
 */
const rich = (text: string, run = "") =>
  `<c:title><c:tx><c:rich><a:p><a:r>${run}<a:t>${text}</a:t></a:r></a:p></c:rich></c:tx>${textOf(`sz="1400"`)}</c:title>`;

// In the first row the size beside the text wins over the run's 2000, while the run's bold and
// italic count. A line break, and paragraphs with an empty one between them, each come out as a
// single space. An empty title takes the name of a sole series, but a blank written one gives no
// title.
test.each<[string, string, string, Partial<ChartModel>]>([
  [
    "written",
    rich("Sales", `<a:rPr b="0" i="1" sz="2000"/>`),
    ser(),
    { title: "Sales", titlePt: 14, titleBold: false, titleItalic: true },
  ],
  [
    "written in lines",
    rich("Sales</a:t></a:r><a:br/><a:r><a:t>of</a:t></a:r></a:p><a:p/><a:p><a:r><a:t>2026"),
    ser(),
    { title: "Sales of 2026" },
  ],
  [
    "the only series' name",
    "<c:title/>",
    ser("", "North"),
    { title: "North", titleBold: undefined },
  ],
  ["automatic", "<c:title/>", ser("", "North") + ser("", "South"), { title: "Chart Title" }],
  ["blank", rich(" "), ser("", "North"), { title: undefined }],
  [
    "switched off",
    `<c:title/>${val("autoTitleDeleted", 1)}`,
    ser("", "North"),
    { title: undefined },
  ],
  ["missing", "", ser("", "North"), { title: undefined }],
])("the title is %s", (_, title, series, expected) => {
  expect(only(chartOf(plot("bar", series), { chart: title }), expected)).toEqual(expected);
});

// Sizes are in hundredths of a point, so 900 is 9 points. In the last row an extreme baseline
// shift makes the legend count as absent.
test.each<[string, string, Partial<ChartModel>]>([
  ["bare", "", { legendPos: "r", legendOverlay: true }],
  [
    "placed",
    val("legendPos", "b") +
      textOf(`sz="900" b="1"`) +
      `<c:layout><c:manualLayout>${val("xMode", "edge")}${val("x", 0.5)}</c:manualLayout></c:layout>`,
    {
      legendPos: "b",
      legendOverlay: undefined,
      legendPt: 9,
      legendBold: true,
      legendLayout: { x: 0.5, xMode: "edge" },
    },
  ],
  ["moved out of sight", textOf(`baseline="-2147483648"`), { legendPos: undefined }],
])("a legend: %s", (_, inner, expected) => {
  const chart = chartOf(plot("bar"), { chart: `<c:legend>${inner}</c:legend>` });
  expect(only(chart, expected)).toEqual(expected);
});

// The plot's own labels come first but show nothing, so the first series decides what is shown.
// The second shows nothing either, yet its format, size and weight are used. In the last chart,
// delete outweighs showVal.
test("the first labels that show decide, the others lend their format", () => {
  const labels = (inner: string) => `<c:dLbls>${inner}</c:dLbls>`;
  const sized = labels(`<c:numFmt formatCode="0.0"/>${textOf(`sz="800" b="1"`)}`);
  const chart = chartOf(
    plot(
      "pie",
      labels(val("showVal", 0)) +
        ser(labels(val("showPercent", 1) + val("showCatName", 1))) +
        ser(sized),
    ),
  );
  const expected = {
    dataLabels: true,
    dataLabelsPct: true,
    dataLabelCatName: true,
    dataLabelNoValue: undefined,
    dataLabelFmt: "0.0",
    dataLabelPt: 8,
    dataLabelBold: true,
  } as const;
  expect(only(chart, expected)).toEqual(expected);
  expect(chart.series.map(({ dataLabels }) => dataLabels)).toEqual([true, false]);
  expect(
    chartOf(plot("pie", ser(labels(val("delete", 1) + val("showVal", 1))))),
  ).not.toHaveProperty("dataLabels");
});

// Rotation is in 60000ths of a degree, so -5400000 is -90. The deleted category axis is passed
// over for the date axis, and a minimum of "x" and a major unit of 0 leave no trace.
test("axes are read with their lines, labels and titles", () => {
  const axis = (name: string, inner: string) => `<c:${name}>${inner}</c:${name}>`;
  const text = `<c:txPr><a:bodyPr rot="-5400000"/><a:p><a:pPr><a:defRPr sz="1000" b="1"/></a:pPr></a:p></c:txPr>`;
  const chart = chartOf(
    plot("bar") +
      axis("catAx", val("delete", 1)) +
      axis("dateAx", text + val("tickLblSkip", 1)) +
      axis(
        "valAx",
        `<c:majorGridlines/><c:minorGridlines>${line(solid("00FF00"), `w="5"`)}</c:minorGridlines><c:scaling>${val("min", "x")}${val("max", "1.5")}${val("orientation", "maxMin")}</c:scaling>${val("majorUnit", 0)}<c:numFmt formatCode="0%"/>${rich("EUR")}`,
      ),
  );
  expect(chart.catAxis).toEqual({
    labelRotDeg: -90,
    labelSizePt: 10,
    labelBold: true,
    isDate: true,
  });
  expect(chart.valAxis).toEqual({
    gridColor: "#E6E6E6",
    gridColorAuto: true,
    minorGridColor: "#00FF00",
    minorGridWidthEmu: 5,
    max: 1.5,
    reversed: true,
    numFmt: "0%",
    title: "EUR",
    titleSizePt: 14,
  });
});

// Both axes are c:valAx, so their side tells them apart: the bottom one becomes catAxis with
// maximum 2, the left one valAxis with 1.
test("a scatter chart has two value axes and numbers for both", () => {
  const series = `<c:ser>${numbers("xVal", points([1, 2]))}${numbers("yVal", points([3, 4]))}${numbers("bubbleSize", points([5]))}</c:ser>`;
  const axis = (side: string, max: number) =>
    `<c:valAx>${val("axPos", side)}<c:scaling>${val("max", max)}</c:scaling></c:valAx>`;
  expect(
    chartOf(plot("bubble", series + val("bubbleScale", 50)) + axis("l", 1) + axis("b", 2)),
  ).toMatchObject({
    kind: "scatter",
    bubbleScale: 50,
    series: [{ values: [3, 4], xValues: [1, 2], bubbleSizes: [5] }],
    catAxis: { max: 2 },
    valAxis: { max: 1 },
  });
});

// The place counts when the layout's target is inner and is left out when no target is written. An
// outline without a width gets 9525 EMU, three quarters of a point, and a noFill outline gives no
// border.
test("the plot's place, fills and borders", () => {
  const edge = ["x", "y", "w", "h"].map((side, i) => val(side, (i + 1) / 10)).join("");
  const layout = (target: string) =>
    `<c:layout><c:manualLayout>${target}${edge}</c:manualLayout></c:layout>`;
  const chart = chartOf(
    `${layout(val("layoutTarget", "inner"))}${plot("bar")}${line(solid("222222"))}`,
    { space: line("<a:noFill/>") },
  );
  expect(chart.plotLayout).toEqual({ x: 0.1, y: 0.2, w: 0.3, h: 0.4 });
  expect(chart.plotFill).toEqual({ type: "solid", color: "#111111" });
  expect(chart.plotBorder).toEqual({ color: "#222222", widthEmu: 9525 });
  expect(chart).not.toHaveProperty("border");
  expect(chartOf(layout("") + plot("bar"))).not.toHaveProperty("plotLayout");
});

// Mapping tx1 to the dark dk1 leaves the text colour unset; mapping it to the light lt1 makes it
// white.
test("on dark slides a chart's texts are light", () => {
  const xml = `<c:chartSpace><c:chart><c:plotArea>${plot("bar")}</c:plotArea></c:chart></c:chartSpace>`;
  const colorOn = (tx1: string) => parseChartSpace(xml, { ...theme, clrMap: { tx1 } })?.textColor;
  expect([colorOn("dk1"), colorOn("lt1")]).toEqual([undefined, "#FFFFFF"]);
});

test.each([
  ["no plot that is drawn", plot("surface")],
  ["no values", plot("bar", "<c:ser/>")],
])("a chart with %s is left alone", (_, plots) => expect(chartOf(plots)).toBeUndefined());

/**
 * The empty block with id 1 stands before the full one with id 0, so simply taking the first would
 * give no chart. The label at 9 lies beyond the count of 2, and the sizes have no point at 0.
 */
const extended = (layout: string, series = "", rest = "") =>
  `<cx:chartSpace><cx:chartData><cx:data id="1"/><cx:data id="0"><cx:strDim><cx:lvl ptCount="2"><cx:pt idx="0">A</cx:pt><cx:pt idx="9">B</cx:pt></cx:lvl></cx:strDim>` +
  `<cx:numDim><cx:lvl ptCount="2"><cx:pt idx="1">5</cx:pt></cx:lvl></cx:numDim></cx:data></cx:chartData><cx:chart><cx:title/><cx:plotArea>` +
  `<cx:plotAreaRegion><cx:series layoutId="${layout}">${series}</cx:series></cx:plotAreaRegion>${rest}</cx:plotArea></cx:chart></cx:chartSpace>`;

test("funnels and sunbursts are read, other extended charts left alone", () => {
  const gap = `<cx:axis><cx:catScaling gapWidth="0.5"/></cx:axis>`;
  expect(parseChartEx(extended("funnel", "", gap), theme)).toMatchObject({
    kind: "funnel",
    categories: ["A", ""],
    series: [{ values: [null, 5] }],
    title: "Chart Title",
    gapWidthPct: 50,
  });
  const point = `<cx:dataPt idx="1"><cx:spPr>${solid("FF0000")}</cx:spPr></cx:dataPt>`;
  expect(parseChartEx(extended("sunburst", point), theme)?.sunburst).toEqual({
    levels: [["A", ""]],
    sizes: [null, 5],
    pointColors: sparse(1, "#FF0000"),
  });
  expect(parseChartEx(extended("waterfall"), theme)).toBeUndefined();
  // A known kind is not enough: block 1 holds no sizes, so this funnel is refused too.
  expect(parseChartEx(extended("funnel", `<cx:dataId val="1"/>`), theme)).toBeUndefined();
});

// The axis format 0% serves for clustered bars. With percentStacked the values' own format is used
// instead, and General then gives no format at all.
test.each([
  ["clustered", "General", "0%"],
  ["percentStacked", "General", undefined],
  ["percentStacked", "0.0", "0.0"],
])("labels of %s bars with %s values under an axis in percent: %s", (grouping, code, format) => {
  const values = numbers("val", `<c:formatCode>${code}</c:formatCode>${points([26])}`);
  const series = `<c:ser><c:dLbls>${val("showVal", 1)}</c:dLbls>${values}</c:ser>`;
  const axis = `<c:valAx><c:numFmt formatCode="0%"/></c:valAx>`;
  expect(chartOf(plot("bar", val("grouping", grouping) + series) + axis).dataLabelFmt).toBe(format);
});
