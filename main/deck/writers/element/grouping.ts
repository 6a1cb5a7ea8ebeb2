import {
  childXml,
  childXmls,
  editChildren,
  elementXml,
  ownAttribute,
  xmlElement,
} from "../../../common/xml/patch.ts";
import { parseXml } from "../../../common/xml/tree.ts";
import type {
  Box,
  ElementTransform,
  GroupElement,
  SlideElement,
  SlideModel,
} from "../../model/index.ts";
import { type OpenedDeck, parseXfrm } from "../../reader/index.ts";
import { materializeSlide } from "../file/slide-xml.ts";
import { FILL_ELEMENTS } from "../paint/fill.ts";
import { giveAnimationsToGroup } from "../slide/timing-targets.ts";
import { appendRawElements, newNonVisualXml, nextShapeId } from "./append.ts";
import { editBranches } from "./branches.ts";
import { elementShapeId } from "./keys.ts";
import { detachElement, sweepAfterRemoval } from "./remove.ts";
import { serializeElement } from "./serialize.ts";
import {
  centreOf,
  ownXfrm,
  setTransformXml,
  turnedAbout,
  uprightTransform,
  xfrmXml,
} from "./transform.ts";

/** A new group around some XML, whose coordinates stay those of the slide. */
export function groupXml(slide: SlideModel, box: Box, childrenXml: string): string {
  const id = nextShapeId(slide);
  const childSpace =
    xmlElement("a:chOff", { x: box.x, y: box.y }) +
    xmlElement("a:chExt", { cx: box.cx, cy: box.cy });
  return (
    `<p:grpSp><p:nvGrpSpPr>${newNonVisualXml(id, `Group ${id}`)}<p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr>` +
    `<p:grpSpPr>${xfrmXml(uprightTransform(box), "a:xfrm", childSpace)}</p:grpSpPr>${childrenXml}</p:grpSp>`
  );
}

/** The box around the boxes of at least one element, whatever their rotation. */
function elementsBoundingBox(elements: readonly SlideElement[]): Box {
  const boxes = elements.map(({ transform }) => transform.offset);
  const x = Math.min(...boxes.map(box => box.x));
  const y = Math.min(...boxes.map(box => box.y));
  const cx = Math.max(...boxes.map(box => box.x + box.cx)) - x;
  return { x, y, cx, cy: Math.max(...boxes.map(box => box.y + box.cy)) - y };
}

/** Shapes and pictures can be grouped, except those written in alternatives: a group does not show them. */
function isGroupable({ type, anchor }: SlideElement): boolean {
  return ["text", "shape", "picture"].includes(type) && !anchor.originalXml.startsWith("<mc:");
}

/**
 * Makes a group of at least two elements, stacked in the order given and in front of all else, and gives its id. The
 * slide is read again.
 */
export function groupSlideElements(
  opened: OpenedDeck,
  index: number,
  elements: readonly SlideElement[],
): string | undefined {
  const slide = opened.deck.slides[index];
  if (!slide || elements.length < 2 || !elements.every(isGroupable)) return undefined;
  // A placeholder may stand where its layout says; in a group it needs a box of its own.
  const children = elements.map(el => setTransformXml(el.transform, serializeElement(el)));
  const xml = groupXml(slide, elementsBoundingBox(elements), children.join(""));
  for (const element of elements) detachElement(slide, element);
  const members = new Set(elements.map(one => `${elementShapeId(one)}`));
  const id = ownAttribute(elementXml(xml, "p:cNvPr"), "id") ?? "";
  slide.bodySuffix = giveAnimationsToGroup(slide.bodySuffix, members, id);
  return appendRawElements(opened, index, [xml])?.elementIds.at(-1);
}

/** How the space of a group's children lies on the slide. */
function childSpaceOf({ transform: { offset }, childOffset }: GroupElement) {
  const space = childOffset ?? offset;
  const scaleX = space.cx > 0 ? offset.cx / space.cx : 1;
  const scaleY = space.cy > 0 ? offset.cy / space.cy : 1;
  return { offset, space, scaleX, scaleY };
}

function mapBox(box: Box, from: Box, to: Box, scaleX: number, scaleY: number): Box {
  return {
    x: Math.round((box.x - from.x) * scaleX + to.x),
    y: Math.round((box.y - from.y) * scaleY + to.y),
    cx: Math.round(box.cx * scaleX),
    cy: Math.round(box.cy * scaleY),
  };
}

/** A box on the slide in the coordinates of a group's children. */
export function toChildSpace(group: GroupElement, box: Box): Box {
  const { offset, space, scaleX, scaleY } = childSpaceOf(group);
  return mapBox(box, offset, space, 1 / (scaleX || 1), 1 / (scaleY || 1));
}

/** Where a child stands on the slide once its group no longer stretches, flips and turns it. */
function toSlideSpace(group: GroupElement, child: ElementTransform): ElementTransform {
  const { offset, space, scaleX, scaleY } = childSpaceOf(group);
  const { rot, flipH, flipV } = group.transform;
  const box = mapBox(child.offset, space, offset, scaleX, scaleY);
  const [pivot, own] = [centreOf(offset), centreOf(box)];
  const { x, y } = turnedAbout(pivot, rot, {
    x: flipH ? 2 * pivot.x - own.x : own.x,
    y: flipV ? 2 * pivot.y - own.y : own.y,
  });
  return {
    offset: { ...box, x: Math.round(x - box.cx / 2), y: Math.round(y - box.cy / 2) },
    rot: (rot + (flipH === flipV ? child.rot : -child.rot)) % (360 * 60_000),
    flipH: flipH !== child.flipH,
    flipV: flipV !== child.flipV,
  };
}

const UNGROUPED = [
  "p:sp",
  "p:pic",
  "p:grpSp",
  "p:graphicFrame",
  "p:cxnSp",
  "p:contentPart",
  "mc:AlternateContent",
];

/** Dissolves a group: its children, hidden ones too, come in front of all else and look as they did. The slide is read again. */
export function ungroupSlideElement(
  opened: OpenedDeck,
  index: number,
  group: GroupElement,
): boolean {
  const slide = opened.deck.slides[index];
  if (!slide) return false;
  const { originalXml } = group.anchor;
  const fill = childXml(childXml(originalXml, "p:grpSpPr"), FILL_ELEMENTS);
  const moveOut = (xml: string) => {
    const filled = editChildren(xml, ["p:spPr", "p:grpSpPr"], properties =>
      editChildren(properties, "a:grpFill", borrowed => fill ?? borrowed),
    );
    const xfrm = ownXfrm(xml);
    return xfrm ? setTransformXml(toSlideSpace(group, parseXfrm(parseXml(xfrm))), filled) : filled;
  };
  const children = childXmls(originalXml, UNGROUPED).map(xml => editBranches(xml, moveOut) ?? xml);
  detachElement(slide, group);
  const read = appendRawElements(opened, index, children)?.slide ?? slide;
  sweepAfterRemoval(opened, read, originalXml);
  return materializeSlide(opened, index) !== null;
}
