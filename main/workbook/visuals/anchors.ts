import type { DrawingAnchor } from "../records/shared.ts";

/** Every anchor of a drawing, also those offered as alternatives. Groups: its prefix with the colon, and its kind. */
export const anchorPattern =
  /<((?:[\w.-]+:)?)(twoCellAnchor|oneCellAnchor|absoluteAnchor)[\s>].*?<\/\1\2>/gs;

/** One corner of an anchor. */
export function markerXml(prefix: string, corner: "from" | "to", anchor: DrawingAnchor): string {
  const element = (name: string, content: string | number) =>
    `<${prefix}${name}>${content}</${prefix}${name}>`;
  return element(
    corner,
    element("col", anchor[`${corner}Column`]) +
      element("colOff", anchor[`${corner}ColumnOffset`]) +
      element("row", anchor[`${corner}Row`]) +
      element("rowOff", anchor[`${corner}RowOffset`]),
  );
}
