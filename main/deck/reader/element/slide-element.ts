/*
 * Picks the reader for each element of a slide by its tag name, and decides what happens to
 * elements without one. Markup text is parsed and passed on to readParsedElement, which tries a
 * direct reader, then the alternatives, and at last keeps the element as passthrough. Groups lead
 * back into the same table of readers, so they may nest, and each group passes its children a
 * context with its own fill.
 */
import {
  childrenNamed,
  elementsOf,
  firstChild,
  parseXml,
  type XmlElement,
} from "../../../common/xml/tree.ts";
import {
  type ElementAnchor,
  type GroupElement,
  newElementId,
  type SlideElement,
} from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { readFill } from "../paint/fill.ts";
import { defined, lookup, parseIntOr, withContent } from "../values.ts";
import { readConnector } from "./connector.ts";
import { readGraphicFrame } from "./graphic-frame.ts";
import { cNvPrIdOf, isHiddenElement, passthroughElement } from "./non-visual.ts";
import { readPicture } from "./picture.ts";
import { readShape } from "./shape.ts";
import { parseXfrm } from "./transform.ts";

type ElementReader = (
  element: XmlElement,
  anchor: ElementAnchor,
  ctx: SlideReadContext,
) => SlideElement;

const readers: Readonly<Record<string, ElementReader>> = {
  "p:sp": readShape,
  "p:pic": readPicture,
  "p:grpSp": readGroup,
  "p:graphicFrame": readGraphicFrame,
  "p:cxnSp": readConnector,
};

/** Reads the text of one element of a shape tree; nothing when the element is empty. */
export function readSlideElement(
  xml: string,
  anchor: ElementAnchor,
  ctx: SlideReadContext,
): SlideElement | undefined {
  return readParsedElement(parseXml(xml), anchor, ctx);
}

/** `readSlideElement` of an element that is parsed already. */
export function readParsedElement(
  element: XmlElement,
  anchor: ElementAnchor,
  ctx: SlideReadContext,
): SlideElement | undefined {
  // This must come first, because from here on something is always returned, if only a
  // passthrough.
  if (!withContent(element)) return undefined;
  const hidden = isHiddenElement(element);
  const read = lookup(readers, element.name);
  if (!hidden && read) return read(element, anchor, ctx);
  // A hidden element skips its alternatives too, but it still gets a passthrough, so it keeps its
  // anchor and is not lost.
  const alternative = hidden ? undefined : readAlternateContent(element, anchor, ctx);
  return alternative ?? { ...passthroughElement(anchor, "unknown", element), noChip: true };
}

/**
 * The table or chart among an element's alternatives, else the picture or shape that stands in for it. It keeps the
 * whole of the alternatives as its text.
 */
function readAlternateContent(
  element: XmlElement,
  anchor: ElementAnchor,
  ctx: SlideReadContext,
): SlideElement | undefined {
  for (const choice of childrenNamed(element, "mc:Choice")) {
    const frame = firstChild(choice, "p:graphicFrame");
    const read = frame && readGraphicFrame(frame, anchor, ctx);
    // A frame that comes back as passthrough could not be read as a table or chart, so the search
    // goes on to the next choice and then to the fallback.
    if (read && read.type !== "passthrough") return read;
    const shape = ctx.writeEquation && firstChild(choice, "p:sp");
    if (shape) return readShape(shape, anchor, ctx);
  }
  const fallback = firstChild(element, "mc:Fallback");
  const picture = firstChild(fallback, "p:pic");
  if (picture) return readPicture(picture, anchor, ctx);
  const shape = firstChild(fallback, "p:sp");
  return shape && readShape(shape, anchor, ctx);
}

/** Reads a p:grpSp with its visible children, in document order. */
function readGroup(group: XmlElement, anchor: ElementAnchor, ctx: SlideReadContext): GroupElement {
  const props = firstChild(group, "p:grpSpPr");
  const xfrm = firstChild(props, "a:xfrm");
  // The group's fill is read with the outer context, so a group that itself says a:grpFill gets
  // the fill of the group around it. The context is copied, which keeps this fill away from
  // elements outside the group.
  const inside = { ...ctx, groupFill: readFill(props, ctx) ?? ctx.groupFill };
  return defined<GroupElement>({
    id: newElementId("grp"),
    type: "group",
    anchor,
    transform: parseXfrm(xfrm),
    name: firstChild(group, "p:nvGrpSpPr", "p:cNvPr")?.attributes.name,
    children: elementsOf(group).flatMap(child => readGroupChild(child, inside) ?? []),
    childOffset: readChildSpace(xfrm),
  });
}

/** A group's children have no text of their own: the group's is written back whole. */
function readGroupChild(child: XmlElement, ctx: SlideReadContext): SlideElement | undefined {
  const read =
    lookup(readers, child.name) ?? (ctx.writeEquation ? readAlternateContent : undefined);
  // Unlike at the top level, a hidden or unknown child is dropped rather than kept as passthrough.
  // Alternatives inside a group are read only when equations can be written.
  if (!read || isHiddenElement(child)) return undefined;
  const element = read(child, { spIndex: -1, originalXml: "", range: [0, 0] }, ctx);
  if (!element) return undefined;
  const nvId = cNvPrIdOf(child);
  // The child's anchor points to no place on the slide, so this id is what still ties it to its
  // XML. Alternatives have no id of their own and go without.
  if (nvId !== undefined) element.nvId = nvId;
  return element;
}

function readChildSpace(xfrm: XmlElement | undefined): GroupElement["childOffset"] {
  const offset = firstChild(xfrm, "a:chOff");
  const extent = firstChild(xfrm, "a:chExt");
  // One of the two is enough for a result, and what is missing counts as 0: a lone a:chOff with
  // x="5" gives 5, 0, 0, 0.
  if (!offset && !extent) return undefined;
  return {
    x: parseIntOr(offset?.attributes.x, 0),
    y: parseIntOr(offset?.attributes.y, 0),
    cx: parseIntOr(extent?.attributes.cx, 0),
    cy: parseIntOr(extent?.attributes.cy, 0),
  };
}
