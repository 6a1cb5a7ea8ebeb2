import { xmlElement } from "../../common/xml/patch.ts";
import { escapeXmlText } from "../../common/xml/tags.ts";
import type { SeriesSetEntry } from "../records/object-edits.ts";
import type { DataLabelPosition, DataLabels, LegendPlace } from "../records/shared.ts";
import { toRgbColor } from "../styles/colors.ts";

// The elements that new charts and edits of old ones are both made of.

type Piece = string | false | null | undefined;

/** An element of a chart around those of some pieces that are there. */
export const group = (name: string, ...pieces: Piece[]) =>
  xmlElement(`c:${name}`, {}, pieces.filter(Boolean).join(""));

/** An element of a chart that holds one value; nothing without the value. */
export const leaf = (name: string, val: string | number | undefined) =>
  val === undefined ? "" : xmlElement(`c:${name}`, { val: String(val) });

export const fillXml = (color: string) =>
  `<a:solidFill><a:srgbClr val="${toRgbColor(color)}"/></a:solidFill>`;
export const lineXml = (color: string) => `<a:ln>${fillXml(color)}</a:ln>`;

export function titleXml(text: string): string {
  const paragraph = `<a:p><a:r><a:t>${escapeXmlText(text)}</a:t></a:r></a:p>`;
  return group(
    "title",
    group("tx", group("rich", "<a:bodyPr/><a:lstStyle/>", paragraph)),
    leaf("overlay", 0),
  );
}

const legendSides = { right: "r", bottom: "b", top: "t", left: "l" };

export function legendXml(place: LegendPlace): string {
  return place === "none"
    ? ""
    : group("legend", leaf("legendPos", legendSides[place]), leaf("overlay", 0));
}

export function dataLabelsXml(mode: DataLabels): string {
  if (mode === "none") return "";
  const shown = {
    LegendKey: false,
    Val: mode === "value",
    CatName: mode === "category-percent",
    SerName: false,
    Percent: mode !== "value",
    BubbleSize: false,
  };
  return group(
    "dLbls",
    ...Object.entries(shown).map(([what, on]) => leaf(`show${what}`, Number(on))),
  );
}

export const labelPositions: Record<DataLabelPosition, string> = {
  center: "ctr",
  "inside-end": "inEnd",
  "outside-end": "outEnd",
};

/** An axis; `details` stand between its position and the axis that it crosses. */
export function axisXml(
  kind: "catAx" | "valAx",
  axis: {
    id: number;
    crosses: number;
    position: string;
    bounds?: { min?: number; max?: number };
    hidden?: boolean;
  },
  ...details: Piece[]
): string {
  return group(
    kind,
    leaf("axId", axis.id),
    group(
      "scaling",
      leaf("orientation", "minMax"),
      leaf("max", axis.bounds?.max),
      leaf("min", axis.bounds?.min),
    ),
    leaf("delete", axis.hidden ? 1 : 0),
    leaf("axPos", axis.position),
    ...details,
    leaf("crossAx", axis.crosses),
  );
}

/** Whether a series of lines is drawn as curves: without a word on it, other programs do so. */
export const smoothXml = (smooth = false) => leaf("smooth", Number(smooth));

export const seriesNameXml = (name: string, ref?: string) =>
  group("tx", ref ? textData([name], ref) : group("v", escapeXmlText(name)));

function pointsXml(points: readonly (string | number)[]): string {
  const each = points.map((point, idx) =>
    xmlElement("c:pt", { idx }, group("v", escapeXmlText(String(point)))),
  );
  return leaf("ptCount", points.length) + each.join("");
}

/** Texts, linked to their cells when a reference is given. */
export function textData(texts: readonly string[], ref?: string): string {
  const points = pointsXml(texts);
  return ref
    ? group("strRef", group("f", escapeXmlText(ref)), group("strCache", points))
    : group("strLit", points);
}

/** Numbers, linked to their cells when a reference is given; `format` is XML already. */
export function numberData(
  numbers: readonly number[],
  ref?: string,
  format = ref && "General",
): string {
  const points = (format ? group("formatCode", format) : "") + pointsXml(numbers);
  return ref
    ? group("numRef", group("f", escapeXmlText(ref)), group("numCache", points))
    : group("numLit", points);
}

/** The data of a series. Points of a scatter plot whose categories are not all numbers are placed by their position. */
export function seriesDataXml(
  { values, valuesRef, categories = [], categoriesRef }: SeriesSetEntry,
  scatter: boolean,
): string {
  const texts = categories.slice(0, values.length);
  if (!scatter)
    return (
      (texts.length > 0 ? group("cat", textData(texts, categoriesRef)) : "") +
      group("val", numberData(values, valuesRef))
    );
  const numbers = texts.map(Number);
  const numeric =
    numbers.length > 0 && numbers.length === values.length && numbers.every(Number.isFinite);
  const x = numeric ? numberData(numbers, categoriesRef) : numberData([...values.keys()]);
  return group("xVal", x) + group("yVal", numberData(values, valuesRef));
}

/** The entries of a map by series or point, ascending. */
export function byIndex<T>(map: Readonly<Record<string, T>> = {}): [number, T][] {
  return Object.entries(map)
    .map(([key, value]): [number, T] => [Number(key), value])
    .sort(([a], [b]) => a - b);
}
