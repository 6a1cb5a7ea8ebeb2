/*
 * Inserts charts, edits the selected one and draws sparklines beside rows of data. insertChart
 * takes a range as text, has the file read, builds the chart and hands it to addVisual. The edit
 * command goes the other way: it shows the chart as a form and turns the differences into a
 * ChartEdit for changeVisual. That command holds the book and the chart as they were when it was
 * built, so it has to be built again after a change.
 */
import { cellRef, compactRangeRef } from "../../../../main/workbook/references/index.ts";
import { type Command, command, field, textsOf } from "../../common/index.ts";
import { addVisual, changeVisual, selectedVisual } from "../drawings/edits.ts";
import type { Session } from "../session.ts";
import { areaOf, requireArea } from "../workbook/areas.ts";
import { blockAround, boundedPart } from "../workbook/cells.ts";
import {
  type ChartEdit,
  type ChartType,
  chartTypeOf,
  editChart,
  newChart,
} from "../workbook/charts.ts";
import { inputOf, numberFrom } from "../workbook/input.ts";
import { layoutOf, type Visual, withLayout } from "../workbook/model.ts";
import {
  absoluteRef,
  endOf,
  heightOf,
  numbers,
  rangeBetween,
  samePlace,
  startOf,
} from "../workbook/ranges.ts";
import { accentsOf, styleAt } from "../workbook/styles.ts";
import { refusal } from "../workbook/texts.ts";
import { selectedData } from "./selected.ts";

const CHART_SIZE = { width: 460, height: 280 };
const MOST_SPARKLINES = 500;

const texts = textsOf({
  add: ["Biểu đồ", "Chart"],
  edit: ["Sửa biểu đồ", "Edit the chart"],
  sparklines: ["Biểu đồ nhỏ trong ô", "Sparklines"],
  data: ["Vùng dữ liệu", "Data"],
  dataHint: [
    "Mỗi hàng có một biểu đồ, ở ô ngay bên phải.",
    "Each row gets one, in the cell to its right.",
  ],
  type: ["Kiểu", "Type"],
  title: ["Tiêu đề", "Title"],
  legend: ["Chú giải", "Legend"],
  labels: ["Ghi số liệu", "Show the values"],
  stacked: ["Xếp chồng", "Stacked"],
  gridlines: ["Đường lưới", "Gridlines"],
  categoryTitle: ["Tên trục nhóm", "Title of the category axis"],
  valueTitle: ["Tên trục giá trị", "Title of the value axis"],
  min: ["Giá trị nhỏ nhất của trục", "Lowest value of the axis"],
  max: ["Giá trị lớn nhất của trục", "Highest value of the axis"],
  colour: ["Màu", "Colour"],
});
const changeableTypes = textsOf({
  column: ["Cột", "Column"],
  bar: ["Thanh ngang", "Bar"],
  line: ["Đường", "Line"],
  area: ["Vùng", "Area"],
  pie: ["Hình tròn", "Pie"],
  doughnut: ["Vành khuyên", "Doughnut"],
});
/**
 * The edit form offers the first six; these three more can be chosen when a chart is inserted.
 */
const types = {
  ...changeableTypes,
  ...textsOf({
    scatter: ["Phân tán", "Scatter"],
    radar: ["Mạng nhện", "Radar"],
    combo: ["Cột và đường", "Column and line"],
  }),
};
const legends = textsOf({
  bottom: ["Bên dưới", "Below"],
  right: ["Bên phải", "Right"],
  top: ["Bên trên", "Above"],
  left: ["Bên trái", "Left"],
  none: ["Không có", "None"],
});

