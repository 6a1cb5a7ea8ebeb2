/*
 * Lays out small chart models in a box of 400 by 300 and checks the primitives that come back:
 * bars, lines, labels, wedges and paths. `layOut` builds a model and runs it, and helpers such as
 * `texts`, `labelled` and `rects` reduce the result to what a test compares. Many expected pixels
 * can be worked out by hand because `filling` stretches the plot over the whole box with a value
 * axis from 0 to 10. Text widths come from `evenMetrics`, not from a real font. The first tables
 * test scales and number formats directly.
 */
import { describe, expect, test } from "vitest";
import type { ChartModel, ChartSeries } from "../../model/index.ts";
import { chart, evenMetrics, series } from "../../testing/models.ts";
import type { ChartPrimitives } from "../scene/index.ts";
import { niceAxisScale } from "./axis-scale.ts";
import { layoutChart } from "./index.ts";
import { formatWithNumFmt } from "./number-text.ts";

const tryLayOut = (model: ChartModel) =>
  layoutChart(model, { w: 400, h: 300 }, { widthPx: 1280, heightPx: 720, scale: 1 }, evenMetrics);
/**
 * The cast drops the undefined that charts without values give; tests that expect it must call
 * `tryLayOut`.
 */
const layOut = (...args: Parameters<typeof chart>) => tryLayOut(chart(...args)) as ChartPrimitives;
const texts = ({ labels }: ChartPrimitives) => labels.map(({ text }) => text);
const labelled = ({ labels }: ChartPrimitives, text: string) =>
  labels.find(label => label.text === text);
/**
 * Rounded, so the expected rectangles can be written as whole pixels.
 */
const rects = ({ bars }: ChartPrimitives) =>
  bars.map(({ x, y, w, h }) => [x, y, w, h].map(Math.round));

/** The plot fills the box, and a value of 1 is 30 pixels high. */
const filling = { plotLayout: { x: 0, y: 0, w: 1, h: 1 }, valAxis: { min: 0, max: 10 } };
const view = {
  rotX: 15,
  rotY: 20,
  depthPct: 100,
  gapDepthPct: 150,
  rAngAx: false,
  serAxLabels: true,
};

// Expected are the first tick, the last tick and their count. A major unit of 0.1 would need
// hundreds of steps and is passed over, while a unit of 3 wins over `maxTicks`: 0 to 93 has 32
// ticks. With a fixed range of 3 to 100 the ticks end at 93, as 103 would lie outside. At 2 ** 54,
// adding 1 no longer changes a number, so this row guards against a loop that never advances.
test.each([
  [0, 87, {}, {}, [0, 100, 11]],
  [0, 87, {}, { roughSteps: true }, [0, 100, 6]],
  [0, 87, {}, { noHeadroom: true }, [0, 90, 10]],
  [0, 87, {}, { maxTicks: 3 }, [0, 100, 3]],
  [0, 87, {}, { majorUnit: 0.1 }, [0, 100, 11]],
  [0, 87, {}, { majorUnit: 3, maxTicks: 3 }, [0, 93, 32]],
  [-30, 50, {}, {}, [-40, 60, 11]],
  [-8, 0, {}, {}, [-9, 0, 10]],
  [0, 0, {}, {}, [0, 1.2, 7]],
  [0, 1, { min: 3, max: 100 }, {}, [3, 93, 10]],
  [0, 1, { min: 2 ** 54, max: 2 ** 54 }, {}, [2 ** 54, 2 ** 54, 1]],
])("values from %d to %d on an axis %j with %j", (min, max, axis, options, expected) => {
  const { ticks } = niceAxisScale({ min, max }, axis, options);
  expect([ticks[0], ticks.at(-1), ticks.length]).toEqual(expected);
});

