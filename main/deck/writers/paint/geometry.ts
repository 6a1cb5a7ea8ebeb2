/*
 * Changes the preset outline of a shape, or the proportions of that outline, first in the XML and
 * then in the model. Both setters give false and leave the model as it was when the place holds no
 * shape or the XML is not patched.
 */
import { childXml, editElement, putChild, xmlElement } from "../../../common/xml/patch.ts";
import type { AdjustValues } from "../../model/index.ts";
import { renumberGlue } from "../element/connectors.ts";
import { presetGeometryXml } from "../element/new-shape.ts";
import { type ElementPlace, holdsShape, patchElement, update } from "../element/place.ts";
import { putShapeProperty } from "./fill.ts";

/** Gives a shape another preset outline, in its default proportions. */
export function setElementGeometry(place: ElementPlace, preset: string): boolean {
  if (
    !holdsShape(place) ||
    !patchElement(place, xml => putShapeProperty(xml, presetGeometryXml(preset)))
  )
    return false;
  // This needs the old preset, so it has to run before the model takes the new one.
  if (!place.el.customGeometry) renumberGlue(place, place.el.presetGeometry, preset);
  update(place.el, {
    type: "shape",
    presetGeometry: preset,
    adjust: undefined,
    customGeometry: undefined,
  });
  return true;
}

/** Sets the proportions of a shape's preset outline; those it does not name go back to their defaults. */
export function setElementAdjust(place: ElementPlace, values: AdjustValues): boolean {
  const guides = Object.entries(values).map(([name, value]) => [name, Math.round(value)] as const);
  // One name with any other character refuses the whole edit. No values at all pass, and the empty
  // a:avLst then brings back every default.
  if (!holdsShape(place) || !guides.every(([name]) => /^[a-z\d]+$/i.test(name))) return false;
  const list = guides
    .map(([name, value]) => xmlElement("a:gd", { name, fmla: `val ${value}` }))
    .join("");
  const written = patchElement(place, xml =>
    childXml(childXml(xml, "p:spPr"), "a:prstGeom")
      ? editElement(xml, "a:prstGeom", preset =>
          putChild(preset, xmlElement("a:avLst", {}, list), ["a:avLst"]),
        )
      : null,
  );
  // The model gets the rounded numbers that the XML has: 16666.7 is 16667 in both.
  if (written) place.el.adjust = Object.fromEntries(guides);
  return written;
}
