/*
 * Turns the drawings and VML pictures in a header's or footer's raw XML into data URLs with their
 * size and placement. For every holder element the reader first works out the placement, because
 * whether a picture floats decides if one inside a table is taken here at all. Only then does it
 * load the bytes through the part's relationships. Drawings and VML go through the same loop and
 * differ only in how ids and placement are read.
 */
import { type DrawingAnchorInfo, readDrawingAnchor } from "../drawings/anchor.ts";
import { readDrawingSize, readFractionRect } from "../drawings/placement.ts";
import { firstShapeStyle, readVmlFloat, readVmlPictureSize } from "../drawings/vml-values.ts";
import { type DocxRelationships, emuToPx, type HeaderFooterImage } from "../model/index.ts";
import type { Pictures } from "../package/pictures.ts";
import {
  attributeIn,
  attributesIn,
  elementsIn,
  firstTag,
  hasTag,
  rawAttribute,
  withoutElements,
} from "../xml/raw.ts";
import { defined, flag, ifSet, lookup, oneOf } from "../xml/values.ts";

type Placement = Omit<HeaderFooterImage, "dataUrl">;

const wraps = {
  None: "none",
  Square: "square",
  Tight: "tight",
  Through: "through",
  TopAndBottom: "topBottom",
} as const;
const verticalFrames = { page: "page", paragraph: "paragraph", line: "paragraph" } as const;

/** The pictures of a header, drawings before VML. One in the line of a table's cell belongs to that cell. */
export async function readHeaderFooterImages(
  xml: string,
  rels: DocxRelationships,
  pictures: Pictures,
): Promise<HeaderFooterImage[]> {
  const paragraphs = elementsIn(xml, "w:tbl|w:p").flatMap(block =>
    elementsIn(block, "w:p").map(paragraph => ({ paragraph, inTable: block.startsWith("<w:tbl") })),
  );
  const images: HeaderFooterImage[] = [];
  for (const [name, idsOf, place] of kinds)
    for (const { paragraph, inTable } of paragraphs) {
      // Drawings are cut out before the search, so that the alignment of a paragraph inside a text
      // box is not taken for that of the paragraph around it.
      const align = oneOf(
        attributeIn(withoutElements(paragraph, "w:drawing|w:pict"), "w:jc", "w:val"),
        "left",
        "center",
        "right",
      );
      for (const holder of elementsIn(paragraph, name)) {
        const placement = place(holder);
        let dataUrl: string | undefined;
        // An inline picture in a table gets no ids and so no entry; the cell's runs carry it.
        // Otherwise the first id that loads wins, and later ones are not loaded.
        for (const id of placement.floating || !inTable ? idsOf(holder) : [])
          dataUrl ??= await pictures.loadImageByRel(rels, id);
        if (dataUrl)
          images.push(
            defined({ dataUrl, ...placement, align: placement.floating ? undefined : align }),
          );
      }
    }
  return images;
}

/** The elements that hold a picture, which pictures one may show, and how it is placed. */
const kinds = [
  ["w:drawing", (xml: string) => attributesIn(xml, "a:blip", "r:embed"), placeDrawing],
  // Text along a path is a watermark.
  [
    "w:pict",
    (xml: string) =>
      hasTag(xml, "v:textpath") ? [] : attributesIn(xml, "v:imagedata", "r:id").slice(0, 1),
    placeVml,
  ],
] as const;

function placeDrawing(xml: string): Placement {
  const anchor = readDrawingAnchor(xml);
  const placement = { ...readDrawingSize(xml), crop: readFractionRect(xml, "a:srcRect") };
  if (!anchor) return placement;
  const wrap = lookup(wraps, /<wp:wrap(None|Square|Tight|Through|TopAndBottom)/.exec(xml)?.[1]);
  return {
    ...placement,
    floating: true,
    behind: flag(anchor.behind),
    wrap,
    ...readAnchorPosition(anchor),
  };
}

function readAnchorPosition({ h, v }: DrawingAnchorInfo): Placement {
  // A named alignment outranks an offset. With `align` "center" the offset is dropped, and
  // `posHRel` with it, since a frame only matters to an offset.
  const posXPx = h.align ? undefined : ifSet(h.offsetEmu, emuToPx);
  const posYPx = v.align ? undefined : ifSet(v.offsetEmu, emuToPx);
  // Frames with no match count from the margin: a horizontal offset relative to "column" gives
  // "margin", a vertical one relative to "line" gives "paragraph".
  return {
    posH: oneOf(h.align, "left", "center", "right"),
    posV: oneOf(v.align, "top", "center", "bottom"),
    posXPx,
    posHRel: ifSet(posXPx, () => oneOf(h.relativeFrom, "page") ?? "margin"),
    posYPx,
    posVRel: ifSet(posYPx, () => lookup(verticalFrames, v.relativeFrom) ?? "margin"),
  };
}

function placeVml(xml: string): Placement {
  const float = readVmlFloat(firstShapeStyle(xml));
  // The attribute name is a pattern here: either attribute being present marks a washout, whatever
  // its value.
  return {
    ...readVmlPictureSize(xml),
    floating: float && true,
    behind: flag(float?.behind),
    posH: float?.posH,
    posV: float?.posV,
    washout: flag(rawAttribute(firstTag(xml, "v:imagedata"), "(?:gain|blacklevel)") !== undefined),
  };
}