// Halves round away from zero, as 1234.5 and -2.25 show. The negative section's brackets and the
// quoted currency sign do not appear in the results, and the tail of 0.1 + 0.2 is gone.
test.each([
  [undefined, 0.1 + 0.2, "0.3"],
  [undefined, -2000, "-2,000"],
  ["0", 1234.5, "1235"],
  ["#,##0.00", -1234.5, "-1,234.50"],
  ["0%", 0.256, "26%"],
  ["0.0;(0.0)", -2.25, "-2.3"],
  [`"$"#,##0.00`, 1234.5, "1,234.50"],
  ["0.###", 2.5, "2.5"],
])("format %s writes %d as %s", (code, value, text) =>
  expect(formatWithNumFmt(value, code)).toBe(text),
);

// The title is set in each case to show that it does not count as content by itself.
test.each<[ChartModel["kind"], Partial<ChartModel>]>([
  ["bar", {}],
  ["bar", { barDir: "bar" }],
  ["bar", { bar3D: view }],
  ["area", { area3D: view }],
  ["pie", {}],
  ["scatter", {}],
  ["radar", {}],
  ["funnel", {}],
  ["sunburst", {}],
])("a %s chart %j without values has nothing to show", (kind, more) => {
  expect(
    tryLayOut(chart(kind, [series([null, null, null])], { title: "T", ...more })),
  ).toBeUndefined();
});

test.each<[Partial<ChartModel>]>([[{ grouping: "stacked" }], [{ barDir: "bar" }]])(
  "bars %j end where a fixed axis does",
  more => {
    const barsOf = (value: number) =>
      rects(layOut("bar", [series([value])], { valAxis: { min: 5, max: 10 }, ...more }));
    // On an axis that ends at 10, a bar of 40 must look just like a bar of 10.
    expect(barsOf(40)).toEqual(barsOf(10));
    const [x = 0, y = 0, w = 0, h = 0] = barsOf(40)[0] ?? [];
    expect(x + w <= 400 && y + h <= 300).toBe(true);
  },
);

test.each(["line", "scatter"] as const)("a %s chart shows nothing beyond a fixed axis", kind => {
  const drawnWith = (value: number) =>
    layOut(kind, [series([6, value, 10], { marker: true })], {
      valAxis: { min: 5, max: 10 },
      title: "Marks",
    });
  expect(drawnWith(7).polylines[0]?.clip).toBeUndefined();
  const { markers, polylines } = drawnWith(40);
  // Of three points the one at 40 has no marker, so `markers[1]` belongs to the value 10. That is
  // the axis's maximum, and the clip must begin at its height.
  expect(markers).toHaveLength(2);
  expect(polylines[0]?.clip?.y).toBeCloseTo(markers[1]?.y ?? 0);
});

test.each(["bar", "line", "scatter"] as const)(
  "a %s chart has one colour for all its texts",
  kind => {
    // Axis numbers, category names, the title, the legend and data labels all go into the one set,
    // so a single text in another colour fails the test.
    const look = { textColor: "#FEFEFE", title: "Marks", legendPos: "b" };
    const { labels } = layOut(kind, [series([1, 2], { name: "5A", dataLabels: true })], look);
    expect(new Set(labels.map(({ color }) => color))).toEqual(new Set(["#FEFEFE"]));
  },
);

test.each(["line", "scatter"] as const)("a %s chart may show marks alone", kind => {
  const { markers, polylines } = layOut(kind, [series([1, 2], { marker: true, unjoined: true })]);
  expect([markers.length, polylines.length]).toEqual([2, 0]);
});

test("names of categories stand at zero, or under the plot where the chart says so", () => {
  const place = (tickLblLow?: true) =>
    labelled(
      layOut("bar", [series([-1, 1])], { categories: ["5A", "5B"], catAxis: { tickLblLow } }),
      "5A",
    )?.y ?? 0;
  // The scale has 0 between -1 and 1, well above the bottom of the 300 pixels; `tickLblLow` sends
  // the names down there.
  expect(place()).toBeLessThan(200);
  expect(place(true)).toBeGreaterThan(270);
});

test("the legend beside a scatter chart stays in its box", () => {
  const drawn = layOut("scatter", [series([1, 2], { name: "Class five" })], { legendPos: "r" });
  const { text = "", x = 400, fontSizePx = 0 } = labelled(drawn, "Class five") ?? {};
  const style = { fontFamily: "Calibri", fontSizePx, bold: false, italic: false };
  // The label's x is its left end, so adding its width gives the right end, which may not pass the
  // box's 400 pixels.
  expect(x + evenMetrics.measure(text, style)).toBeLessThanOrEqual(400);
});

