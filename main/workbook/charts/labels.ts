import {
  childXml,
  editElements,
  nameOf,
  ownAttribute,
  xmlElement,
} from "../../common/xml/patch.ts";
import type { ChartPartEdit } from "../records/object-edits.ts";
import { childValue, setChild } from "./parts.ts";
import { dataLabelsXml, labelPositions, leaf } from "./pieces.ts";

type LabelSettings = Pick<ChartPartEdit, "dataLabels" | "dataLabelPosition" | "dataLabelFormat">;

export const speaksOfLabels = (settings: LabelSettings) =>
  (settings.dataLabels ?? settings.dataLabelPosition ?? settings.dataLabelFormat) !== undefined;

/** A plot with its own labels changed; those of single series stay. A position or format alone shows the values. */
export function setDataLabels(
  plot: string,
  { dataLabels, dataLabelPosition, dataLabelFormat }: LabelSettings,
): string {
  if (dataLabels === "none") return setChild(plot, "plot", "dLbls", "");
  const old = dataLabels ? undefined : childXml(plot, "c:dLbls");
  let labels = old && !childXml(old, "c:delete") ? old : dataLabelsXml(dataLabels ?? "value");
  if (dataLabelFormat !== undefined)
    labels = setChild(
      labels,
      "labels",
      "numFmt",
      xmlElement("c:numFmt", { formatCode: dataLabelFormat, sourceLinked: 0 }),
    );
  const position = dataLabelPosition && labelPositions[dataLabelPosition];
  if (position && admittedPositions(plot).includes(position))
    labels = setChild(labels, "labels", "dLblPos", leaf("dLblPos", position));
  return setChild(plot, "plot", "dLbls", labels);
}

/** A position that a plot does not admit makes the whole chart unreadable. */
function admittedPositions(plot: string): string[] {
  switch (nameOf(plot)) {
    case "c:barChart":
      return [
        "ctr",
        "inEnd",
        "inBase",
        ...(/stacked/i.test(childValue(plot, "grouping") ?? "") ? [] : ["outEnd"]),
      ];
    case "c:lineChart":
    case "c:scatterChart":
      return ["ctr", "l", "r", "t", "b"];
    case "c:pieChart":
      return ["ctr", "inEnd", "outEnd", "bestFit"];
    default:
      return [];
  }
}

/** A plot without the label positions that it does not admit. */
export function withoutForeignPositions(plot: string): string {
  const admitted = admittedPositions(plot);
  return editElements(plot, "c:dLblPos", position =>
    admitted.includes(ownAttribute(position, "val") ?? "") ? position : "",
  );
}
