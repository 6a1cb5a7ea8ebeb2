/*
 * Turns a chart spec into the c:ser elements of its plots. Each series refers to cells of a sheet
 * laid out with categories in column A, names in row 1 and values from row 2 on, and carries a
 * cache of the same texts or numbers. The children are joined in the order that the chart schema
 * demands, so a new piece has to go in at its proper place.
 */
import { xmlElement } from "../../../common/xml/patch.ts";
import { escapeXmlText } from "../../../common/xml/tags.ts";
import type { Color } from "../../model/index.ts";
import { numberOf } from "../../reader/chart/data.ts";
import { fillXml, opaque } from "../paint/fill.ts";
import { type ChartSpec, type ChartSpecSeries, plotsOfCombination } from "./chart-spec.ts";

/** Chart elements that only hold a value, in the order given; those without one are left out. */
export function valuesXml(values: Readonly<Record<string, string | number | undefined>>): string {
  // Undefined alone leaves an element out: 0 is a value, as for the idx of the first series.
  return Object.entries(values)
    .map(([name, val]) => (val === undefined ? "" : xmlElement(`c:${name}`, { val })))
    .join("");
}

/** The column of a sheet in which a series would stand: the first is B, beside the categories. */
function seriesColumnLetter(series: number): string {
  let name = "";
  // Letters count from 1, with no zero digit, hence the rest - 1. Series 0 starts at 2 and gives
  // B, series 24 at 26 gives Z, series 25 at 27 gives A, then a rest of 1 puts another A before
  // it: AA.
  for (let rest = series + 2; rest > 0; rest = Math.floor((rest - 1) / 26))
    name = String.fromCharCode(65 + ((rest - 1) % 26)) + name;
  return name;
}

function pointsXml(texts: readonly string[]): string {
  // An empty text gets no point but still counts, so the others keep their places: a, empty, c
  // gives a ptCount of 3 with points 0 and 2.
  const points = texts.map(
    (text, i) => text && `<c:pt idx="${i}"><c:v>${escapeXmlText(text)}</c:v></c:pt>`,
  );
  return valuesXml({ ptCount: texts.length }) + points.join("");
}

function strRefXml(texts: readonly string[], cells: string): string {
  return `<c:strRef><c:f>${cells}</c:f><c:strCache>${pointsXml(texts)}</c:strCache></c:strRef>`;
}

function numRefXml(numbers: ChartSpecSeries["values"], cells: string): string {
  // Null, NaN and infinities become gaps. A zero stays, since its text "0" is not empty.
  const points = pointsXml(numbers.map(value => (Number.isFinite(value) ? String(value) : "")));
  return `<c:numRef><c:f>${cells}</c:f><c:numCache><c:formatCode>General</c:formatCode>${points}</c:numCache></c:numRef>`;
}

const noPaint = "<c:spPr><a:noFill/><a:ln><a:noFill/></a:ln></c:spPr>";
const noDataLabels = `<c:dLbls><c:delete val="1"/></c:dLbls>`;

function paintXml(color: Color | undefined, asLine = false): string {
  if (color === undefined) return "";
  const fill = fillXml(opaque(color));
  return `<c:spPr>${asLine ? `<a:ln w="28575">${fill}</a:ln>` : fill}</c:spPr>`;
}

/** Marks that no line joins. */
function marksXml(color: Color | undefined): string {
  const mark = xmlElement("c:marker", {}, `<c:symbol val="circle"/>${paintXml(color)}`);
  return `<c:spPr><a:ln><a:noFill/></a:ln></c:spPr>${mark}`;
}

/** All series of a chart, each as one c:ser. */
export function seriesXmls(spec: ChartSpec): string[] {
  const { kind, categories, series, seriesColors = [], pointColors } = spec;
  // With three categories, column B gives Sheet1!$B$2:$B$4; row 1 is left for the names.
  const rows = (column: string) => `Sheet1!$${column}$2:$${column}$${categories.length + 1}`;
  const labels = categories.some(Boolean)
    ? `<c:cat>${strRefXml(categories, rows("A"))}</c:cat>`
    : "";
  // The x values of a scatter series that brings none: the number in the category's text, else its
  // position counted from 1.
  const places = categories.map((text, i) => numberOf(text) ?? i + 1);
  const plots = plotsOfCombination(spec);
  return series.map(({ name, values, xValues = places, unfilled, smooth, unjoined }, k) => {
    const column = seriesColumnLetter(k);
    // The colour of a line is that of its outline: a fill would not show.
    const isCurve = kind === "line" || plots[k]?.kind === "line";
    const isLine = isCurve || kind === "radar";
    const isUnseen = unfilled && !isLine;
    // Colours start over when there are more series than colours. An empty list gives undefined,
    // and so no paint.
    const color = seriesColors[k % seriesColors.length];
    const paint =
      unjoined && (isCurve || kind === "scatter") ? marksXml(color) : paintXml(color, isLine);
    const head =
      valuesXml({ idx: k, order: k }) +
      (name && `<c:tx>${strRefXml([name], `Sheet1!$${column}$1`)}</c:tx>`) +
      (isUnseen ? noPaint : paint);
    // Without a word on it, other programs draw a curve.
    const curve = valuesXml({ smooth: Number(smooth ?? false) });
    // Values beyond the last category are cut off, as the cell range ends there too.
    const numbers = numRefXml(values.slice(0, categories.length), rows(column));
    if (kind === "scatter") {
      const xs = `<c:xVal>${numRefXml(xValues, rows("A"))}</c:xVal>`;
      return `<c:ser>${head}${xs}<c:yVal>${numbers}</c:yVal>${curve}</c:ser>`;
    }
    const points = (pointColors?.[k] ?? []).map((color, idx) =>
      color ? `<c:dPt>${valuesXml({ idx, bubble3D: 0 })}${paintXml(color)}</c:dPt>` : "",
    );
    // An unseen series, such as one that merely lifts others, loses its labels too, which would
    // otherwise float over nothing.
    const own = points.join("") + (isUnseen ? noDataLabels : "");
    return `<c:ser>${head}${own}${labels}<c:val>${numbers}</c:val>${isCurve ? curve : ""}</c:ser>`;
  });
}
