/*
 * Reads shadows, glow, reflection, soft edges and 3-D settings from a shape's properties into
 * model records. Each reader finds its own element and gives undefined when what it cannot do
 * without is missing: a colour, some content, a radius or a camera preset. Missing numbers get a
 * default or stay undefined, so a caller can tell "not set" from zero where that matters. Lengths
 * stay in the units of the markup, and so do the angles of 3-D rotations; the angles of shadows
 * become degrees.
 */
import { firstChild, type XmlElement } from "../../../common/xml/tree.ts";
import type {
  GlowEffect,
  ReflectionEffect,
  Rotation3D,
  Scene3D,
  ShadowEffect,
} from "../../model/index.ts";
import type { SlideReadContext } from "../context.ts";
import { resolveContextColor } from "../theme/color.ts";
import { defined, flag, integerOf, parseIntOr, shareOf, withContent } from "../values.ts";

/** The outer shadow of an element's properties, else the inner one. */
export function readShadow(
  properties: XmlElement | undefined,
  ctx: SlideReadContext,
): ShadowEffect | undefined {
  const effects = firstChild(properties, "a:effectLst");
  const outer = firstChild(effects, "a:outerShdw");
  // The inner shadow counts only when there is no outer one. An outer shadow whose colour cannot
  // be resolved gives no shadow, even with an inner one beside it.
  const shadow = outer ?? firstChild(effects, "a:innerShdw");
  const color = resolveContextColor(shadow, ctx);
  if (!shadow || color === undefined) return undefined;
  const { blurRad, dist, dir, sx, sy, kx, ky, algn } = shadow.attributes;
  // Angles come in 60,000ths of a degree: dir="5400000" gives 90. A skew of 0 turns into undefined
  // through the ||, whereas a missing scale stays undefined instead of becoming 1.
  return defined<ShadowEffect>({
    color,
    blurRad: parseIntOr(blurRad, 0),
    dist: parseIntOr(dist, 0),
    dirDeg: parseIntOr(dir, 0) / 60_000,
    inner: flag(!outer),
    sx: sx === undefined ? undefined : shareOf(sx, 1),
    sy: sy === undefined ? undefined : shareOf(sy, 1),
    kxDeg: parseIntOr(kx, 0) / 60_000 || undefined,
    kyDeg: parseIntOr(ky, 0) / 60_000 || undefined,
    algn,
  });
}

export function readGlow(
  properties: XmlElement | undefined,
  ctx: SlideReadContext,
): GlowEffect | undefined {
  const glow = firstChild(properties, "a:effectLst", "a:glow");
  const color = resolveContextColor(glow, ctx);
  return color === undefined ? undefined : { color, radius: parseIntOr(glow?.attributes.rad, 0) };
}

export function readReflection(properties: XmlElement | undefined): ReflectionEffect | undefined {
  // A bare element says nothing and gives no reflection; a single attribute is enough, and the
  // others then take their defaults.
  const reflection = withContent(firstChild(properties, "a:effectLst", "a:reflection"));
  if (!reflection) return undefined;
  const { blurRad, stA, endPos, dist } = reflection.attributes;
  return {
    blurRad: parseIntOr(blurRad, 0),
    startA: shareOf(stA, 1),
    endPos: shareOf(endPos, 1),
    dist: parseIntOr(dist, 0),
  };
}

/** The radius of soft edges in EMU. */
export function readSoftEdge(properties: XmlElement | undefined): number | undefined {
  const radius = firstChild(properties, "a:effectLst", "a:softEdge")?.attributes.rad;
  // rad="0" gives 0, which is not the same as no radius.
  return radius === undefined ? undefined : parseIntOr(radius, 0);
}

/** Camera, light and depth; nothing without a camera. */
export function readScene3D(
  properties: XmlElement | undefined,
  ctx: SlideReadContext,
): Scene3D | undefined {
  const camera = firstChild(properties, "a:scene3d", "a:camera");
  const cameraPreset = camera?.attributes.prst;
  // Depth and material are dropped too when the camera has no preset, although they stand in
  // a:sp3d, beside a:scene3d.
  if (!cameraPreset) return undefined;
  const light = firstChild(properties, "a:scene3d", "a:lightRig");
  const solid = firstChild(properties, "a:sp3d");
  const { extrusionH, z, prstMaterial } = solid?.attributes ?? {};
  return defined<Scene3D>({
    cameraPreset,
    cameraRot: readRotation(camera),
    lightRig: light?.attributes.rig,
    lightDir: light?.attributes.dir,
    lightRot: readRotation(light),
    extrusionEmu: integerOf(extrusionH),
    zEmu: integerOf(z),
    extrusionColor: resolveContextColor(firstChild(solid, "a:extrusionClr"), ctx),
    material: prstMaterial,
  });
}

/**
 * Serves camera and light alike. With some content, missing angles are 0: lat="1" alone gives 1,
 * 0, 0.
 */
function readRotation(holder: XmlElement | undefined): Rotation3D | undefined {
  const rotation = withContent(firstChild(holder, "a:rot"))?.attributes;
  return (
    rotation && {
      lat: parseIntOr(rotation.lat, 0),
      lon: parseIntOr(rotation.lon, 0),
      rev: parseIntOr(rotation.rev, 0),
    }
  );
}
