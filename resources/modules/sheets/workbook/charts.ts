/** The charts of a sheet: their data as the cells hold it now, new ones, and changes of their look. */
import { isDateFormat } from "numfmt";
import type { ChartMeta, ChartSeriesMeta } from "../../../../main/workbook/records/index.ts";
import { ChartAddition, type SeriesEdit } from "../../../../main/workbook/records/object-edits.ts";
import { areaOf, isAtHand, valuesOf } from "./areas.ts";
import { textAt } from "./cell-texts.ts";
import { usedPart, valueAt } from "./cells.ts";
import { headingAt, listAt } from "./lists/list.ts";
import type { Book, CellPosition, CellRange, Sheet, Visual } from "./model.ts";
import { absoluteRef, heightOf, numbers, placesIn, rangeBetween, widthOf } from "./ranges.ts";
import { accentsOf, styleAt } from "./styles.ts";
import { refusal } from "./texts.ts";

/**
 * Caps the rows a new chart refers to, and also the values and categories that a save writes for
 * each series.
 */
const MOST_POINTS = 1000;
/**
 * Number columns past this count are left out of a new chart without an error.
 */
const MOST_SERIES = 24;

export type ChartType = ChartAddition["chartType"];
export type ChartEdit = NonNullable<Visual["chartEdit"]>;

/**
 * The first entry is what chartTypeOf looks a type up by, and the whole list must match, in order,
 * before copiedChart makes a copy. Column and bar share an entry, so only the bar direction tells
 * them apart.
 */
const plots: Readonly<Record<ChartType, string[]>> = {
  column: ["barChart"],
  bar: ["barChart"],
  line: ["lineChart"],
  area: ["areaChart"],
  pie: ["pieChart"],
  doughnut: ["doughnutChart"],
  scatter: ["scatterChart"],
  radar: ["radarChart"],
  combo: ["barChart", "lineChart"],
};

/**
 * Folds variants into the types offered here: bar3DChart counts as barChart, ofPieChart as
 * pieChart, bubbleChart as scatterChart. A kind that is not in the table, or an empty list, comes
 * out as line.
 */
export function chartTypeOf({ chartTypes, barDirection }: ChartMeta): ChartType {
  const kinds = chartTypes.map(type =>
    type.replace("3D", "").replace("ofPie", "pie").replace("bubble", "scatter"),
  );
  // This must come before the next check, which looks at the first kind only and would take a
  // combo for a plain column or bar chart.
  if (kinds.includes("barChart") && kinds.length > 1) return "combo";
  if (kinds[0] === "barChart") return barDirection === "bar" ? "bar" : "column";
  return (Object.keys(plots) as ChartType[]).find(type => plots[type][0] === kinds[0]) ?? "line";
}

/** The series of a chart with what their cells hold now; with what the file remembers, where those cannot be read. */
export const liveSeries = (book: Book, sheet: Sheet, chart: ChartMeta): ChartSeriesMeta[] =>
  chart.series.map(one => liveOne(book, sheet, one, chartTypeOf(chart) === "scatter"));

function liveOne(
  book: Book,
  sheet: Sheet,
  series: ChartSeriesMeta,
  isScatter: boolean,
): ChartSeriesMeta {
  const values = valuesOf(book, sheet, series.valuesRef ?? "");
  const area = areaOf(book, sheet, series.categoriesRef ?? "");
  // Only a single row or column can label the points one by one; for a block of several rows and
  // columns the categories from the file stay.
  const isLine =
    area && Math.min(heightOf(area.range), widthOf(area.range)) === 1 && isAtHand(area);
  const places = isLine ? [...placesIn(usedPart(area.sheet, area.range))] : [];
  /** Dots stand where the numbers say, not what the cells show of them. */
  const categoryAt = (sheet: Sheet, place: CellPosition) => {
    const value = isScatter ? valueAt(sheet, place) : undefined;
    return typeof value === "number" ? String(value) : textAt(book, sheet, place);
  };
  // A cell without a number becomes NaN instead of being dropped, so that later values keep their
  // place beside their categories.
  return {
    ...series,
    name: String(valuesOf(book, sheet, series.nameRef ?? "")?.[0] ?? series.name),
    values: values?.map(value => (typeof value === "number" ? value : Number.NaN)) ?? series.values,
    categories: isLine ? places.map(place => categoryAt(area.sheet, place)) : series.categories,
  };
}

