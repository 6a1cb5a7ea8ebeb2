import { splice } from "../../../common/xml/patch.ts";
import type { GroupElement, ShapeElement, SlideElement, SlideModel } from "../../model/index.ts";
import { editBranches, type XmlEdit } from "./branches.ts";
import { groupChildSlice } from "./group-child.ts";
import { serializeElement, storeElementXml } from "./serialize.ts";

/** An element and where it lives: on a slide, layout or master, or in one of its groups. */
export interface ElementPlace<Element extends SlideElement = SlideElement> {
  readonly slide: SlideModel;
  readonly el: Element;
  readonly group?: GroupElement | undefined;
}

/** Whether an element is one that can be filled and can hold text. */
export function isShape(element: SlideElement): element is ShapeElement {
  return element.type === "text" || element.type === "shape";
}

export function holdsShape(place: ElementPlace | undefined): place is ElementPlace<ShapeElement> {
  return place !== undefined && isShape(place.el);
}

/** Lets `edit` change an element, or each that a group holds at any depth. One that cannot be written is left out. */
export function editInside(place: ElementPlace, edit: (place: ElementPlace) => void): void {
  const { slide, el, group } = place;
  const xml = storedXml(place);
  if (el.type !== "group") {
    if (xml) edit(place);
    return;
  }
  // The XML of a group in a group is a piece of the outer one's.
  const holder = group ? { ...el, anchor: { ...el.anchor, originalXml: xml } } : el;
  for (const child of el.children) editInside({ slide, el: child, group: holder }, edit);
  const edited = holder.anchor.originalXml;
  if (group && edited !== xml) patchElement(place, () => edited);
}

/** Sets fields of a model, and removes those that are given without a value. */
export function update<Model extends object>(model: Model, fields: Partial<Model>): void {
  Object.assign(model, fields);
  for (const key in fields) if (fields[key] === undefined) delete model[key];
}

/** The XML that is stored for an element; empty when it cannot be found in its group. */
export function storedXml({ el, group }: ElementPlace): string {
  return group ? (groupChildSlice(group, el)?.xml ?? "") : el.anchor.originalXml;
}

/**
 * Edits an element's XML at once, on top of what waited behind its dirty flags. False, with nothing changed, when the
 * edit does not fit or a child cannot be found in its group. The model is the caller's to keep in step.
 */
export function patchElement({ slide, el, group }: ElementPlace, edit: XmlEdit): boolean {
  const slice = group && groupChildSlice(group, el);
  if (group && !slice) return false;
  const xml = editBranches(slice?.xml ?? serializeElement(el), edit);
  if (xml === null) return false;
  if (group && slice) group.anchor.originalXml = splice(group.anchor.originalXml, slice, xml);
  else storeElementXml(el, xml);
  slide.structureDirty = true;
  return true;
}
