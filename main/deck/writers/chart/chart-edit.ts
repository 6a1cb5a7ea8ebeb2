import { type ChartModel, type Color, type SlideModel, UNSEEN_SERIES } from "../../model/index.ts";
import type { ChartSpec, ChartSpecSeries } from "./chart-spec.ts";

/** A change to a chart; what it leaves out stays as the model has it. An empty `colorScheme` means the theme's. */
export interface ChartEdit extends Partial<Omit<ChartSpec, "seriesColors" | "pointColors">> {
  colorScheme?: readonly Color[] | undefined;
  /** Categories become series, and series categories. */
  switchRowCol?: boolean | undefined;
  /** By series, then by point; null clears a point's colour. */
  pointColors?: Readonly<Record<string, Readonly<Record<string, Color | null>>>> | undefined;
}

/** What the editor of a chart shows. */
export interface ChartEditData {
  kind: ChartModel["kind"];
  title: string;
  categories: string[];
  /** A value that is missing is null. */
  series: { name: string; values: (number | null)[] }[];
  seriesColors: (Color | undefined)[];
  pointColors: (Color[] | undefined)[];
}

/** Null when the element is no chart. */
export function readChartData(slide: SlideModel, elementId: string): ChartEditData | null {
  const element = slide.elements.find(({ id }) => id === elementId);
  if (element?.type !== "chart") return null;
  const { kind, title = "", series } = element.chart;
  return {
    kind,
    title,
    categories: categoriesOf(element.chart),
    series: series.map(({ name = "", values }) => ({ name, values: values.slice() })),
    seriesColors: series.map(({ color }) => color),
    pointColors: series.map(({ pointColors }) => pointColors?.slice()),
  };
}

/** One text for each point of the longest series. The categories of a scatter chart are its x values. */
function categoriesOf({ categories, series }: ChartModel): string[] {
  const xValues = series.find(one => one.xValues)?.xValues;
  const length = series.reduce(
    (most, { values }) => Math.max(most, values.length),
    categories.length,
  );
  return Array.from({ length }, (_, i) => String(xValues?.[i] ?? categories[i] ?? ""));
}

/** The kind by which the writer draws a chart like this one. */
function editChartKind({ kind, series, grouping, pseudo3D, holePct }: ChartModel): string {
  if (kind === "pie") return holePct ? "doughnut" : pseudo3D ? "pie3D" : "pie";
  if (series.some(({ plotKind }) => plotKind)) return "comboBarLine";
  if (kind !== "bar") return kind;
  if (grouping === "percentStacked") return "barPercentStacked";
  return grouping === "stacked" ? "barStacked" : pseudo3D ? "bar3D" : "bar";
}

/** Whether the writer can draw a chart like this one: neither stocks, nor areas together with others. */
function isWritable({ series }: ChartModel): boolean {
  return !series.some(({ fromStock, plotKind }) => fromStock || plotKind === "area");
}

/** The chart that a model becomes by an edit; nothing when the writer cannot draw it without losing its data. */
export function editedChartSpec(model: ChartModel, edit: ChartEdit): ChartSpec | undefined {
  if (
    model.kind === "funnel" ||
    model.kind === "sunburst" ||
    model.series.some(one => one.bubbleSizes) ||
    !(edit.kind || isWritable(model))
  )
    return undefined;
  const data = edit.switchRowCol ? transposed(editedData(model, edit)) : editedData(model, edit);
  if (data.categories.length === 0 || data.series.length === 0) return undefined;
  const kind = edit.kind ?? editChartKind(model);
  // In another kind of chart an unfilled series would lift nothing, and only hide its data.
  const keepsLook = !edit.switchRowCol && family(kind) === family(editChartKind(model));
  return {
    ...data,
    series: keepsLook ? withOldLook(data.series, model) : data.series,
    kind,
    grouping: keepsLook && kind === editChartKind(model) ? model.grouping : undefined,
    barDir: edit.barDir ?? (edit.kind === undefined ? model.barDir : undefined),
    title: edit.title ?? model.title,
    legendPos: edit.legendPos ?? (model.legendPos === "tr" ? "r" : model.legendPos) ?? "none",
    dataLabels: edit.dataLabels ?? model.dataLabels,
    gridlines: edit.gridlines ?? model.valAxis?.gridColor !== undefined,
    catAxisTitle: edit.catAxisTitle ?? model.catAxis?.title,
    valAxisTitle: edit.valAxisTitle ?? model.valAxis?.title,
    gapWidthPct: edit.gapWidthPct ?? model.gapWidthPct,
    seriesColors: edit.colorScheme ?? ownColors(model),
  };
}

const family = (kind: string) => (/^bar|^comboBarLine$/.test(kind) ? "bar" : kind);

/** The series drawn as the model draws them. A series is known by its name, a renamed one by its place. */
function withOldLook(series: readonly ChartSpecSeries[], model: ChartModel): ChartSpecSeries[] {
  return series.map((one, k) => {
    const inPlace = model.series[k];
    const isNamed = ({ name = "" }: { name?: string }) => name === one.name;
    const named = inPlace && isNamed(inPlace) ? inPlace : model.series.find(isNamed);
    const isRenamed = !series.some(({ name }) => name === (inPlace?.name ?? ""));
    const old = named ?? (isRenamed ? inPlace : undefined);
    const { plotKind, secondaryAxis, smooth, unjoined, color } = old ?? {};
    const plot = plotKind && plotKind !== "area" ? { kind: plotKind, secondaryAxis } : undefined;
    return { ...one, unfilled: color === UNSEEN_SERIES, smooth, unjoined, plot };
  });
}

/** The colours of the series when all have one. They repeat for added series, so none of them may be unseen. */
function ownColors({ series }: ChartModel): Color[] | undefined {
  const seen = series.find(({ color }) => color !== UNSEEN_SERIES)?.color;
  const colors = series.map(({ color }) => (color === UNSEEN_SERIES ? seen : color));
  return colors.every(color => color !== undefined) ? colors : undefined;
}

interface ChartData {
  readonly categories: readonly string[];
  readonly series: readonly ChartSpecSeries[];
  readonly pointColors: (Color | null | undefined)[][];
}

function editedData(model: ChartModel, edit: ChartEdit): ChartData {
  const shown = categoriesOf(model);
  const { categories = shown } = edit;
  // The editor shows one list of x values for all series, and sends it back whatever was changed.
  const keepsPlaces =
    categories.length === shown.length && categories.every((text, i) => text === shown[i]);
  const series = (edit.series ?? model.series).map(({ name = "", values }, k) => ({
    name,
    values,
    xValues: keepsPlaces ? model.series[k]?.xValues : undefined,
  }));
  const pointColors = series.map((_, k) =>
    categories.map((_, i) => {
      const given = edit.pointColors?.[k]?.[i];
      return given === undefined ? model.series[k]?.pointColors?.[i] : given;
    }),
  );
  return { categories, series, pointColors };
}

function transposed({ categories, series, pointColors }: ChartData): ChartData {
  return {
    categories: series.map(({ name }) => name),
    series: categories.map((name, i) => ({ name, values: series.map(({ values }) => values[i]) })),
    pointColors: categories.map((_, i) => pointColors.map(colors => colors[i])),
  };
}
