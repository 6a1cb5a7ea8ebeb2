/*
 * Adds groups of sparklines to the frame of a sheet, inside the entry of its extLst that has the
 * sparkline uri. The cells are checked first, so a clash throws before any XML is built; then the
 * groups are appended to the old entry, or to a new one that joins the list.
 */
import {
  appendContent,
  childXml,
  childXmls,
  editChildren,
  ownAttribute,
  withAttributes,
  xmlElement,
} from "../../common/xml/patch.ts";
import { escapeXmlText } from "../../common/xml/tags.ts";
import { SparklineError } from "../errors.ts";
import { changeChild } from "../package/elements.ts";
import { namespaces } from "../package/namespaces.ts";
import type { SparklineAddition } from "../records/save.ts";
import { colorElement } from "../styles/colors.ts";
import { worksheetOrder } from "../worksheet/frame.ts";

const uri = "{05C60535-1F16-4fd2-B633-F4F36F0B64E0}";
/**
 * The hex digits of a GUID may be written in either case, so case does not count.
 */
const isSparklineExtension = (ext: string) =>
  ownAttribute(ext, "uri")?.toLowerCase() === uri.toLowerCase();

/** A frame with more groups of sparklines. Fails for a cell that has one already. */
export function applySparklineAdditions(
  frame: string,
  additions: readonly SparklineAddition[],
): string {
  const old = childXmls(childXml(frame, "extLst") ?? "", "ext").find(isSparklineExtension);
  // The set starts with the cells of the old groups and grows with each new one, so two additions
  // that both name D2 fail as well.
  const taken = new Set(old?.matchAll(/<xm:sqref>([^<]*)/g).map(match => match[1]));
  for (const { cell } of additions.flatMap(addition => addition.cells)) {
    if (taken.has(cell)) throw new SparklineError(`${cell} already has a sparkline.`);
    taken.add(cell);
  }
  // The prefixes x14 and xm are declared on the entry and on its groups, because the new elements
  // use them wherever the entry came from.
  const extension = changeChild(
    withAttributes(old ?? xmlElement("ext", { uri }), { "xmlns:x14": namespaces.x14 }, "last"),
    "x14:sparklineGroups",
    ["x14:sparklineGroups"],
    groups =>
      appendContent(
        withAttributes(groups, { "xmlns:xm": namespaces.xm }),
        additions.map(groupXml).join(""),
      ),
  );
  return changeChild(frame, "extLst", worksheetOrder, list =>
    old
      ? editChildren(list, "ext", ext => (ext === old ? extension : ext))
      : appendContent(list, extension),
  );
}

function groupXml({ type, color = "#376092", cells }: SparklineAddition): string {
  if (!/^#[\da-f]{6}$/i.test(color)) throw new SparklineError(`"${color}" is not a #RRGGBB color.`);
  const lines = cells.map(
    ({ cell, sourceRef }) =>
      `<x14:sparkline><xm:f>${escapeXmlText(sourceRef)}</xm:f><xm:sqref>${cell}</xm:sqref></x14:sparkline>`,
  );
  // A line is the default type of the format, so no type is given for it.
  return xmlElement(
    "x14:sparklineGroup",
    { displayEmptyCellsAs: "gap", type: type === "line" ? null : type },
    colorElement(color, "x14:colorSeries") +
      colorElement("#D00000", "x14:colorNegative") +
      xmlElement("x14:sparklines", {}, lines.join("")),
  );
}
