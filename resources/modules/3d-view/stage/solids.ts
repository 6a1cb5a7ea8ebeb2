import {
  BoxGeometry,
  type BufferGeometry,
  ConeGeometry,
  CylinderGeometry,
  SphereGeometry,
} from "three";

/** The bodies that need no file, by the type of their node. Each is `size` wide and high. */
export const solids = {
  box: size => new BoxGeometry(size, size, size),
  sphere: size => new SphereGeometry(size / 2, 48, 32),
  cylinder: size => new CylinderGeometry(size / 2, size / 2, size, 48),
  cone: size => new ConeGeometry(size / 2, size, 48),
} satisfies Record<string, (size: number) => BufferGeometry>;

export type Solid = keyof typeof solids;

export const isSolid = (type: string): type is Solid => Object.hasOwn(solids, type);
