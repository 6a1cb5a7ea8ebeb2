/*
 * Tests the chart readers through a full read of a small document. The helpers write chart XML as
 * text, readChart places it in a package as a related part, and the table compares the chart of
 * the first block. A last test shows one part twice to check the limit on series and the shared
 * result.
 */
import { expect, test } from "vitest";
import { drawing, p, read } from "../testing.ts";

const c = (name: string, ...content: string[]) => `<c:${name}>${content.join("")}</c:${name}>`;
const set = (name: string, value: string | number) => `<c:${name} val="${value}"/>`;
/**
 * The keys become the idx values, so a record can leave gaps: { 0: 1, 2: "x" } writes no point 1.
 * An array counts from 0.
 */
const points = (values: Record<number, string | number>) =>
  Object.entries(values)
    .map(([idx, v]) => `<c:pt idx="${idx}">${c("v", `${v}`)}</c:pt>`)
    .join("");
const source = (name: string, values: Record<number, string | number>, more = "") =>
  c(name, c("numRef", c("numCache", more, points(values))));
/**
 * The value at the end is needed: a series without values is dropped, and a chart without series
 * is not read at all.
 */
const series = (...content: string[]) => c("ser", ...content, source("val", [1]));
const chart = (kind: string, content: string, title = "", style = "") =>
  c("chartSpace", style, c("chart", title, c("plotArea", c(kind, content))));
const fill = (modifiers: string) =>
  c("spPr", `<a:solidFill><a:schemeClr val="accent1">${modifiers}</a:schemeClr></a:solidFill>`);
/**
 * Day 45000 is 3/15/2023. Day 90000 lies beyond the last day that the reader takes for a date, so
 * it stays a number under any format.
 */
const dated = (format: string) =>
  chart("lineChart", series(source("cat", [45_000, 90_000], c("formatCode", format))));
/**
 * The only label has idx 1, so the expected categories begin with an empty one.
 */
const extended = `<cx:chartSpace><cx:chartData><cx:data id="0"><cx:strDim><cx:lvl><cx:pt idx="1">b</cx:pt></cx:lvl></cx:strDim><cx:numDim><cx:lvl><cx:pt idx="0">5</cx:pt></cx:lvl></cx:numDim></cx:data></cx:chartData><cx:chart><cx:plotArea><cx:plotAreaRegion><cx:series layoutId="waterfall"><cx:dataId val="0"/></cx:series></cx:plotAreaRegion></cx:plotArea></cx:chart></cx:chartSpace>`;

const readChart = (part: string) =>
  read(p(drawing('<c:chart r:id="c"/>')), { "word/c.xml": part }, ["c", "chart", "c.xml"]);

// biome-ignore format: a table
test.each([
  ["bars", chart("barChart", set("barDir", "bar") + set("grouping", "stacked") + series()), { kind: "bar", horizontal: true, grouping: "stacked", widthPx: 100 }],
  ["missing points", chart("radarChart", c("ser", source("val", { 0: 1, 2: "x", 3: 4 }, set("ptCount", 5)))), { kind: "other", series: [{ values: [1, null, null, 4, null] }] }],
  ["a forged index", chart("pieChart", c("ser", source("val", { 0: 1, 2000000000: 2 }))), { series: [{ values: [1] }] }],
  ["dates", dated("m/d/yyyy"), { categories: ["3/15/2023", "90000"] }],
  ["a colour in a format is no date", dated("#,##0;[Red]-#,##0"), { categories: ["45000", "90000"] }],
  ["scattered points", chart("scatterChart", set("scatterStyle", "lineMarker") + series(source("xVal", [1.234567]))), { markers: true, categories: ["1.2346"], series: [{ line: true, xValues: [1.234567] }] }],
  ["the name of the only series", chart("pieChart", series(c("tx", c("v", "Sales"))), c("title")), { title: "Sales" }],
  ["colours", chart("pieChart", series(fill('<a:lumMod val="75000"/>'), c("dPt", set("idx", 1), fill('<a:lumMod val="60000"/><a:lumOff val="40000"/>')))), { series: [{ color: "2F5597", pointColors: [null, "8FAADC"] }] }],
  ["a style", chart("pieChart", series(), "", set("style", 135)), { palette: ["4472C4", "8FAADC", "335693", "C7D5ED", "223962", "698ED0"] }],
  ["a newer kind", extended, { kind: "bar", categories: ["", "b"], series: [{ values: [5] }] }],
])("a chart: %s", async (_, part, expected) => {
  const { blocks, extras } = await readChart(part);
  // Only the fields named in a row are compared.
  expect(blocks[0]?.chartDisplay).toMatchObject(expected);
  // The source text is kept for classic charts but not for the newer kind.
  expect(extras.chartParts.get("word/c.xml")).toBe(part === extended ? undefined : part);
});

test("a chart that is shown many times is read once", async () => {
  const body = p(drawing('<c:chart r:id="c"/>')).repeat(2);
  const { blocks } = await read(body, { "word/c.xml": chart("pieChart", series().repeat(300)) }, [
    "c",
    "chart",
    "c.xml",
  ]);
  expect(blocks[0]?.chartDisplay?.series).toHaveLength(255);
  // The lists are compared by identity, not the charts: each drawing gets a chart object of its
  // own, with its own size.
  expect(blocks[1]?.chartDisplay?.series).toBe(blocks[0]?.chartDisplay?.series);
});
