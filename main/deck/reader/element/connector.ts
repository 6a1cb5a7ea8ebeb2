/*
 * Turns a connector's markup into a shape element that has no fill and is a plain line unless a
 * preset is given. A usual stroke is settled first, from the style reference or else from the
 * theme's dk1 colour, and the connector's own line is then read on top of it.
 */
import { firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import {
  type ConnectionEnd,
  type ElementAnchor,
  newElementId,
  type ShapeElement,
} from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { lineFromStyleRef, readLine, solidStrokeOf, visible } from "../paint/line.ts";
import { defined, parseIntOr } from "../values.ts";
import { readAdjustValues } from "./shape.ts";
import { parseXfrm } from "./transform.ts";

/** Reads a p:cxnSp. It always has a line, unless it says itself that it has none. */
export function readConnector(
  connector: XmlElement,
  anchor: ElementAnchor,
  ctx: SlideReadContext,
): ShapeElement {
  const props = firstChild(connector, "p:spPr");
  const nonVisual = firstChild(connector, "p:nvCxnSpPr");
  const usual =
    lineFromStyleRef(connector, ctx) ?? solidStrokeOf(ctx.theme?.colors.dk1 ?? "#000000");
  // The usual line serves twice: it fills in what a:ln leaves out, and it stands in when there is
  // no a:ln. An explicit a:noFill still comes back as a value, so it does not fall through to the
  // usual line.
  const line = readLine(props, ctx, usual) ?? usual;
  const preset = firstChild(props, "a:prstGeom");
  const ends = defined({
    start: readEnd(firstChild(nonVisual, "p:cNvCxnSpPr", "a:stCxn")),
    end: readEnd(firstChild(nonVisual, "p:cNvCxnSpPr", "a:endCxn")),
  });
  return defined<ShapeElement>({
    id: newElementId("cxn"),
    type: "shape",
    anchor,
    transform: parseXfrm(firstChild(props, "a:xfrm")),
    name: firstChild(nonVisual, "p:cNvPr")?.attributes.name,
    presetGeometry: preset?.attributes.prst ?? "line",
    adjust: readAdjustValues(firstChild(preset, "a:avLst")),
    connection: ends.start || ends.end ? ends : undefined,
    fill: { type: "none" },
    stroke: visible(line),
  });
}

function readEnd(end: XmlElement | undefined): ConnectionEnd | undefined {
  // An end without an id joins nothing and is dropped, while a missing idx counts as 0.
  if (end?.attributes.id === undefined) return undefined;
  return { id: parseIntOr(end.attributes.id, 0), idx: parseIntOr(end.attributes.idx, 0) };
}