/** A chart of a range: a series for each column of numbers, named by its heading, over the texts or dates left of them. */
export function newChart(
  book: Book,
  sheet: Sheet,
  range: CellRange,
  chartType: ChartType,
  title: string,
) {
  // Dates are numbers in their cells too. They are told apart by format so that a date column can
  // serve as labels; a scatter chart takes them as numbers.
  const isNumber = (row: number, column: number) =>
    typeof valueAt(sheet, { row, column }) === "number" &&
    (chartType === "scatter" ||
      !isDateFormat(styleAt(book, sheet, { row, column }).numberFormat ?? "General"));
  const columns = numbers(range.startColumn, range.endColumn);
  const { headings = -1, names } = listAt(book, sheet, range);
  // A heading in the last row does not count, since no row would be left below it for data.
  const isWithin = headings >= range.startRow && headings < range.endRow;
  const top = isWithin ? headings + 1 : range.startRow;
  // With the heading in row 0 of a range that ends at row 5000, this gives rows 1 to 1000.
  const rows = numbers(top, Math.min(range.endRow, top + MOST_POINTS - 1));
  const hasNumbers = (column: number) => rows.some(row => isNumber(row, column));
  // A scatter chart takes its first number column as the horizontal values; the others take the
  // first column without any number, which may be an empty one.
  const labels =
    chartType === "scatter"
      ? columns.find(hasNumbers)
      : columns.find(column => !hasNumbers(column));
  const refOf = (column: number) =>
    absoluteRef(
      sheet.name,
      rangeBetween({ row: top, column }, { row: rows.at(-1) ?? top, column }),
    );
  // Only columns right of the labels are drawn: with numbers in 0 and 2 and texts in 1, column 2
  // alone becomes a series. Without labels, -1 lets every number column through. Values stay empty
  // here because liveSeries reads them through the references.
  const series = columns
    .filter(column => hasNumbers(column) && column > (labels ?? -1))
    .slice(0, MOST_SERIES)
    .map((column, i) => ({
      name:
        names === undefined
          ? String(i + 1)
          : headingAt(book, sheet, { row: names, column }).slice(0, 255),
      values: [],
      categories: [],
      valuesRef: refOf(column),
      categoriesRef: labels === undefined ? undefined : refOf(labels),
      color: chartType === "pie" || chartType === "doughnut" ? undefined : accentsOf(book)[i % 6],
    }));
  // A scatter chart over a single number column ends here too, as that column is used up as
  // labels.
  if (!series.length) throw refusal("noData");
  const look = { title, legend: "bottom", gridlines: true } as const;
  const chart: ChartMeta = { ...look, ...typeFields(chartType), series };
  return { chart, added: { chart: { ...look, chartType, series } } };
}

/** Another chart of the same cells; nothing where a new one could not be as this is. */
export function copiedChart(chart: ChartMeta) {
  const chartType = chartTypeOf(chart);
  // A 3D column chart is classed as column, but its bar3DChart differs from barChart, so it is not
  // copied as a flat one.
  if (chart.chartTypes.join() !== plots[chartType].join()) return undefined;
  const { title, legend, gridlines, grouping, valueAxis, ...rest } = chart;
  const { dataLabels, dataLabelPosition, dataLabelFormat, gapWidthPct, holeSizePct } = rest;
  const titles = chart.axisTitles;
  const look = {
    ...{ title, legend, gridlines, grouping, valueAxis, gapWidthPct, holeSizePct },
    ...{ dataLabels, dataLabelPosition, dataLabelFormat },
    axisTitles: titles && {
      category: titles.category ?? undefined,
      value: titles.value ?? undefined,
    },
  };
  // Each series is needed in two forms: the shown one keeps nameRef and the list of point colours,
  // the added one holds these colours keyed by point, so index 2 with a colour becomes an entry
  // under 2.
  const series = chart.series.map(
    ({ name, values, categories, valuesRef, categoriesRef, nameRef, color, pointColors }) => ({
      shown: { name, nameRef, values, categories, valuesRef, categoriesRef, color, pointColors },
      added: {
        ...{ name, valuesRef, categoriesRef, color, values: [], categories: [] },
        pointColors:
          pointColors && Object.fromEntries(pointColors.map(({ index, color }) => [index, color])),
      },
    }),
  );
  // What the schema does not accept makes the copy come out as nothing instead of throwing.
  const added = ChartAddition.safeParse({
    ...{ ...look, chartType },
    series: series.map(one => one.added),
  });
  const shown = { ...look, ...typeFields(chartType), series: series.map(one => one.shown) };
  return added.success ? { chart: shown, added: { chart: added.data } } : undefined;
}

