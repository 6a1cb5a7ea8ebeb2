/*
 * Offers the forms that add a chart to a slide and that change the numbers or the look of the
 * selected one. Numbers are edited as lines of text: chartText fills the field, and dataOf parses
 * what comes back or throws a worded error. The form for existing numbers remembers what it opened
 * with, so that on sending, the user's changes can be merged with the chart as it is by then. The
 * form for the look sends only its own fields and no numbers.
 */
import { mergedChartData } from "../../../../main/deck/writers/chart/merged-data.ts";
import {
  type Command,
  command,
  type Entry,
  field,
  filled,
  say,
  textsOf,
  worded,
} from "../../common/index.ts";
import { tavri } from "../tavri.ts";
import { texts } from "../texts.ts";
import { type ChartData, chartDataOf, chartText } from "./chart-data.ts";
import { addContent } from "./content-place.ts";
import type { Context } from "./context.ts";

const kinds = textsOf({
  bar: ["Cột", "Columns"],
  barStacked: ["Cột chồng", "Stacked columns"],
  barPercentStacked: ["Cột chồng 100%", "Columns of 100%"],
  bar3D: ["Cột 3D", "3D columns"],
  barH: ["Thanh ngang", "Bars"],
  line: ["Đường", "Lines"],
  area: ["Miền", "Areas"],
  pie: ["Hình quạt", "Pie"],
  pie3D: ["Hình quạt 3D", "3D pie"],
  doughnut: ["Vành khuyên", "Doughnut"],
  scatter: ["Điểm", "Scatter"],
  radar: ["Mạng nhện", "Radar"],
  comboBarLine: ["Cột và đường", "Columns and a line"],
});
const legendPlaces = textsOf({
  none: ["Không có", "None"],
  b: ["Phía dưới", "Below"],
  t: ["Phía trên", "Above"],
  l: ["Bên trái", "Left"],
  r: ["Bên phải", "Right"],
});
const example = say(
  "; Lớp A; Lớp B\nGiỏi; 12; 9\nKhá; 18; 21\nĐạt; 8; 7",
  "; Class A; Class B\nVery good; 12; 9\nGood; 18; 21\nPass; 8; 7",
);
const labels = textsOf({
  kind: ["Kiểu", "Kind"],
  title: ["Tiêu đề", "Title"],
  same: ["Giữ như cũ", "As it is"],
});

const dataField = (text: string) =>
  field.lines(say("Số liệu", "Data"), text, {
    required: true,
    hint: say(
      "Dòng đầu là tên các dãy số. Ngăn các ô bằng dấu ; hoặc dán từ bảng tính.",
      "The first line names the series. Put ; between cells, or paste from a spreadsheet.",
    ),
  });

/**
 * Gives usable data or throws. A cell that is no number is named in the message. A first line
 * alone yields no categories, and lines of a single cell yield no series, so both are refused with
 * the second message.
 */
function dataOf(text: string): ChartData {
  const data = chartDataOf(text);
  if ("notNumber" in data)
    throw worded(
      filled(say("“{cell}” không phải là số.", "“{cell}” is no number."), data.notNumber),
    );
  if (data.categories.length && data.series.length) return data;
  throw worded(
    say(
      "cần một dòng tên và ít nhất một dòng số.",
      "a line of names and a line of numbers are needed.",
    ),
  );
}

/** As the form of the numbers gives them back unchanged. */
const asTyped = (chart: ChartData) => chartDataOf(chartText(chart)) as ChartData;

export function addChart(c: Context): Command {
  return command({
    label: say("Biểu đồ", "Chart"),
    when: c.onSlide,
    fields: () => ({
      kind: field.choice(labels.kind, "bar", kinds),
      title: field.text(labels.title),
      data: dataField(example),
    }),
    // `data` is taken out because it is still text; the parsed categories and series go in its
    // place. Parsing comes before addContent, which may delete an empty placeholder, so unusable
    // numbers stop the command while the slide is still untouched.
    run({ data, ...chart }) {
      const numbers = dataOf(data);
      // The chart takes 60% of the slide's width and height, unless addContent finds an empty
      // place for it.
      return addContent(c, 0.6, 0.6, place => tavri.charts.add({ ...place, ...chart, ...numbers }));
    },
  });
}

export function chartEntries({ top, slideIndex, tryEdit }: Context): Entry[] {
  const when = top?.type === "chart";
  // Testing `when` also narrows `top` to a chart, which is what lets styleInfo be read.
  const style = when ? top.styleInfo : undefined;
  /** What the form of the numbers began with: others may change them while it is open. */
  let begun: ChartData | undefined;
  return [
    command({
      label: say("Số liệu của biểu đồ", "Data of the chart"),
      when,
      async fields() {
        const chart = await tavri.charts.data(slideIndex, top?.sourceId ?? "");
        if (!chart) throw worded(texts.refused);
        // What the user sends has been through text, so the beginning must go the same way. A
        // stored 0.1 + 0.2 is shown as 0,3 and read back as 0.3; compared with the raw value, it
        // would look like a change that nobody typed.
        begun = asTyped(chart);
        return {
          data: dataField(chartText(chart)),
          switchRowCol: field.check(say("Đổi hàng thành cột", "Switch rows and columns")),
        };
      },
      run: ({ data, switchRowCol }) =>
        tryEdit(async target => {
          // Parsed first, so that bad input throws before the chart is asked for again.
          const own = dataOf(data);
          // Read anew, and put through text like the other two, for a merge of like with like. If
          // either the beginning or the present state is lacking, there is nothing to merge
          // against and the typed numbers are sent as they are.
          const now = await tavri.charts.data(target.slideIndex, target.sourceId);
          const merged = begun && now ? mergedChartData(begun, own, asTyped(now)) : own;
          return tavri.charts.edit({ ...target, ...merged, switchRowCol });
        }),
    }),
    command({
      label: say("Kiểu của biểu đồ", "Look of the chart"),
      when,
      async fields() {
        // If no list of schemes comes back, the field still offers to keep the present colours.
        const schemes =
          (await tavri.charts.colorSchemes())?.map(({ key, label }) => ({ value: key, label })) ??
          [];
        return {
          kind: field.choice(labels.kind, "", { "": labels.same, ...kinds }),
          colorScheme: field.choice(say("Màu", "Colours"), "", [
            { value: "", label: labels.same },
            ...schemes,
          ]),
          title: field.text(labels.title, style?.title),
          catAxisTitle: field.text(
            say("Tên trục các mục", "Title of the categories"),
            style?.catAxisTitle,
          ),
          valAxisTitle: field.text(
            say("Tên trục giá trị", "Title of the values"),
            style?.valAxisTitle,
          ),
          legendPos: field.choice(
            say("Chú giải", "Legend"),
            (style?.legendPos ?? "b") as "b",
            legendPlaces,
          ),
          dataLabels: field.check(
            say("Ghi số trên biểu đồ", "Show the numbers"),
            style?.dataLabels,
          ),
          gridlines: field.check(say("Kẻ lưới", "Grid lines"), style?.gridlines),
        };
      },
      // The answers are spread into the request, so the name of each field above is also its name
      // there.
      run: look => tryEdit(target => tavri.charts.edit({ ...target, ...look })),
    }),
  ];
}