/** Puts a chart of a range to the right of the list in which that lies. */
export async function insertChart(
  session: Session,
  area: string,
  type: ChartType,
  title: string,
  home = session.sheet,
): Promise<void> {
  const source = requireArea(session.book, home, area);
  // Waited for before the range is bounded and the chart built, as both work from the cells of the
  // sheet and could otherwise miss rows not yet read.
  await source.sheet.file.loadAll();
  const range = boundedPart(source.sheet, source.range);
  const chart = newChart(session.book, source.sheet, range, type, title.slice(0, 255));
  // Columns count from zero. With a list in A1:C10 the last column is 2, so the chart starts at
  // column 4, which is E, and D stays free between them.
  const list = blockAround(home, rangeBetween(endOf(range)));
  const corner = { row: range.startRow, column: list.endColumn + 2 };
  await addVisual(session, { kind: "chart", ...chart, size: CHART_SIZE }, corner, home.id);
}

export function chartCommands(session: Session): Record<"add" | "edit" | "sparklines", Command> {
  const add = command({
    label: texts.add,
    fields: async () => ({
      type: field.choice(texts.type, "column", types),
      area: field.text(texts.data, compactRangeRef(await selectedData(session)), {
        required: true,
      }),
      title: field.text(texts.title),
    }),
    run: ({ area, type, title }) => insertChart(session, area, type, title),
  });
  return { add, edit: editCommand(session), sparklines: sparklineCommand(session) };
}

function editCommand(session: Session): Command {
  const { book } = session;
  const { chart } = selectedVisual(session) ?? {};
  // Without a selected chart there is nothing to fill a form from, so the command comes back
  // switched off.
  if (!chart) return { label: texts.edit, when: false, run() {} };
  const type = chartTypeOf(chart);
  // The type can be swapped on a chart of one plain kind. A combination or a 3D chart keeps both
  // its type and its stacking, as those two fields depend on this.
  const isChangeable =
    type in changeableTypes &&
    chart.chartTypes.length === 1 &&
    !chart.chartTypes[0]?.includes("3D");
  // Judged by the type chosen in the form, not by the chart's present one, so turning a column
  // chart into a pie also drops the axis fields.
  const hasAxes = {
    when: (form: Record<string, unknown>) =>
      form.chartType !== "pie" && form.chartType !== "doughnut",
  };
  // The bounds are written in the style of the first value cell. Over percentages an upper end of
  // 1 is edited as a percentage, and endsOfAxis has to read it with the same style to get 1 back.
  const values = valuesOf(session, chart);
  const style = values ? styleAt(book, values.sheet, startOf(values.range)) : {};
  const bound = (value: number | null = null) => inputOf(book, { value }, style);
  const fields = () => ({
    title: field.text(texts.title, chart.title),
    chartType: field.choice<string>(texts.type, type, changeableTypes, {
      when: () => isChangeable,
    }),
    legend: field.choice(texts.legend, chart.legend ?? "none", legends),
    colour: field.colour(
      `${texts.colour}: ${chart.series[0]?.name}`,
      chart.series[0]?.color ?? accentsOf(book)[0] ?? "",
      hasAxes,
    ),
    category: field.text(texts.categoryTitle, chart.axisTitles?.category ?? "", hasAxes),
    value: field.text(texts.valueTitle, chart.axisTitles?.value ?? "", hasAxes),
    min: field.text(texts.min, bound(chart.valueAxis?.min), hasAxes),
    max: field.text(texts.max, bound(chart.valueAxis?.max), hasAxes),
    labels: field.check(texts.labels, (chart.dataLabels ?? "none") !== "none"),
    stacked: field.check(texts.stacked, /stacked/i.test(chart.grouping ?? ""), {
      when: form => isChangeable && hasAxes.when(form),
    }),
    gridlines: field.check(texts.gridlines, !!chart.gridlines, hasAxes),
  });
  return command({
    label: texts.edit,
    fields,
    run(form) {
      // The form is compared with its starting values, and what is unchanged stays out of the
      // edit. A percentStacked chart, for instance, ticks the stacked box and keeps its grouping
      // as long as the box is left alone.
      const before = fields();
      const changed = (...names: (keyof typeof form)[]) =>
        names.some(name => form[name] !== before[name].value);
      // The two titles go together, and so do the two ends of the axis: changing one sends both,
      // the other being read back from its text. A title left empty becomes null.
      const ofAxes: ChartEdit = {
        ...(changed("colour") && { seriesColors: { 0: form.colour } }),
        ...(changed("category", "value") && {
          axisTitles: {
            category: form.category.slice(0, 255) || null,
            value: form.value.slice(0, 255) || null,
          },
        }),
        ...(changed("min", "max") && { valueAxis: endsOfAxis(session, chart, form) }),
        ...(changed("stacked") && { grouping: form.stacked ? "stacked" : "clustered" }),
        ...(changed("gridlines") && { gridlines: form.gridlines }),
      };
      // For a pie or a doughnut ofAxes is left out even where its fields differ, and labels that
      // are switched on show percentages instead of values.
      const edit: ChartEdit = {
        ...(changed("title") && { title: form.title.slice(0, 255) }),
        ...(changed("chartType") && { chartType: form.chartType as ChartEdit["chartType"] }),
        ...(changed("legend") && { legend: form.legend }),
        ...(changed("labels") && {
          dataLabels: !form.labels ? "none" : hasAxes.when(form) ? "value" : "percent",
        }),
        ...(hasAxes.when(form) && ofAxes),
      };
      // An empty edit does not reach changeVisual, so confirming an untouched form leaves the
      // workbook as it was.
      return (
        Object.keys(edit).length > 0 && changeVisual(session, visual => editChart(visual, edit))
      );
    },
  });
}

