import {
  editElement,
  nameOf,
  putChild,
  removeChildren,
  xmlElement,
} from "../../../common/xml/patch.ts";
import type {
  Box,
  ConnectionEnd,
  ElementTransform,
  SlideElement,
  SlideModel,
} from "../../model/index.ts";
import { defined } from "../../reader/values.ts";
import { elementShapeId } from "./keys.ts";
import { type ElementPlace, holdsShape, isShape, patchElement, update } from "./place.ts";
import { centreOf, type Point, turnedAbout } from "./transform.ts";

/** For each end: what is left out stays as it is, null lets go. */
export interface ConnectorGlue {
  readonly start?: ConnectionEnd | null;
  readonly end?: ConnectionEnd | null;
}

const GLUE_ORDER = ["a:cxnSpLocks", "a:stCxn", "a:endCxn", "a:extLst"];

/** Top, left, bottom and right, as fractions of a box. */
const SITES = [
  [0.5, 0],
  [0, 0.5],
  [0.5, 1],
  [1, 0.5],
] as const;

/** Where a connection site lies on a box; any but the first four is its centre. */
function connectionSitePoint({ x, y, cx, cy }: Box, idx: number): Point {
  const [across, down] = SITES[idx] ?? [0.5, 0.5];
  return { x: x + cx * across, y: y + cy * down };
}

/** The transform of a line from one point to another. Elbows that leave a shape upwards or downwards are turned. */
export function lineBetween(from: Point, to: Point, rot = 0): ElementTransform {
  const middle = { x: (from.x + to.x) / 2, y: (from.y + to.y) / 2 };
  const [start, end] = [turnedAbout(middle, -rot, from), turnedAbout(middle, -rot, to)];
  const offset = {
    x: Math.round(Math.min(start.x, end.x)),
    y: Math.round(Math.min(start.y, end.y)),
    cx: Math.round(Math.abs(end.x - start.x)),
    cy: Math.round(Math.abs(end.y - start.y)),
  };
  return { offset, rot, flipH: start.x > end.x, flipV: start.y > end.y };
}

function endsOf({ offset, rot, flipH, flipV }: ElementTransform): [Point, Point] {
  const { x, y, cx, cy } = offset;
  const corner = (right: boolean, low: boolean) =>
    turnedAbout(centreOf(offset), rot, { x: right ? x + cx : x, y: low ? y + cy : y });
  return [corner(flipH, flipV), corner(!flipH, !flipV)];
}

/** Lets the connectors that are glued to an element follow it. */
export function rerouteGluedConnectors(slide: SlideModel, moved: SlideElement): void {
  const id = elementShapeId(moved);
  const siteOf = (end: ConnectionEnd | undefined) => {
    const shape = end && slide.elements.findLast(element => elementShapeId(element) === end.id);
    return shape && connectionSitePoint(shape.transform.offset, end.idx);
  };
  for (const connector of slide.elements.filter(isShape)) {
    const { start, end } = connector.connection ?? {};
    if (start?.id !== id && end?.id !== id) continue;
    const [from, to] = endsOf(connector.transform);
    const { rot } = connector.transform;
    connector.transform = lineBetween(siteOf(start) ?? from, siteOf(end) ?? to, rot);
    connector.dirtyTransform = true;
  }
}

/** Glues the ends of a connector to shapes, or lets them go. Other elements stay as they are. */
export function setConnectorGlue(place: ElementPlace, glue: ConnectorGlue): void {
  if (!holdsShape(place)) return;
  const endOf = (name: keyof ConnectorGlue) =>
    glue[name] === undefined ? place.el.connection?.[name] : (glue[name] ?? undefined);
  const [start, end] = [endOf("start"), endOf("end")];
  const setEnd = (xml: string, name: string, to: ConnectionEnd | undefined) =>
    to
      ? putChild(xml, xmlElement(name, { id: to.id, idx: to.idx }), GLUE_ORDER)
      : removeChildren(xml, name);
  const setEnds = (xml: string) => setEnd(setEnd(xml, "a:stCxn", start), "a:endCxn", end);
  if (
    patchElement(place, xml =>
      nameOf(xml) === "p:cxnSp" ? editElement(xml, "p:cNvCxnSpPr", setEnds) : null,
    )
  )
    update(place.el, { connection: start || end ? defined({ start, end }) : undefined });
}
