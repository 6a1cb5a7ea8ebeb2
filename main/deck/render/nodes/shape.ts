/*
 * Builds the node of a text box, shape or connector. Connectors get a line made of points; the
 * others get an outline, and only those may then take on a 3D scene. Text is laid out against the
 * box in pixels, after the slide's number has been filled in. applyScene3d comes last because it
 * reads the finished node's box, fill, stroke and outline, and changes that node in place.
 */
import { EMU_PER_POINT } from "../../../common/units.ts";
import { defined } from "../../../common/values.ts";
import type { LineEnd, Scene3D, ShapeElement } from "../../model/index.ts";
import { connectorPoints, isConnectorPreset } from "../geometry/connectors.ts";
import { smoothCurve } from "../geometry/smooth-curve.ts";
import { pairs } from "../numbers.ts";
import { renderFill } from "../paint.ts";
import type { ArrowHead, LineGeometry, RenderBox, RenderFill, ShapeNode } from "../scene/index.ts";
import { flatCameraRotation } from "../solid/camera.ts";
import { extrudeShape3d } from "../solid/extrude.ts";
import { ellipseRing, pathToRings, type Ring, roundedRectRing } from "../solid/rings.ts";
import { layoutTextBody } from "../text/body.ts";
import { emuToPx } from "../units.ts";
import { fillSlideNumberFields, nodeBase, renderEffects, type SceneContext } from "./context.ts";
import { outlineOf } from "./outline.ts";

export function renderShape(
  element: ShapeElement,
  box: RenderBox,
  context: SceneContext,
): ShapeNode {
  const { vp, metrics, media } = context;
  const { type, placeholder, txBox, presetGeometry, adjust, fillOverlay, scene3d, text } = element;
  const line = lineOf(element, box, vp.scale);
  const hasText = text?.paragraphs.length && !context.shapesOnly;
  const body = hasText ? fillSlideNumberFields(text, context.slideNo) : undefined;
  // Connector points already hold the flips, so the box has to drop them or the line would be
  // mirrored twice.
  const node: ShapeNode = defined({
    ...nodeBase(element, line ? { ...box, flipH: false, flipV: false } : box),
    type,
    fill: renderFill((element.useBgFill && context.background) || element.fill, vp, media),
    fillOverlay: fillOverlay && renderFill(fillOverlay, vp, media),
    placeholder,
    txBox,
    presetGeometry,
    adjust: adjust && { ...adjust },
    ...(line ? { line } : outlineOf(element, box)),
    ...renderEffects(element, vp),
    text: body && layoutTextBody({ body, boxWidthPx: box.w, boxHeightPx: box.h, metrics, vp }),
  });
  if (scene3d && !line) applyScene3d(scene3d, node, vp.scale);
  return node;
}

function lineOf(element: ShapeElement, box: RenderBox, scale: number): LineGeometry | undefined {
  const { presetGeometry = "", adjust, stroke, customGeometry } = element;
  if (customGeometry || !isConnectorPreset(presetGeometry)) return undefined;
  const points = connectorPoints(presetGeometry, box, adjust);
  // A width of zero or none counts as one point here, and heads are sized for a line of at least
  // one pixel.
  const base = Math.max(emuToPx(stroke?.width || EMU_PER_POINT, scale), 1);
  return defined({
    points,
    bezier: presetGeometry.startsWith("curved") ? smoothCurve(points) : undefined,
    headEnd: stroke?.headEnd && arrowHeadSize(stroke.headEnd, base),
    tailEnd: stroke?.tailEnd && arrowHeadSize(stroke.tailEnd, base),
  });
}

/** In line widths. */
const ARROW_SIZES = { sm: 2, med: 3, lg: 5 };

function arrowHeadSize({ type, w = "med", len = "med" }: LineEnd, lineWidthPx: number): ArrowHead {
  // On a 2 px line med gives 6 and lg gives 10; on a 1 px line sm would give 2 and is raised to 4.
  const px = (size: keyof typeof ARROW_SIZES) => Math.max(lineWidthPx * ARROW_SIZES[size], 4);
  return { type, widthPx: px(w), lengthPx: px(len) };
}

function applyScene3d(scene: Scene3D, node: ShapeNode, scale: number): void {
  const { box, fill, stroke } = node;
  const turn = flatCameraRotation(scene);
  // A camera that amounts to a flat turn needs no extrusion. Zero is a valid turn, hence the test
  // against null.
  if (turn !== null) {
    box.rotationDeg += turn;
    return;
  }
  const frontColor = mainColor(fill);
  const extrusion = extrudeShape3d({
    rings: ringsOf(node),
    w: box.w,
    h: box.h,
    depthPx: emuToPx(scene.extrusionEmu ?? 0, scale),
    zPx: emuToPx(scene.zEmu ?? 0, scale),
    scene,
    frontColor,
    sideColor: scene.extrusionColor ?? stroke?.color ?? frontColor,
    strokeColor: stroke?.color,
    strokeWidthPx: stroke?.widthPx,
    frontUsesFill: fill.kind !== "solid",
  });
  if (extrusion) node.extrusion = extrusion;
}

function mainColor(fill: RenderFill): string {
  if (fill.kind === "solid") return fill.color;
  // The middle stop stands for a gradient: index 1 of two or three stops. Without stops, or for
  // other kinds of fill, white is taken.
  return (fill.kind === "gradient" && fill.stops[fill.stops.length >> 1]?.color) || "#FFFFFF";
}

function ringsOf({ box: { w, h }, ...node }: ShapeNode): Ring[] {
  const path = node.pathData ?? node.fillPathData;
  if (path) return pathToRings(path);
  if (node.polygonPoints) return [pairs(node.polygonPoints)];
  // An ellipse has no outline field to go by, so the preset's name decides; what remains is a
  // rectangle, with corner radius 0 unless one was set.
  const round = node.presetGeometry === "ellipse" || node.presetGeometry === "circle";
  return [round ? ellipseRing(w, h) : roundedRectRing(w, h, node.cornerRadiusPx ?? 0)];
}
