import { defined, flag, sum } from "../../../common/values.ts";
import type { Scene3D } from "../../model/index.ts";
import { path } from "../geometry/path-builder.ts";
import { type Pair, wrapDeg } from "../numbers.ts";
import type { ExtrusionFace, RenderExtrusion } from "../scene/index.ts";
import { middleOf, type View, viewOf } from "./camera.ts";
import { materialNamed } from "./light-presets.ts";
import { edgesOf, pointInRings, type Ring } from "./rings.ts";
import { shadeColor } from "./shading.ts";
import type { Vector } from "./vectors.ts";

export interface ExtrusionInput {
  rings: readonly Ring[];
  w: number;
  h: number;
  depthPx: number;
  /** Where the front lies. */
  zPx: number;
  scene: Scene3D;
  frontColor: string;
  sideColor: string;
  strokeColor?: string;
  strokeWidthPx?: number;
  /** The front keeps the shape's own fill, unshaded. */
  frontUsesFill?: boolean;
}

/** An outline's points at its front and its back, turned by the camera. */
interface Solid extends ExtrusionInput {
  view: View;
  front(point: Pair): Vector;
  back(point: Pair): Vector;
}

/** Every side is tested against every edge: an outline with more of them stays flat. */
const MOST_EDGES = 4000;
/** A wireframe joins front and back where the outline turns by this many degrees. */
const CORNER_DEG = 20;

/** The faces of an outline with depth, far ones first (the painter's algorithm); null when it stays flat. */
export function extrudeShape3d(input: ExtrusionInput): RenderExtrusion | null {
  const { rings, w, h, depthPx, zPx, scene } = input;
  const view = viewOf(scene, w, h);
  const edges = sum(rings.map(ring => ring.length));
  if (!view || !edges || edges > MOST_EDGES || depthPx < 0) return null;
  const at =
    (z: number) =>
    ([x, y]: Pair) =>
      view.turn([x - w / 2, y - h / 2, z]);
  const solid = { ...input, view, front: at(zPx), back: at(zPx - depthPx) };
  if (scene.material === "legacyWireframe") return { faces: wires(solid), wireframe: true };
  return { faces: [...backCap(solid), ...(depthPx > 0 ? sides(solid) : []), ...frontCap(solid)] };
}

function outline({ view }: Solid, rings: readonly Vector[][]): string {
  return rings.reduce((all, ring) => all.polygon(ring.map(view.project)), path()).d();
}

/** The cap that faces along z, in its colour; nothing when it does not show. */
function cap(solid: Solid, z: 1 | -1, color: string): ExtrusionFace[] {
  const { view, scene } = solid;
  const rings = solid.rings.map(ring => ring.map(z > 0 ? solid.front : solid.back));
  const normal = view.turn([0, 0, z]);
  if (!view.sees(normal, rings[0] ?? [])) return [];
  const material = { ...materialNamed(scene.material), spec: 0 };
  const lit: Vector = view.legacyLighting ? normal : [0, 0, z];
  return [{ path: outline(solid, rings), color: shadeColor(color, lit, normal, material, scene) }];
}

function backCap(solid: Solid): ExtrusionFace[] {
  return cap(solid, -1, solid.view.legacyLighting ? solid.sideColor : solid.frontColor);
}

function frontCap(solid: Solid): ExtrusionFace[] {
  const { frontColor, frontUsesFill, strokeColor, strokeWidthPx = 1 } = solid;
  return cap(solid, 1, frontColor).map(face =>
    defined({
      path: face.path,
      color: frontUsesFill ? frontColor : face.color,
      front: flag(frontUsesFill),
      stroke: strokeColor,
      strokeWidthPx: strokeColor ? strokeWidthPx : undefined,
    }),
  );
}

function sides(solid: Solid): ExtrusionFace[] {
  const { view, scene, front, back } = solid;
  const material = materialNamed(scene.material);
  const edges = solid.rings.flatMap(edgesOf);
  const shown = edges.flatMap(([from, to]) => {
    const own = outwardNormal(from, to, edges);
    const points = [front(from), front(to), back(to), back(from)];
    return own && view.sees(view.turn(own), points) ? { own, points, z: middleOf(points, 2) } : [];
  });
  return shown
    .sort((a, b) => a.z - b.z)
    .map(({ own, points }) => {
      const seen = view.turn(own);
      const color = shadeColor(
        solid.sideColor,
        view.legacyLighting ? seen : own,
        seen,
        material,
        scene,
      );
      return { path: outline(solid, [points]), color };
    });
}

/** Points away from what is filled, also in a hole; nothing for an edge without length. */
function outwardNormal(
  [x1, y1]: Pair,
  [x2, y2]: Pair,
  edges: readonly [Pair, Pair][],
): Vector | undefined {
  const length = Math.hypot(x2 - x1, y2 - y1);
  if (length < 1e-6) return undefined;
  const [x, y] = [(y2 - y1) / length, (x1 - x2) / length];
  const inward = pointInRings(edges, (x1 + x2) / 2 + 0.75 * x, (y1 + y2) / 2 + 0.75 * y);
  return inward ? [-x, -y, 0] : [x, y, 0];
}

function wires(solid: Solid): ExtrusionFace[] {
  const { rings, view, front, back, strokeColor: stroke = "#000000" } = solid;
  const heading = (from: Pair, to: Pair) => {
    const [[x1, y1], [x2, y2]] = [front(from), front(to)];
    return (Math.atan2(y2 - y1, x2 - x1) * 180) / Math.PI;
  };
  const corners = rings.flatMap(ring =>
    edgesOf(ring).flatMap(([point, next], i) => {
      const turn = heading(point, next) - heading(ring.at(i - 1) as Pair, point);
      return Math.abs(wrapDeg(turn + 180) - 180) >= CORNER_DEG ? [point] : [];
    }),
  );
  const struts = corners.map(point =>
    path()
      .through([front(point), back(point)].map(view.project))
      .d(),
  );
  const face = (side: Solid["front"]) =>
    outline(
      solid,
      rings.map(ring => ring.map(side)),
    );
  const strokeWidthPx = Math.max(solid.strokeWidthPx ?? 1, 0.75);
  return [face(back), ...struts, face(front)].map(d => ({
    path: d,
    color: "transparent",
    stroke,
    strokeWidthPx,
  }));
}
