import { firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import type { ChartModel } from "../../model/index.ts";
import { flag, withContent } from "../values.ts";
import { numberFormatOf } from "./axis.ts";
import { valOf } from "./data.ts";
import { defaultRunProperties, textSize } from "./text.ts";

type DataLabels = Pick<
  ChartModel,
  | "dataLabels"
  | "dataLabelsPct"
  | "dataLabelSerName"
  | "dataLabelCatName"
  | "dataLabelNoValue"
  | "dataLabelFmt"
  | "dataLabelPt"
  | "dataLabelBold"
>;

interface Labels {
  readonly value: boolean;
  readonly percent: boolean;
  readonly seriesName: boolean;
  readonly categoryName: boolean;
  readonly format: string | undefined;
  readonly size: number | undefined;
  readonly bold: boolean;
}

/** The labels of a plot or a series; nothing when it sets none or switches them off. */
function readLabels(owner: XmlElement): Labels | undefined {
  const labels = withContent(firstChild(owner, "c:dLbls"));
  if (!labels || valOf(labels, "c:delete") === "1") return undefined;
  const text = defaultRunProperties(firstChild(labels, "c:txPr"));
  const shows = (name: string) => valOf(labels, name) === "1";
  return {
    value: shows("c:showVal"),
    percent: shows("c:showPercent"),
    seriesName: shows("c:showSerName"),
    categoryName: shows("c:showCatName"),
    format: numberFormatOf(labels),
    size: textSize(text),
    bold: text?.attributes.b === "1",
  };
}

/**
 * What the labels of a whole chart show: the first of its plots and series with labels decides, the others fill in
 * their format. `usualFormat` applies when none has one.
 */
export function readDataLabels(
  owners: readonly XmlElement[],
  usualFormat: string | undefined,
): DataLabels {
  const all = owners.flatMap(owner => readLabels(owner) ?? []);
  const shown = all.find(
    labels => labels.value || labels.percent || labels.seriesName || labels.categoryName,
  );
  if (!shown) return {};
  return {
    dataLabels: true,
    dataLabelsPct: flag(shown.percent && !shown.value),
    dataLabelSerName: flag(shown.seriesName),
    dataLabelCatName: flag(shown.categoryName),
    dataLabelNoValue: flag(!shown.value && !shown.percent),
    dataLabelFmt: shown.format ?? all.find(labels => labels.format)?.format ?? usualFormat,
    dataLabelPt: shown.size ?? all.find(labels => labels.size)?.size,
    dataLabelBold: flag(all.some(labels => labels.bold)),
  };
}
