/*
 * Builds new text boxes, shapes and connectors, each as XML and as a model made side by side from
 * one spec. The kind decides the path: a key of the connector table gives a p:cxnSp, while
 * "textbox" or any other name gives a p:sp with a text body. Both builders only return the
 * element, and the caller then appends it to the slide. The model is not parsed from the XML, so a
 * change to one needs the same change in the other.
 */
import { xmlElement } from "../../../common/xml/patch.ts";
import {
  type Box,
  type Color,
  newElementId,
  type Paragraph,
  type ShapeElement,
  type Sides,
  type SlideModel,
  type Stroke,
} from "../../model/index.ts";
import { DEFAULT_TEXT_INSETS } from "../../reader/index.ts";
import { anchorOf } from "../../reader/text/text-box.ts";
import { copyOf, defined, flag, lookup } from "../../reader/values.ts";
import { fillXml, modelFillOf, opaque } from "../paint/fill.ts";
import { paragraphXml } from "../text/text-xml.ts";
import { appendElement, newElementBase, newNonVisualXml, nextShapeId } from "./append.ts";
import { uprightTransform, xfrmXml } from "./transform.ts";

export interface ShapeSpec {
  /** "textbox", a kind of connector, or the name of a preset geometry. */
  readonly kind: string;
  readonly offset: Box;
  /**
   * Connectors do not read this, nor the paragraphs and bodyPr.
   */
  readonly fillColor?: Color;
  /**
   * Left out, a shape gets no a:ln at all, but a connector takes DEFAULT_CONNECTOR_STROKE.
   */
  readonly stroke?: { readonly color: Color; readonly widthEmu: number };
  readonly paragraphs?: readonly Paragraph[];
  /** In the words of the file: wrap "square" or "none", anchor "t", "ctr" or "b". */
  readonly bodyPr?: {
    readonly wrap?: string;
    readonly insetsEmu?: Sides;
    readonly anchor?: string;
  };
}

interface ConnectorKind {
  readonly preset: string;
  readonly name: string;
  readonly ends: readonly ("headEnd" | "tailEnd")[];
}

/**
 * These keys are looked up before a kind is taken for a preset geometry, so "line" makes a
 * connector and not a p:sp. A new key that equals a preset's name would hide that preset.
 */
export const CONNECTOR_KINDS: Readonly<Record<string, ConnectorKind>> = {
  line: { preset: "line", name: "Straight", ends: [] },
  lineArrow: { preset: "straightConnector1", name: "Straight", ends: ["tailEnd"] },
  lineArrowDouble: { preset: "straightConnector1", name: "Straight", ends: ["headEnd", "tailEnd"] },
  lineBent: { preset: "bentConnector3", name: "Elbow", ends: [] },
  lineCurved: { preset: "curvedConnector3", name: "Curved", ends: [] },
};

/**
 * 12,700 EMU are one point.
 */
const DEFAULT_CONNECTOR_STROKE = { color: "#000000", widthEmu: 12_700 };

/** A preset geometry with its default proportions. */
export function presetGeometryXml(prst: string): string {
  return xmlElement("a:prstGeom", { prst }, "<a:avLst/>");
}

/** Adds a text box, a shape or a connector in front of all else on a slide. */
export function addShapeElement(slide: SlideModel, spec: ShapeSpec): ShapeElement {
  const connector = lookup(CONNECTOR_KINDS, spec.kind);
  return appendElement(
    slide,
    connector ? newConnector(slide, spec, connector) : newShape(slide, spec),
  );
}

function solidStroke({ color, widthEmu }: NonNullable<ShapeSpec["stroke"]>): Stroke {
  return { fill: modelFillOf(opaque(color)), width: Math.round(widthEmu) };
}