type Chart = NonNullable<Visual["chart"]>;

const valuesOf = ({ book, sheet }: Session, { series }: Chart) =>
  areaOf(book, sheet, series[0]?.valuesRef ?? "");

/** Typed as the values of the chart are. */
function endsOfAxis(session: Session, chart: Chart, form: Record<"min" | "max", string>) {
  const { book } = session;
  const values = valuesOf(session, chart);
  // Over cells formatted as percentages, a typed 100 is read as 1. Where the series has no area to
  // take a style from, the text is read without one.
  const read = (text: string) =>
    numberFrom(book, text, values && styleAt(book, values.sheet, startOf(values.range)));
  const number = (text: string) => (text.trim() ? read(text) : null);
  const [min, max] = [number(form.min), number(form.max)];
  // Compared only when both ends are given: 5 and 5 is refused, while a blank end is null and puts
  // no limit on the other. This throws while the edit is still being put together, before the
  // chart is touched.
  if (min !== null && max !== null && min >= max) throw refusal("badAxis");
  return { min, max };
}

function sparklineCommand(session: Session): Command {
  return command({
    label: texts.sparklines,
    fields: () => ({
      area: field.text(
        texts.data,
        compactRangeRef(boundedPart(session.sheet, session.selection.range)),
        { required: true, hint: texts.dataHint },
      ),
      type: field.choice(texts.type, "line", { line: types.line, column: types.column }),
      color: field.colour(texts.colour, accentsOf(session.book)[0] ?? ""),
    }),
    run: ({ area, type, color }) =>
      session.changeSheet((sheet, _, book) => {
        const { sheet: source, range } = requireArea(book, sheet, area);
        const { sparklines } = layoutOf(sheet);
        // Sparklines marked as added count, and others do not. With 498 of them, two new rows make
        // 500 and pass, and a third is refused.
        if (heightOf(range) + sparklines.filter(line => line.added).length > MOST_SPARKLINES)
          throw refusal("tooLarge");
        // B2:D4 gives sparklines in E2, E3 and E4, drawn from B2:D2, B3:D3 and B4:D4. The source
        // names its sheet, since the data may lie on another sheet than the one drawn on.
        const added = numbers(range.startRow, range.endRow).map(row => ({
          ...{ row, column: range.endColumn + 1, type, color, added: true as const },
          sourceRef: absoluteRef(source.name, { ...range, startRow: row, endRow: row }),
        }));
        // One cell that already has a sparkline refuses the whole batch, and the message names the
        // first such cell.
        const taken = added.find(line => sparklines.some(other => samePlace(other, line)));
        if (taken) throw refusal("occupied", cellRef(taken.row, taken.column));
        return withLayout(sheet, { sparklines: [...sparklines, ...added] });
      }),
  });
}