describe("columns, lines and areas", () => {
  // Two categories make slots 200 wide. The null draws no bar, so three rectangles are expected in
  // each case below.
  const two = [series([1, 2]), series([3, null])];
  // Rectangles are x, y, width and height. A gap of 200% splits the slot into two bars and two bar
  // widths of gap, 50 each; fully overlapped bars are 200 / 2.5 = 80 wide. Clustered bars come
  // series by series, stacked ones category by category. In percent, 1 of 1 + 3 is a quarter of
  // 300, so 75 high, and the lone 2 fills the plot. On reversed axes the first category is at the
  // right and bars hang from the top.
  test.each<[string, Partial<ChartModel>, number[][]]>([
    [
      "side by side",
      { gapWidthPct: 200 },
      [
        [50, 270, 50, 30],
        [250, 240, 50, 60],
        [100, 210, 50, 90],
      ],
    ],
    [
      "overlapping",
      { overlapPct: 100 },
      [
        [60, 270, 80, 30],
        [260, 240, 80, 60],
        [60, 210, 80, 90],
      ],
    ],
    [
      "stacked",
      { grouping: "stacked" },
      [
        [60, 270, 80, 30],
        [60, 180, 80, 90],
        [260, 240, 80, 60],
      ],
    ],
    [
      "in percent",
      { grouping: "percentStacked", valAxis: {} },
      [
        [60, 225, 80, 75],
        [60, 0, 80, 225],
        [260, 0, 80, 300],
      ],
    ],
    [
      "on reversed axes",
      { overlapPct: 100, catAxis: { reversed: true }, valAxis: { max: 10, reversed: true } },
      [
        [260, 0, 80, 30],
        [60, 0, 80, 60],
        [260, 0, 80, 90],
      ],
    ],
  ])("%s", (_, more, expected) =>
    expect(rects(layOut("bar", two, { ...filling, ...more }))).toEqual(expected),
  );

  const asLine = { plotKind: "line" } as const;
  // Points are x and y in turn, at the slot centres 100 and 300. Stacked on 1 and 2, the values 3
  // and 4 reach 4 and 6, so y is 180 and 120. The unstacked line has 210 and 180. The area adds
  // its lower edge from right to left. On a secondary scale ending at 4, the same values lie at 75
  // and 0.
  test.each<[string, ChartModel["kind"], Partial<ChartSeries>, number[]]>([
    ["a line chart stacks its lines", "line", {}, [100, 180, 300, 120]],
    ["a line over stacked columns stays as it is", "bar", asLine, [100, 210, 300, 180]],
    ["an area lies on the one before", "area", {}, [100, 180, 300, 120, 300, 240, 100, 270]],
    [
      "a secondary line has its own scale",
      "bar",
      { ...asLine, secondaryAxis: true },
      [100, 75, 300, 0],
    ],
  ])("%s", (_, kind, more, points) => {
    const drawn = layOut(kind, [series([1, 2]), series([3, 4], more)], {
      ...filling,
      grouping: "stacked",
      valAxis2: { max: 4 },
    });
    expect(drawn.polylines.at(-1)?.points.map(Math.round)).toEqual(points);
  });

  test("labels of percent columns keep their own values", () => {
    const drawn = layOut("bar", [series([1], { dataLabels: true, name: "S" }), series([3])], {
      grouping: "percentStacked",
      dataLabelSerName: true,
    });
    // The label says 1, though the column is drawn as 25%. The slice also fixes the order: axis
    // numbers, category names, then data labels.
    expect(texts(drawn).slice(-3)).toEqual(["100%", "A", "S, 1"]);
  });

  test("category names stand at the zero line, wrap where they can, and turn where they cannot", () => {
    const signed = layOut("bar", [series([-5, 10])]);
    // The first axis line is the category axis, here at zero; the name starts 0.75 of its font
    // size below it.
    expect(labelled(signed, "A")?.y).toBeCloseTo((signed.axisLines[0]?.y1 ?? 0) + 10);
    const named = (name: string) =>
      layOut("bar", [series([1, 2, 3, 4])], { categories: [name, "b", "c", "d"] });
    expect(texts(named("a rather long name"))).toContain("long name");
    // The long name alone forces the turn, but it applies to the short names too.
    expect(labelled(named("unbreakably-long-category"), "b")?.rotationDeg).toBe(-45);
  });

  test("minor gridlines skip the major ones", () => {
    const valAxis = { min: 0, max: 20, majorUnit: 10, minorGridColor: "#111111" };
    const { gridLines } = layOut("line", [series([1])], { ...filling, valAxis });
    expect(gridLines.map(({ y1 }) => Math.round(y1))).toEqual([
      270, 240, 210, 180, 120, 90, 60, 30,
    ]);
  });

  test("stock boxes need an opening price and are white where the price rose", () => {
    // One series per price, in the order open, high, low, close, with two days in each. The first
    // day goes from 3 to 5 and is white, the second from 4 to 3 and is dark.
    const prices = [
      [3, 4],
      [6, 7],
      [1, 2],
      [5, 3],
    ].map(values => series(values, { fromStock: true }));
    const fills = (all: ChartSeries[]) =>
      layOut("line", all, { stock: { hiLowLines: true, upDownBars: true } }).polylines.map(
        ({ fill }) => fill,
      );
    // Dropping the first series leaves three and no opening price. The empty list also shows that
    // stock series draw no lines of their own among the polylines.
    expect([fills(prices), fills(prices.slice(1))]).toEqual([["#FFFFFF", "#404040"], []]);
  });

  test("the legend stays inside the box and clear of the secondary axis's title", () => {
    const all = [series([1], { name: "Bars" }), series([9], { ...asLine, secondaryAxis: true })];
    const drawn = layOut("bar", all, {
      legendPos: "r",
      legendLayout: { x: 1.2, xMode: "edge" },
      valAxis2: { title: "T" },
    });
    expect((labelled(drawn, "Bars")?.x ?? 0) + 26.67).toBeCloseTo(396, 1);
    expect(labelled(drawn, "T")?.x).toBeLessThan(drawn.swatches[0]?.x ?? 0);
  });

  test("a title moves the plot down, unless it lies over it", () => {
    // The second axis line is the value axis, and its first end is the top of the plot.
    const top = (more: Partial<ChartModel>) =>
      layOut("bar", [series([1])], more).axisLines[1]?.y1 ?? 0;
    expect(top({ title: "T", titlePt: 15 }) - top({})).toBeCloseTo(34);
    expect(top({ title: "T", titleOverlay: true })).toBe(top({}));
  });
});

