import {
  editElement,
  editElements,
  nameOf,
  ownAttribute,
  putChild,
  removeChildren,
  xmlElement,
} from "../../../common/xml/patch.ts";
import { parseXml } from "../../../common/xml/tree.ts";
import { connectionSites } from "../../model/connection-sites.ts";
import type {
  ConnectionEnd,
  ElementTransform,
  ShapeElement,
  SlideElement,
  SlideModel,
} from "../../model/index.ts";
import { parseXfrm } from "../../reader/index.ts";
import { defined } from "../../reader/values.ts";
import { elementShapeId, shapeIdsIn } from "./keys.ts";
import { type ElementPlace, holdsShape, isShape, patchElement, update } from "./place.ts";
import { centreOf, ownXfrm, type Point, turnedAbout } from "./transform.ts";

/** For each end: what is left out stays as it is, null lets go. */
export interface ConnectorGlue {
  readonly start?: ConnectionEnd | null;
  readonly end?: ConnectionEnd | null;
}

const GLUE_ORDER = ["a:cxnSpLocks", "a:stCxn", "a:endCxn", "a:extLst"];

/** Top, left, bottom and right, as fractions of a box: where lines are glued to a plain rectangle. */
const SITES = [
  [0.5, 0],
  [0, 0.5],
  [0.5, 1],
  [1, 0.5],
] as const;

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

/** An element that is moved, sized, turned or flipped. */
export interface Moved {
  readonly element: SlideElement;
  readonly from: ElementTransform;
  readonly to: ElementTransform;
}

/** A point that keeps its place on a box which is moved, sized, turned and flipped. */
function carriedPoint(point: Point, from: ElementTransform, to: ElementTransform): Point {
  const { x, y } = turnedAbout(centreOf(from.offset), -from.rot, point);
  const share = (at: number, start: number, length: number, flipped: boolean) => {
    const fraction = length > 0 ? (at - start) / length : 0.5;
    return flipped ? 1 - fraction : fraction;
  };
  const across = share(x, from.offset.x, from.offset.cx, from.flipH !== to.flipH);
  const down = share(y, from.offset.y, from.offset.cy, from.flipV !== to.flipV);
  return turnedAbout(centreOf(to.offset), to.rot, {
    x: to.offset.x + across * to.offset.cx,
    y: to.offset.y + down * to.offset.cy,
  });
}

/** Where a line ends that is glued to a plain rectangle; other shapes have other sites. */
function rectangleSite(shape: SlideElement | undefined, idx: number): Point | undefined {
  const site = SITES[idx];
  if (!shape || !site || (isShape(shape) && !isPlain(shape))) return undefined;
  const { offset, rot, flipH, flipV } = shape.transform;
  if (shape.type === "group" || rot || flipH || flipV) return undefined;
  return { x: offset.x + offset.cx * site[0], y: offset.y + offset.cy * site[1] };
}

const isPlain = ({ presetGeometry = "rect", customGeometry }: ShapeElement) =>
  !customGeometry && ["rect", "roundRect"].includes(presetGeometry);

/** Lets the connectors that are glued to an element, or to anything in it, follow it. */
export function rerouteGluedConnectors(slide: SlideModel, { element, from, to }: Moved): void {
  const ids = shapeIdsIn(element.anchor.originalXml);
  const was = writtenTransform(element) ?? from;
  const endAt = (glue: ConnectionEnd | undefined, before: Point, now: Point) => {
    if (!glue) return now;
    const shape = slide.elements.findLast(one => elementShapeId(one) === glue.id);
    const site = rectangleSite(shape, glue.idx);
    return site ?? (ids.has(`${glue.id}`) ? carriedPoint(before, was, to) : now);
  };
  for (const connector of slide.elements.filter(isShape)) {
    const { start, end } = connector.connection ?? {};
    if (![start, end].some(glue => glue && ids.has(`${glue.id}`))) continue;
    // Where a line goes follows from where it stood before: it may have been moved along with its shapes.
    const [fromBefore, toBefore] = endsOf(writtenTransform(connector) ?? connector.transform);
    const [fromNow, toNow] = endsOf(connector.transform);
    connector.transform = lineBetween(
      endAt(start, fromBefore, fromNow),
      endAt(end, toBefore, toNow),
      connector.transform.rot,
    );
    connector.dirtyTransform = true;
  }
}

/** Where an element stood when its XML was last written; nothing when the XML does not say. */
function writtenTransform(element: SlideElement): ElementTransform | undefined {
  if (!element.dirtyTransform) return element.transform;
  const xfrm = ownXfrm(element.anchor.originalXml);
  return xfrm === undefined ? undefined : parseXfrm(parseXml(xfrm));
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

/**
 * Another outline counts its sites anew. A line that is glued to the shape keeps its place under the new number, and is
 * let go where the shape has none there.
 */
export function renumberGlue({ slide, el }: ElementPlace, from = "rect", to = "rect"): void {
  if (from === to) return;
  const id = elementShapeId(el);
  const [before, after] = [connectionSites(from), Object.entries(connectionSites(to))];
  const renumbered = (end: ConnectionEnd | undefined) => {
    if (end?.id !== id) return undefined;
    const [idx] = after.find(([, site]) => String(site) === String(before[end.idx])) ?? [];
    return idx === undefined ? null : { id: end.id, idx: Number(idx) };
  };
  for (const line of slide.elements.filter(isShape)) {
    const { start, end } = line.connection ?? {};
    if (start?.id === id || end?.id === id)
      setConnectorGlue({ slide, el: line }, { start: renumbered(start), end: renumbered(end) });
  }
}

/** The XML without the glue of its connectors to shapes that are gone. */
export function releaseGlue(xml: string, gone: ReadonlySet<string>): string {
  const release = (end: string) => (gone.has(ownAttribute(end, "id") ?? "") ? "" : end);
  return editElements(editElements(xml, "a:stCxn", release), "a:endCxn", release);
}

/** Lets the connectors of a slide, those in groups too, go of shapes that have left it. */
export function releaseConnectors(slide: SlideModel, gone: ReadonlySet<string>): void {
  const release = (element: SlideElement) => {
    if (element.type === "group") element.children.forEach(release);
    if (!isShape(element) || !element.connection) return;
    const kept = (end?: ConnectionEnd) => (end && gone.has(`${end.id}`) ? undefined : end);
    const [start, end] = [kept(element.connection.start), kept(element.connection.end)];
    update(element, { connection: start || end ? defined({ start, end }) : undefined });
  };
  for (const element of slide.elements) {
    const { anchor } = element;
    const released = releaseGlue(anchor.originalXml, gone);
    if (released === anchor.originalXml) continue;
    anchor.originalXml = released;
    release(element);
    slide.structureDirty = true;
  }
}