const typeFields = (type: ChartType) => ({
  chartTypes: plots[type],
  barDirection: type === "bar" ? "bar" : "col",
});

/** A new chart as a save takes it, with the values of that moment. */
export function savedChart(
  book: Book,
  sheet: Sheet,
  added: ChartAddition,
  shown: ChartMeta,
): ChartAddition {
  // Point colours come from the addition by position, so its series must stand in the same order
  // as the shown ones.
  const series = liveSeries(book, sheet, shown).map((one, i) => {
    const { name, values, categories, valuesRef, categoriesRef, color } = one;
    const texts = categories.slice(0, MOST_POINTS).map(text => text.slice(0, 255));
    // NaN from a cell without a number is written as 0.
    return {
      pointColors: added.series[i]?.pointColors,
      name,
      valuesRef,
      categoriesRef,
      color,
      categories: texts,
      values: values.slice(0, MOST_POINTS).map(value => value || 0),
    };
  });
  return { ...added, series };
}

/** The data of a chart that the file holds, whose cells have been moved. */
export function savedSources(book: Book, sheet: Sheet, chart: ChartMeta): SeriesEdit[] {
  return liveSeries(book, sheet, chart).map(({ name, nameRef, ...data }, index) => {
    const { values, categories, valuesRef, categoriesRef } = data;
    // A series without a reference gets neither that reference nor its data in the edit.
    return {
      index,
      name: name.slice(0, 255),
      nameRef,
      ...(valuesRef && {
        valuesRef,
        values: values.slice(0, MOST_POINTS).map(value => value || 0),
      }),
      ...(categoriesRef && {
        categoriesRef,
        categories: categories.slice(0, MOST_POINTS).map(text => text.slice(0, 255)),
      }),
    };
  });
}

export function editChart(visual: Visual, edit: ChartEdit): Visual {
  const { chart, added } = visual;
  if (!chart) return visual;
  // The type and the series colours are taken out because the shown chart holds them in another
  // form.
  const { chartType, seriesColors, valueAxis: bounds, axisTitles: titles, ...look } = edit;
  // Null in an edit clears a bound or title. Both bounds are replaced together: an edit with only
  // a minimum drops the earlier maximum.
  const rest = {
    ...(look as Pick<ChartEdit, "title" | "legend" | "dataLabels" | "grouping" | "gridlines">),
    ...(bounds && { valueAxis: { min: bounds.min ?? undefined, max: bounds.max ?? undefined } }),
    ...(titles && {
      axisTitles: { category: titles.category ?? undefined, value: titles.value ?? undefined },
    }),
  };
  const series = chart.series.map((one, i) => ({ ...one, color: seriesColors?.[i] ?? one.color }));
  const shown = {
    ...visual,
    chart: { ...chart, ...rest, ...(chartType && typeFields(chartType)), series },
  };
  // A chart not yet in the file takes the change into its addition and records no chartEdit. New
  // colours need no entry there, since savedChart reads them from the shown series.
  if (added?.chart)
    return {
      ...shown,
      added: { chart: { ...added.chart, ...rest, chartType: chartType ?? added.chart.chartType } },
    };
  // Colours are merged by series: after one edit for series 0 and another for series 1, both
  // remain, where a plain spread would keep only the last.
  const colours = seriesColors && {
    seriesColors: { ...visual.chartEdit?.seriesColors, ...seriesColors },
  };
  return { ...shown, chartEdit: { ...visual.chartEdit, ...edit, ...colours } };
}
