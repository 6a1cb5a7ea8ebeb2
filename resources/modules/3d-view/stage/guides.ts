/** What is drawn about the models without being one of them. */
import {
  AxesHelper,
  Box3,
  Box3Helper,
  BufferGeometry,
  GridHelper,
  Line,
  LineBasicMaterial,
  type Object3D,
  Plane,
  Vector3,
} from "three";
import type { Document } from "../project/document.ts";

const [grey, blue, orange] = [0x8d949f, 0x007aff, 0xf08c00];
const mostDivisions = 1000;

export function guidesOf({ manifest, measurements }: Document): Line[] {
  const { grid, axes } = manifest.viewport;
  const guides: Line[] = measurements.map(({ points }) => {
    const geometry = new BufferGeometry().setFromPoints(
      points.map(point => new Vector3().copy(point)),
    );
    return Object.assign(
      new Line(geometry, new LineBasicMaterial({ color: orange, depthTest: false })),
      { renderOrder: 1 },
    );
  });
  if (axes.visible) guides.push(new AxesHelper(axes.size));
  if (grid.visible) {
    const lines = new GridHelper(grid.size, Math.min(grid.divisions, mostDivisions), grey, grey);
    Object.assign(lines.material, { transparent: true, opacity: 0.35, depthWrite: false });
    guides.push(lines);
  }
  return guides;
}

/** The box around something that is selected. It stands off a little, or a cube would hide it. */
export function markOf(object: Object3D): Line {
  const box = new Box3().setFromObject(object);
  return new Box3Helper(box.expandByScalar(box.getSize(new Vector3()).length() / 50), blue);
}

/** The plane behind which the models are kept, when they are cut open. */
export function cutsOf({ manifest }: Document): Plane[] {
  const { clipping } = manifest.viewport;
  return clipping?.enabled
    ? [new Plane(Object.assign(new Vector3(), { [clipping.axis]: -1 }), clipping.offset)]
    : [];
}
