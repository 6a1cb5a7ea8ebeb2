/*
 * Sets or removes the shadow, glow, reflection and soft edge of a shape or picture. An edit works
 * on the text of the a:effectLst in p:spPr, one effect after another, and the list goes back
 * through putShapeProperty. Once the XML is written, the model takes its effects from what was
 * stored. That order matters, because the effects the model held before the edit can be the start
 * of a new list.
 */
import {
  childSpans,
  childXml,
  editChildren,
  editElement,
  putChild,
  removeChildren,
  withAttributes,
  xmlElement,
} from "../../../common/xml/patch.ts";
import type { GlowEffect, ReflectionEffect, ShadowEffect } from "../../model/index.ts";
import { readGlow, readReflection, readShadow, readSoftEdge } from "../../reader/paint/effects.ts";
import { type ElementPlace, patchElement, update } from "../element/place.ts";
import { holdsDrawing, storedProperties } from "./appearance.ts";
import { putShapeProperty, shareValue, srgbClrXml } from "./fill.ts";

/** What is left out stays as it is, null removes an effect. */
export interface EffectsPatch {
  readonly shadow?: (Omit<ShadowEffect, "inner"> & { readonly inner?: boolean }) | null;
  readonly glow?: GlowEffect | null;
  readonly reflection?: ReflectionEffect | null;
  /** EMU. */
  readonly softEdge?: number | null;
}

const EFFECT_ELEMENTS = [
  "a:blur",
  "a:fillOverlay",
  "a:glow",
  "a:innerShdw",
  "a:outerShdw",
  "a:prstShdw",
  "a:reflection",
  "a:softEdge",
];

function shadowXml(shadow: NonNullable<EffectsPatch["shadow"]>): string {
  const { color, blurRad, dist, dirDeg, sx = 1, sy = 1, kxDeg = 0, kyDeg = 0, algn } = shadow;
  const turn = 360 * 60_000;
  // A remainder in JavaScript keeps its sign, so a full turn is added before the second one: -90
  // degrees gives -5400000 and then 16200000, while 360 degrees gives 0.
  const dir = ((Math.round(dirDeg * 60_000) % turn) + turn) % turn;
  const shared = { blurRad: blurRad || undefined, dist: dist || undefined, dir };
  if (shadow.inner) return xmlElement("a:innerShdw", shared, srgbClrXml(color));
  // A factor of 1 is left out of the XML, and 0.5 becomes 50000.
  const scale = (factor: number) => (factor === 1 ? undefined : factor * 100_000);
  const skew = (degrees: number) => degrees * 60_000 || undefined;
  const outer = {
    sx: scale(sx),
    sy: scale(sy),
    kx: skew(kxDeg),
    ky: skew(kyDeg),
    algn,
    rotWithShape: 0,
  };
  return xmlElement("a:outerShdw", { ...shared, ...outer }, srgbClrXml(color));
}

function reflectionXml({ blurRad, startA, endPos, dist }: ReflectionEffect): string {
  // The start opacity and end position are fractions, so 0.5 is written as 50000. The direction is
  // fixed at 90 degrees, and the negative sy turns the copy upside down at its full height.
  return xmlElement("a:reflection", {
    blurRad: blurRad || undefined,
    stA: shareValue(startA),
    endA: 300,
    endPos: shareValue(endPos),
    dist: dist || undefined,
    dir: 5_400_000,
    sy: -100_000,
    algn: "bl",
    rotWithShape: 0,
  });
}

function patchEffectList(
  old: string,
  { shadow, glow, reflection, softEdge }: EffectsPatch,
): string {
  let list = old;
  const set = <T>(value: T | null | undefined, names: string[], toXml: (value: T) => string) => {
    if (value === undefined) return;
    list = removeChildren(list, names);
    if (value !== null) list = putChild(list, toXml(value), EFFECT_ELEMENTS);
  };
  // Both kinds are removed first, so that turning an inner shadow into an outer one does not leave
  // two shadows in the list.
  set(shadow, ["a:innerShdw", "a:outerShdw"], shadowXml);
  set(glow, ["a:glow"], ({ radius, color }) =>
    xmlElement("a:glow", { rad: radius }, srgbClrXml(color)),
  );
  set(reflection, ["a:reflection"], reflectionXml);
  set(softEdge, ["a:softEdge"], rad => xmlElement("a:softEdge", { rad }));
  return list;
}

const NO_EFFECTS = "<a:effectLst/>";

/** A shape shows the effects of its style until it has a list of its own: a new list starts from those it shows. */
function setEffectsXml(xml: string, shown: EffectsPatch, effects: EffectsPatch): string | null {
  const properties = childXml(xml, "p:spPr");
  if (!properties) return null;
  const old = childXml(properties, "a:effectLst") ?? patchEffectList(NO_EFFECTS, shown);
  const list = patchEffectList(old, effects);
  if (childSpans(list).length > 0) return putShapeProperty(xml, list);
  // When no effect is left, the list itself goes. The style would then show its own effects again,
  // so its reference is set to idx 0, which stands for none.
  const unstyled = editElement(xml, "a:effectRef", ref => withAttributes(ref, { idx: 0 }));
  return editChildren(unstyled, "p:spPr", own => removeChildren(own, "a:effectLst"));
}

/** Sets and removes effects of a shape or picture. */
export function setElementEffects(place: ElementPlace, effects: EffectsPatch): boolean {
  if (!holdsDrawing(place)) return false;
  if (!patchElement(place, xml => setEffectsXml(xml, place.el, effects))) return false;
  const properties = storedProperties(place);
  // A shadow or glow that the patch leaves out keeps its value in the model, while reflection and
  // soft edge are read again after every edit.
  update(place.el, {
    ...(effects.shadow !== undefined && { shadow: readShadow(properties, {}) }),
    ...(effects.glow !== undefined && { glow: readGlow(properties, {}) }),
    reflection: readReflection(properties),
    softEdge: readSoftEdge(properties),
  });
  return true;
}