describe("the other kinds", () => {
  // The values above 0 add up to 4, so 1 takes 90 degrees from the top, at -90, and 3 takes the
  // other 270. The last slice keeps the third colour although the second is not drawn. A hole of
  // 95% comes out as 0.9 of the radius.
  test("slices start at the top and skip what is not above 0; the legend keeps every category", () => {
    const drawn = layOut("pie", [series([1, -1, 3], { dataLabels: true })], {
      holePct: 95,
      pseudo3D: true,
      dataLabelsPct: true,
      legendPos: "r",
    });
    expect(drawn.wedges).toMatchObject([
      { startDeg: -90, sweepDeg: 90, color: "#4472C4" },
      { startDeg: 0, sweepDeg: 270, color: "#A5A5A5" },
    ]);
    expect(drawn.wedges?.map(({ innerR, outerR }) => innerR / outerR)[0]).toBeCloseTo(0.9);
    expect(texts(drawn)).toEqual(["25%", "75%", "A", "B", "C"]);
  });

  test("a tilted pie shows only the walls at its front, under the tops", () => {
    // The first slice covers the upper right quarter, whose rim faces away, so the single wall
    // belongs to the second slice. It comes first in the list because the tops must cover it.
    const { paths } = layOut("pie", [series([1, 3])], { pseudo3D: true });
    expect(paths?.map(({ fill }) => fill)).toEqual(["#ab5a23", "#4472C4", "#ED7D31"]);
  });

  test("lying bars begin at the bottom, and their legend at the last series", () => {
    const drawn = layOut("bar", [series([1, 1], { name: "x" }), series([1, 1], { name: "y" })], {
      barDir: "bar",
      legendPos: "r",
    });
    // Bars come series by series: both categories of "x", then those of "y". As y grows downward,
    // the first bar of "x" has the largest y and so lies lowest.
    const [firstA, firstB, secondA] = drawn.bars.map(({ y }) => y) as [number, number, number];
    expect([firstB < secondA, secondA < firstA, texts(drawn).slice(-2)]).toEqual([
      true,
      true,
      ["y", "x"],
    ]);
  });

  test("3D columns are drawn from the back, three faces each, and none for 0", () => {
    const { paths } = layOut("bar", [series([1, 0]), series([2, null])], { bar3D: view });
    // Two columns of three faces give six paths. Those of the second series come first, so the
    // first series is painted over them; the 0 and the null add none.
    expect(paths?.map(({ fill }) => fill)).toEqual([
      "#c26728",
      "#934e1e",
      "#ED7D31",
      "#385da1",
      "#2a477a",
      "#4472C4",
    ]);
  });

  test("piled 3D areas have one top, in the colour of the last", () => {
    const { paths } = layOut("area", [series([1, 1]), series([2, 2])], {
      area3D: view,
      grouping: "stacked",
    });
    // The first series has two faces and the last has three, since the area lying on the first one
    // hides its top.
    expect(paths?.map(({ fill }) => fill)).toEqual([
      "#4472C4",
      "#31528d",
      "#ED7D31",
      "#ab5a23",
      "#c26728",
    ]);
  });

  test("bubbles grow with their area, have no line, and none stands for 0", () => {
    const { markers, polylines } = layOut("scatter", [
      series([1, 2, 3], { bubbleSizes: [4, 1, 0] }),
    ]);
    // Four times the size means twice the radius, so sizes 4 and 1 give 1 and 0.5. The third
    // bubble, of size 0, is missing.
    expect([markers.map(({ r }) => r / (markers[0]?.r ?? 0)), polylines]).toEqual([[1, 0.5], []]);
  });

  test("a funnel leaves the row of a missing value empty", () => {
    const drawn = layOut("funnel", [series([100, null, 20])]);
    // 20 of 100 is a fifth of the width, 73 of 364, about the same centre. The gap from 101 to 200
    // is the row of the null, whose name is still written.
    expect(rects(drawn)).toEqual([
      [27, 12, 364, 89],
      [173, 200, 73, 89],
    ]);
    expect(texts(drawn)).toEqual(["A", "B", "C"]);
  });

  test("a sunburst sorts by size, colours by first mention, and hands colours outward", () => {
    // The second level is the inner ring. "A" holds 1 + 2 of 4, so it comes first with 270
    // degrees, though "B" is mentioned first and has the first colour. Within "A" the larger "b"
    // precedes "a", both in the parent's colour, and the empty name under "B" gets no wedge.
    const sunburst = {
      levels: [
        ["", "a", "b"],
        ["B", "A", "A"],
      ],
      sizes: [1, 1, 2],
    };
    const { wedges } = layOut("sunburst", [series([1])], { sunburst });
    expect(
      wedges?.map(({ startDeg, sweepDeg, color }) => `${startDeg} ${sweepDeg} ${color}`),
    ).toEqual(["-90 270 #ED7D31", "-90 180 #ED7D31", "90 90 #ED7D31", "180 90 #4472C4"]);
  });

  test("a radar's polygon joins the spokes that have a value", () => {
    const drawn = layOut("radar", [series([1, 2, null, 4, 5])], { radarStyle: "filled" });
    expect(drawn.polylines.at(-1)).toMatchObject({
      points: expect.objectContaining({ length: 8 }),
      fill: "rgba(68, 114, 196, 0.4)",
    });
  });
});
