/** Finds what an op names. Every failure lists what there is, so that its author can correct the op. */
import type { GroupElement, SlideElement, SlideModel } from "../../model/index.ts";
import {
  type ElementPlace,
  elementKey,
  findChildByRef,
  findElementByRef,
  listMastersAndLayouts,
  loadMasterOrLayoutView,
  matchesElementRef,
  slideKey,
} from "../../writers/index.ts";
import { type EditOp, needs, type OpContext, OpError, refuse } from "./contract.ts";

type ElementType = SlideElement["type"];
type ElementOf<Type extends ElementType> = SlideElement & { type: Type };

export interface TargetOptions<Type extends ElementType = ElementType> {
  /** A master or layout may stand in the place of the slide. */
  readonly allowPart?: boolean;
  readonly types?: readonly Type[];
}

export interface SlideTarget {
  /** -1 for a master or layout. */
  readonly index: number;
  readonly slide: SlideModel;
}

const isText = (value: unknown): value is string => typeof value === "string" && value !== "";

function listOf(elements: readonly SlideElement[]): string {
  const nameOf = (element: SlideElement, key = elementKey(element)) =>
    key ? `${element.id} (${key})` : element.id;
  return `[${elements.map(element => nameOf(element)).join(", ")}]`;
}

export function resolveOpSlide(
  context: OpContext,
  op: EditOp,
  options: TargetOptions = {},
): SlideTarget {
  const { slides } = context.opened.deck;
  const { part, slide: ref } = op.target ?? {};
  if (isText(part)) {
    if (options.allowPart) return { index: -1, slide: loadOpPart(context, op, part) };
    throw new OpError(
      `op "${op.op}" cannot target a master/layout part — address a slide via target.slide.`,
    );
  }
  if (typeof ref !== "number" && typeof ref !== "string")
    needs(
      op,
      `target.slide (a 0-based index or a durable "s_<n>" id; this deck has ${slides.length} slide(s)).`,
    );
  const index = typeof ref === "number" ? ref : slides.findIndex(slide => slideKey(slide) === ref);
  const slide = slides[index];
  if (slide) return { index, slide };
  if (typeof ref === "number")
    refuse(op, `slide index ${ref} is out of range (0-${slides.length - 1}).`);
  refuse(op, `no slide "${ref}". Available: [${slides.map(slideKey).join(", ")}].`);
}

/** The model of a master or layout, which is written back at the end of the transaction. */
function loadOpPart(
  { opened: { archive }, parts, touchedParts }: OpContext,
  op: EditOp,
  path: string,
): SlideModel {
  let part = parts.get(path);
  if (!part) {
    const paths = listMastersAndLayouts(archive).map(({ partPath }) => partPath);
    if (!paths.includes(path))
      refuse(op, `no master/layout part "${path}". Available: [${paths.join(", ")}].`);
    part =
      loadMasterOrLayoutView(archive, path) ?? refuse(op, `part "${path}" could not be parsed.`);
    parts.set(path, part);
  }
  touchedParts.add(path);
  return part;
}

/** The element that an op names among those of its slide; the children of groups are not searched. */
export function resolveOpElement<Type extends ElementType = ElementType>(
  context: OpContext,
  op: EditOp,
  options: TargetOptions<Type> = {},
): SlideTarget & { readonly el: ElementOf<Type> } {
  const { index, slide } = resolveOpSlide(context, op, options);
  const place = index === -1 ? `part "${op.target?.part}"` : `slide ${index}`;
  const ref = op.target?.el;
  if (!isText(ref)) needs(op, `target.el (an element id on ${place}).`);
  const el =
    findElementByRef(slide, ref) ??
    refuse(op, `no element "${ref}" on ${place}. Available: ${listOf(slide.elements)}.`);
  const { types } = options;
  if (types && !types.includes(el.type as Type))
    throw new OpError(
      `op "${op.op}" targets a ${el.type} element — it only works on ${types.join("/")} elements.`,
    );
  return { index, slide, el: el as ElementOf<Type> };
}

/** Whether an op is about a child of a group. */
export function isGroupForm({ group }: EditOp): boolean {
  return group !== undefined && group !== null;
}

/** The group that an op names on a slide. */
export function resolveOpGroup(op: EditOp, { index, slide }: SlideTarget): GroupElement {
  const { group: ref } = op;
  if (!isText(ref)) refuse(op, `"group" must be the group element's id.`);
  const groups = slide.elements.filter(element => element.type === "group");
  return (
    groups.find(group => matchesElementRef(group, ref)) ??
    refuse(op, `no group "${ref}" on slide ${index}. Available groups: ${listOf(groups)}.`)
  );
}

/** The model id of the child that a reference names; the reference itself when there is none. */
export function resolveGroupChildId(slide: SlideModel, groupId: string, childRef: string): string {
  const group = slide.elements.find(({ id }) => id === groupId);
  return (group?.type === "group" && findChildByRef(group, childRef)?.id) || childRef;
}

/** An element of a slide or, for an op with `group`, a child of that group. */
export interface PlaceTarget extends SlideTarget {
  /** Nothing when the group has no such child: each op has its own words for that. */
  readonly place: ElementPlace | undefined;
  /** How messages name the element, and its group. */
  readonly id: string;
  readonly groupId?: string;
}

/** The target of an op that works on the children of groups too. The options hold for other elements only. */
export function resolveOpPlace(
  context: OpContext,
  op: EditOp,
  options: TargetOptions = {},
): PlaceTarget {
  if (!isGroupForm(op)) {
    const { index, slide, el } = resolveOpElement(context, op, options);
    return { index, slide, place: { slide, el }, id: el.id };
  }
  const target = resolveOpSlide(context, op);
  const group = resolveOpGroup(op, target);
  const ref = String(op.target?.el ?? "");
  const el = findChildByRef(group, ref);
  return {
    ...target,
    place: el && { slide: target.slide, el, group },
    id: el?.id ?? ref,
    groupId: group.id,
  };
}

export function noSuchChild({ id, groupId }: PlaceTarget): string {
  return `no child "${id}" in group "${groupId}"`;
}

export function childNotLocated({ id, groupId }: PlaceTarget): string {
  return `the child slice for "${id}" could not be located inside group "${groupId}".`;
}