function newConnector(slide: SlideModel, spec: ShapeSpec, kind: ConnectorKind): ShapeElement {
  const { offset, stroke = DEFAULT_CONNECTOR_STROKE } = spec;
  // The number comes from what the slide holds now, so this element must be appended before
  // another asks for one, or both would get the same.
  const id = nextShapeId(slide);
  const name = `${kind.name} Connector ${id}`;
  const arrow = { type: "triangle", w: "med", len: "med" } as const;
  // The schema fixes the order within a:ln: the fill, then headEnd, then tailEnd. The `ends` lists
  // must keep to it too.
  const line =
    fillXml(opaque(stroke.color)) + kind.ends.map(end => xmlElement(`a:${end}`, arrow)).join("");
  const xml =
    `<p:cxnSp><p:nvCxnSpPr>${newNonVisualXml(id, name)}<p:cNvCxnSpPr/><p:nvPr/></p:nvCxnSpPr>` +
    `<p:spPr>${xfrmXml(uprightTransform(offset))}${presetGeometryXml(kind.preset)}` +
    `${xmlElement("a:ln", { w: stroke.widthEmu, cap: "flat" }, line)}</p:spPr></p:cxnSp>`;
  // Each end gets its own copy, so that a change to one arrow in the model leaves the other alone.
  const ends = Object.fromEntries(kind.ends.map(end => [end, { ...arrow }]));
  return {
    ...newElementBase(slide, newElementId("cxn"), xml, offset),
    type: "shape",
    name,
    presetGeometry: kind.preset,
    fill: { type: "none" },
    stroke: { ...solidStroke(stroke), cap: "flat", ...ends },
  };
}

function newShape(slide: SlideModel, spec: ShapeSpec): ShapeElement {
  const { kind, offset, fillColor, stroke, bodyPr = {} } = spec;
  const { wrap = "square", insetsEmu: insets, anchor } = bodyPr;
  const isTextBox = kind === "textbox";
  // Other programs show no fill and no outline of a text box without a geometry.
  const presetGeometry = isTextBox ? "rect" : kind;
  const id = nextShapeId(slide);
  const name = `${isTextBox ? "TextBox" : "Shape"} ${id}`;
  // An empty list counts as none given: the schema wants at least one paragraph in a text body, so
  // one with an empty run stands in.
  const paragraphs = spec.paragraphs?.length
    ? spec.paragraphs.map(copyOf)
    : [{ runs: [{ text: "" }] }];
  // The order is that of the schema: transform, geometry, fill, outline. Colors not given leave
  // falsy entries, which are filtered out before joining.
  const properties = [
    xfrmXml(uprightTransform(offset)),
    presetGeometryXml(presetGeometry),
    fillColor && fillXml(fillColor),
    stroke && xmlElement("a:ln", { w: stroke.widthEmu }, fillXml(opaque(stroke.color))),
  ];
  const body = {
    wrap,
    rtlCol: 0,
    lIns: insets?.l,
    tIns: insets?.t,
    rIns: insets?.r,
    bIns: insets?.b,
    anchor,
  };
  const xml =
    `<p:sp><p:nvSpPr>${newNonVisualXml(id, name)}${xmlElement("p:cNvSpPr", isTextBox ? { txBox: 1 } : {})}` +
    `<p:nvPr/></p:nvSpPr><p:spPr>${properties.filter(Boolean).join("")}</p:spPr><p:txBody>` +
    `${xmlElement("a:bodyPr", body)}<a:lstStyle/>${paragraphs.map(paragraphXml).join("")}</p:txBody></p:sp>`;
  // The insets are spread into a new object, so that editing this shape changes neither the
  // caller's spec nor the shared defaults. Any wrap but "none" counts as wrapping, also when the
  // spec names none, since "square" was filled in above.
  return defined<ShapeElement>({
    ...newElementBase(slide, newElementId("sp"), xml, offset),
    type: isTextBox ? "text" : "shape",
    name,
    txBox: flag(isTextBox),
    presetGeometry,
    fill: fillColor ? modelFillOf(fillColor) : undefined,
    stroke: stroke && solidStroke(stroke),
    text: defined({
      paragraphs,
      anchor: anchorOf(anchor),
      insets: { ...(insets ?? DEFAULT_TEXT_INSETS) },
      autofit: "none",
      wrap: wrap !== "none",
    }),
  });
}
