import { EMU_PER_PX } from "../../common/units.ts";

export function emuToPx(emu: number): number {
  return Math.round(emu / EMU_PER_PX);
}

export function pointsToPx(points: number): number {
  return Math.round((points * 96) / 72);
}

/** An angle of a drawing, which files give in 60000ths of a degree. */
export function toDegrees(angle: number): number {
  return Math.round(angle / 60_000);
}
