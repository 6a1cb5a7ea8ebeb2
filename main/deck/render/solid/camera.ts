import { sum } from "../../../common/values.ts";
import type { Scene3D } from "../../model/index.ts";
import { cosDeg, type Pair, sinDeg, wrapDeg } from "../numbers.ts";
import { rotToDeg } from "../units.ts";
import { CAMERA_PRESETS } from "./camera-presets.ts";
import { aboutX, aboutY, aboutZ, dot, inTurn, type Turn, type Vector } from "./vectors.ts";

const PX_PER_HUNDREDTH_MM = 96 / 2540;

/** The scene's camera with its angles in degrees; nothing when its preset is unknown. */
function cameraOf({ cameraPreset, cameraRot: own }: Scene3D) {
  const preset = CAMERA_PRESETS.get(cameraPreset);
  if (!preset) return undefined;
  if (!own) return { ...preset, lat: preset.rx, lon: preset.ry, rev: preset.rz };
  return { ...preset, lat: rotToDeg(own.lat), lon: rotToDeg(own.lon), rev: rotToDeg(own.rev) };
}

const isFlat = ({ extrusionEmu = 0, zEmu = 0 }: Scene3D) => extrusionEmu <= 0 && zEmu === 0;
const isNear = (angle: number, target: number) =>
  Math.abs(wrapDeg(angle - target + 180) - 180) < 0.5;

/** By how many degrees a camera turns a flat shape that it looks straight at; null for any other scene. */
export function flatCameraRotation(scene: Scene3D): number | null {
  const camera = cameraOf(scene);
  return camera && isFlat(scene) && isNear(camera.lat, 0) && isNear(camera.lon, 0)
    ? 0 - camera.rev
    : null;
}

/** How a camera mirrors and turns a flat picture; null when it does neither, or more. */
export function pictureCameraFlip(
  scene: Scene3D,
): { flipH: boolean; flipV: boolean; rotationDeg: number } | null {
  const camera = cameraOf(scene);
  if (!camera?.parallel || camera.skewAmount || !isFlat(scene)) return null;
  const { lat, lon, rev } = camera;
  const [flipH, flipV] = [isNear(lon, 180), isNear(lat, 180)];
  const straight = (flipH || isNear(lon, 0)) && (flipV || isNear(lat, 0));
  return straight && (flipH || flipV || rev) ? { flipH, flipV, rotationDeg: 0 - rev } : null;
}

/** How a camera sees a solid whose points count from the middle of its box. */
export interface View {
  turn: Turn;
  /** Where a turned point shows in the box. */
  project(point: Vector): Pair;
  /** Whether a turned face with this normal shows. */
  sees(normal: Vector, points: readonly Vector[]): boolean;
  /** The lights stay where they are while the solid turns. */
  legacyLighting: boolean;
}

export const middleOf = (points: readonly Vector[], axis: 0 | 1 | 2): number =>
  sum(points.map(point => point[axis])) / points.length;

/** Nothing when the camera's preset is unknown. */
export function viewOf(scene: Scene3D, w: number, h: number): View | undefined {
  const camera = cameraOf(scene);
  if (!camera) return undefined;
  const shift = camera.skewAmount / 100;
  const slant: Vector = [shift * cosDeg(camera.skewAngle), shift * sinDeg(camera.skewAngle), 1];
  const eyeX = camera.ox * w + camera.vx * PX_PER_HUNDREDTH_MM;
  const eyeY = camera.oy * h + camera.vy * PX_PER_HUNDREDTH_MM;
  const eyeZ = camera.vz * PX_PER_HUNDREDTH_MM;
  return {
    turn: inTurn(aboutY(camera.lon), aboutX(camera.lat), aboutZ(camera.rev)),
    project([x, y, z]) {
      if (camera.parallel) return [x - z * slant[0] + w / 2, y - z * slant[1] + h / 2];
      const nearness = eyeZ / Math.max(eyeZ - z, 1);
      return [eyeX + (x - eyeX) * nearness + w / 2, eyeY + (y - eyeY) * nearness + h / 2];
    },
    sees(normal, points) {
      if (camera.parallel) return dot(normal, slant) > 0;
      const toEye: Vector = [
        eyeX - middleOf(points, 0),
        eyeY - middleOf(points, 1),
        eyeZ - middleOf(points, 2),
      ];
      return dot(normal, toEye) > 0;
    },
    legacyLighting: camera.skewAmount > 0 || scene.cameraPreset.startsWith("legacy"),
  };
}
